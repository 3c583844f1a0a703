#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <optional>

namespace Quorvel::GenericContainer::MPEG::AVC {

/// What the index says about the display order at one position of the stored frames.
struct TemporalOffsetInformation {
    /// The frame that is displayed at this position is stored so many positions further on.
    std::int64_t temporalOffset = 0;
    /// The frame that is stored here is displayed at this position of its coded video sequence. It is not known for a
    /// frame that is displayed so late that the analyzer cannot wait for it.
    std::optional<std::int64_t> displayIndex;
};

/// Finds the display positions of frames from their picture order counts. The counts may have gaps of any size, so a
/// position is certain only when more frames wait than H.264 allows to be reordered, or when the sequence ends.
class DisplayOrder {
public:
    /// Takes the next frame in decoding order. Throws InvalidFormat when its count leaves it no place of its own.
    void add(std::int64_t orderCount);
    /// Ends the coded video sequence, which settles all its frames.
    void close();

    /// Tells whether the oldest frame that has not been taken is settled.
    bool ready() const;
    /// Takes the result for that frame, which must be ready.
    TemporalOffsetInformation take();

private:
    void placeNextFrame();

    // Positions count the frames of the whole stream.
    std::deque<TemporalOffsetInformation> entries_;
    std::int64_t firstEntryPosition_ = 0;
    std::int64_t nextDisplayPosition_ = 0;
    std::int64_t sequenceStart_ = 0;
    /// This maps the order counts of the frames without a display position to their stored positions.
    std::map<std::int64_t, std::int64_t> waiting_;
    std::optional<std::int64_t> lastPlacedOrderCount_;
};

} // namespace Quorvel::GenericContainer::MPEG::AVC
