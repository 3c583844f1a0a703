#pragma once

#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/KLV/Packet.h>
#include <Quorvel/KLV/PacketHeader.h>

namespace Quorvel::MXFIO {

/// This reads a shared source from a position of its own, to which it moves the source before each read.
class SourceCursor final : public DataIO::BoundedDataSource {
public:
    SourceCursor(DataIO::RandomAccessDataSource& source, std::uint64_t position) : source_(source), position_(position)
    {
    }

    std::uint64_t absoluteOffset() const override { return position_; }
    bool endOfStream() const override;
    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override;
    std::uint64_t skip(std::uint64_t size) override;
    std::uint64_t remaining() const override;
    /// Moves behind all data without touching the source.
    void discard() override;

private:
    bool moveSourceHere() const;

    DataIO::RandomAccessDataSource& source_;
    std::uint64_t position_;
};

/// A base class is made before the ones that follow it, so this gives a packet its cursor in time.
struct SourceCursorHolder {
    SourceCursor cursor;
};

/// This is a packet whose value is all or part of a value in the file. Destroying it neither moves the source nor waits
/// for one that grows, so it cannot disturb the packet that was delivered after it.
class WindowPacket final : private SourceCursorHolder, public KLV::Packet {
public:
    /// The window has `length` bytes from `offset` of the value on. `growing` is the same source if it grows, or null.
    WindowPacket(KLV::PacketHeader const& header, std::uint64_t offset, std::uint64_t length,
        DataIO::RandomAccessDataSource& source, DataIO::StreamingDataSource* growing)
        : SourceCursorHolder{{source, Templates::saturatingSum(header.valueOffset(), offset)}},
          Packet(header.key, header.berLength, length, cursor, header.keyOffset, growing)
    {
    }
    ~WindowPacket() override { cursor.discard(); }
};

} // namespace Quorvel::MXFIO
