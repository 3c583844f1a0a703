#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <memory>

namespace Quorvel::Essence::MPEG {

class PESPacketReader;

/// Delivers the payload of one stream of PES packets, which is its elementary stream. The input is a program stream or
/// one PID of a transport stream, and the parser follows the stream_id of the first packet in it. For another stream of
/// a program stream, the input is a `SliceReader` that a `SyncWordFinder` has moved to its first packet: that of stream
/// 0xC0 begins with the sync word 0xC0010000.
///
/// A packet that has lost bytes ends where the next one begins. In private stream 1, zeros then make up for them, and a
/// packet of SMPTE 302M sound becomes silence, so that the sound behind it keeps its time.
///
/// The first call of any operation reads that packet. When there is none within the maximum to skip, this call and
/// all later ones throw InvalidFormat. So does a damaged PES header, while one that is cut throws NotEnoughData.
class PESParser : public DataIO::SliceSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// `maximumToSkip` is the most bytes that one search for a packet passes over. With `keepSkippedBytes` all that
    /// lies between two packets of the stream, such as the packets of other streams, is delivered too, if the second
    /// packet gives its length.
    PESParser(Templates::SharedPtr<DataIO::SliceSource> input, std::uint64_t maximumToSkip, bool keepSkippedBytes);
    ~PESParser() override;

    /// Returns the next slice of payload, whatever its size. The result is null at the end, and empty when a search has
    /// passed over the maximum to skip; the next call searches on.
    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override;
    /// Returns the position in the payload, not in the input.
    std::uint64_t absoluteOffset() const override;
    bool endOfStream() const override;
    std::uint64_t skip(std::uint64_t size) override;

    /// Returns the presentation time stamp of the packet that was read last, or 0 if it has none. This is the time at
    /// which the first picture or frame of sound that begins in the packet is shown or heard. It counts periods of
    /// 90 kHz, and starts again at 0 every 26 hours. Where it runs ahead of the duration delivered so far, essence was
    /// lost; nothing else tells that.
    std::uint64_t pts() const;

private:
    PESPacketReader& packets() const;

    std::unique_ptr<PESPacketReader> packets_;
    std::uint64_t offset_ = 0;
};

} // namespace Quorvel::Essence::MPEG
