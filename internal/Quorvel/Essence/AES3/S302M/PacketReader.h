#pragma once

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/AES3/S302M/Header.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <memory>
#include <optional>

namespace Quorvel::Essence::AES3::S302M {

struct Packet {
    Header header;
    /// The whole sample frames of the payload, still packed. There may be none.
    std::unique_ptr<DataIO::Slice> frames;

    /// Is false when the stream ended inside the packet or its size is no multiple of a sample frame.
    bool isWhole() const { return frames->size() == header.audioPacketSize(); }
};

/// Cuts a SMPTE 302M stream into packets. They have no sync word, so the first bad one ends the stream for good.
class PacketReader {
public:
    QUORVEL_CLASS_ALLOCATION;

    explicit PacketReader(Templates::SharedPtr<DataIO::SliceSource> packets) : reader_(std::move(packets)) {}

    /// Gives the header of the next packet without consuming it, and nothing at the end.
    std::optional<Header> peekHeader();
    /// Gives nothing at the end, which a packet without payload marks too. Throws InvalidFormat when the header has
    /// other channels or bits than the first one.
    std::optional<Packet> next();
    /// Returns another reader of the packets that come next, and consumes none of them. It has `size` bytes or more,
    /// but fewer where the stream ends or pauses.
    PacketReader lookAhead(std::uint64_t size);
    /// Tells whether the packets have ended and more bytes follow than a packet that was cut could leave.
    bool endedInMidstream();

    bool endOfStream() const { return ended_ || reader_.endOfStream(); }
    std::uint64_t absoluteOffset() const { return reader_.absoluteOffset(); }
    std::uint64_t skip(std::uint64_t size) { return reader_.skip(size); }

private:
    void checkFormat(Header const& header);

    DataIO::SliceReader reader_;
    std::optional<Header> firstHeader_;
    std::uint64_t largestPayload_ = 0;
    std::uint64_t lastPayload_ = 0;
    bool ended_ = false;
};

} // namespace Quorvel::Essence::AES3::S302M
