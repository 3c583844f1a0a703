#include <Quorvel/Essence/MPEG/PESHeader.h>

#include <Quorvel/DataIO/MemoryBitReader.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Templates/Enforcement.h>

#include <array>
#include <limits>

namespace Quorvel::Essence::MPEG {

namespace {

/// The first two bits of a field tell its kind.
enum FieldKind { MPEG1_TIME_STAMPS, MPEG1_STD_BUFFER, MPEG2_HEADER, MPEG1_STUFFING };
/// The first four bits of the time stamps tell which there are.
enum TimeStamps { PTS_ONLY = 0b0010, PTS_AND_DTS = 0b0011 };

constexpr std::uint32_t TIME_STAMP_SIZE = 5;
constexpr std::uint8_t PTS_FLAG = 0x80; // This is the first bit of PTS_DTS_flags.

/// Reads the bytes of a header, counts them, and keeps them within a limit.
class HeaderBytes {
public:
    HeaderBytes(DataIO::SliceReader& reader, std::uint32_t limit) : reader_(reader), limit_(limit) {}

    std::uint32_t count() const { return count_; }
    bool hasMore() { return reader_.hasData(); }
    /// Says that the header ends after that many further bytes.
    void endAfter(std::uint32_t size)
    {
        require(size);
        limit_ = count_ + size;
    }

    std::uint8_t next()
    {
        require(1);
        ++count_;
        return *reader_.readAligned(1)->data();
    }
    void skip(std::uint32_t size)
    {
        require(size);
        count_ += size;
        reader_.skip(size);
    }
    void skipRest() { skip(limit_ - count_); }

private:
    void require(std::uint32_t size) const
    {
        if (size > limit_ - count_)
            QUORVEL_THROW(
                InvalidFormat, "Invalid PES stream. A header is longer than its length or its packet allows.");
    }

    DataIO::SliceReader& reader_;
    std::uint32_t limit_;
    std::uint32_t count_ = 0;
};

/// Reads the time stamps whose first byte has been read, if that byte announces any.
void readMPEG1PtsDts(HeaderBytes& header, std::uint8_t first, std::uint64_t& pts)
{
    int const timeStamps = first >> 4;
    if (timeStamps != PTS_ONLY && timeStamps != PTS_AND_DTS)
        return;
    std::array<std::uint8_t, TIME_STAMP_SIZE> const bytes{
        first, header.next(), header.next(), header.next(), header.next()};
    DataIO::MemoryBitReader bits(bytes);
    bits.skipBits(4);
    pts = 0;
    for (unsigned int const width : {3, 15, 15}) {
        pts = pts << width | bits.readUnsigned(width);
        bits.skipBits(1); // marker_bit
    }
    if (timeStamps == PTS_AND_DTS)
        header.skip(TIME_STAMP_SIZE); // DTS
}

/// Reads an MPEG-2 header from its second byte on.
void readMPEG2Header(HeaderBytes& header, std::uint64_t& pts)
{
    std::uint8_t const flags = header.next();
    header.endAfter(header.next()); // PES_header_data_length
    if (flags & PTS_FLAG)
        readMPEG1PtsDts(header, header.next(), pts);
    header.skipRest();
}

} // namespace

std::uint32_t readHeader(DataIO::SliceReader& reader, header_PACKET const* packet, std::uint64_t& pts)
{
    bool const isBounded = packet && packet->packetLength() != 0;
    HeaderBytes header(reader, isBounded ? packet->packetLength() : std::numeric_limits<std::uint32_t>::max());
    do {
        std::uint8_t const first = header.next();
        switch (first >> 6) {
        case MPEG2_HEADER:
            readMPEG2Header(header, pts);
            return header.count();
        case MPEG1_TIME_STAMPS:
            readMPEG1PtsDts(header, first, pts);
            return header.count();
        case MPEG1_STD_BUFFER:
            header.next(); // STD_buffer_size
            break;
        case MPEG1_STUFFING:
            break;
        }
    } while (header.hasMore());
    return header.count();
}

} // namespace Quorvel::Essence::MPEG
