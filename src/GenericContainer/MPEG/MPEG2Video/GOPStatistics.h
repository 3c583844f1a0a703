#pragma once

#include <cstdint>

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {

struct MPEGHeaders;

/// Measures the groups of pictures of a stream. The results hold for the frames that were received so far.
class GOPStatistics {
public:
    enum class Structure { I_FRAMES_ONLY, LONG_GOP, NO_I_FRAMES };

    /// Takes the headers of the next frame, which for two field pictures are those of the first.
    void receive(MPEGHeaders const& headers);

    Structure structure() const;
    bool closedGOP() const { return closedGOP_; }
    /// The last group may be shorter than the others, as the stream may end in its midst.
    bool identicalGOP() const { return gopCount_ > 0 && identicalGOP_ && picturesInGOP_ <= maxGOP_; }
    /// Returns the frames of the longest group, or 0 for a stream without GOP headers.
    std::uint16_t maxGOP() const;
    /// Returns the longest run of B pictures.
    std::uint16_t bPictureCount() const;
    /// Tells whether there are B pictures, and as many before each I or P picture within the groups after the first.
    bool constantBFrames() const { return gopCount_ > 0 && longestBRun_ > 0 && constantBFrames_; }
    /// Tells whether the stream has B pictures, but not the one that is shown just before its last I or P picture.
    bool endsWithGap() const { return longestBRun_ > 0 && lastBReference_ + 1 != lastAnchorReference_; }

private:
    void startGOP(bool closed);
    void receiveAnchor(MPEGHeaders const& headers);

    std::uint64_t gopCount_ = 0;
    std::uint64_t picturesInGOP_ = 0;
    std::uint64_t maxGOP_ = 0; // The group under way counts here only if it is the first.
    bool identicalGOP_ = true;
    bool closedGOP_ = true;

    std::uint64_t bRun_ = 0;
    std::uint64_t longestBRun_ = 0;
    std::uint64_t longestEarlierBRun_ = 0; // The run under way does not count here.
    bool constantBFrames_ = true;

    bool iSeen_ = false;
    bool pSeen_ = false;
    int lastBReference_ = 0;
    int lastAnchorReference_ = 0;
};

} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
