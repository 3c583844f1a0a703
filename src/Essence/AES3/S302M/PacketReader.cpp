#include <Quorvel/Essence/AES3/S302M/PacketReader.h>

#include <Quorvel/DataIO/NewSlice.h>
#include <Quorvel/Essence/AES3/S302M/SamplePair.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <array>

namespace Quorvel::Essence::AES3::S302M {

namespace {

// A source that makes packets to measure, as WaveToS302M does, would answer a wish for a header with one sample frame.
constexpr std::uint64_t LARGEST_PACKET = Header::size() + 0xFFFF;

/// Returns the payload size of the packet that begins at the offset, or 0 if none of this format does.
std::uint64_t payloadSizeAt(DataIO::Slice const& bytes, std::uint64_t offset, Header const& format)
{
    if (offset + Header::size() > bytes.size())
        return 0;
    std::array<std::uint8_t, Header::size()> expected;
    format.serialize(expected.data());
    std::uint8_t const* const found = bytes.data() + offset;
    bool const hasFormat =
        std::equal(expected.begin() + sizeof(std::uint16_t), expected.end(), found + sizeof(std::uint16_t));
    std::uint64_t const size = Header(found).audioPacketSize();
    return hasFormat && size % frameSize(format) == 0 ? size : 0;
}

/// Tells whether a packet as long as the one with this header begins at the offset, and ends where another one begins
/// or with the bytes.
bool isPacketAt(DataIO::Slice const& bytes, std::uint64_t offset, Header const& header)
{
    std::uint64_t const size = payloadSizeAt(bytes, offset, header);
    std::uint64_t const end = offset + Header::size() + size;
    // At some rates one packet has a sample frame more than another.
    bool const isAsLong =
        size + frameSize(header) >= header.audioPacketSize() && size <= header.audioPacketSize() + frameSize(header);
    return size > 0 && isAsLong && (end >= bytes.size() || payloadSizeAt(bytes, end, header) > 0);
}

std::unique_ptr<DataIO::Slice> silence(std::uint64_t size)
{
    auto zeros = DataIO::newSlice(size);
    std::fill_n(zeros->data(), size, 0);
    return zeros;
}

} // namespace

std::optional<Header> PacketReader::peekHeader()
{
    if (ended_ || !reader_.hasData(Header::size(), LARGEST_PACKET))
        return std::nullopt;
    auto bytes = reader_.readAligned(Header::size());
    Header const header(bytes->data());
    reader_.unget(std::move(bytes));
    return header;
}

std::optional<Packet> PacketReader::next()
{
    std::optional<Header> const header = peekHeader();
    lastPayload_ = 0;
    ended_ = true; // Only a whole packet lets the stream go on.
    if (!header || header->audioPacketSize() == 0)
        return std::nullopt;
    checkFormat(*header);

    ended_ = false; // If the source fails, it does so here, where the packet can still be read again.
    std::uint64_t const present = presentPayload(*header);

    DataIO::Chain payload;
    reader_.skip(Header::size());
    reader_.read(present, payload);
    lastPayload_ = payload.size();
    if (present < header->audioPacketSize())
        return Packet{*header, silence(header->audioPacketSize())};
    Packet packet{*header, payload.makeSlice(0, payload.size() - payload.size() % frameSize(*header))};
    ended_ = !packet.isWhole();
    if (!ended_)
        largestPayload_ = std::max(largestPayload_, lastPayload_);
    return packet;
}

bool PacketReader::endedInMidstream()
{
    return ended_ &&
           (lastPayload_ > largestPayload_ || reader_.hasData(Header::size() + largestPayload_ - lastPayload_ + 1));
}

/// Returns the size of the payload, or how much of it there is in front of the next packet if that begins within it.
std::uint64_t PacketReader::presentPayload(Header const& header)
{
    std::uint64_t const size = header.audioPacketSize();
    std::uint64_t const end = Header::size() + size;
    reader_.hasData(end + Header::size(), end + LARGEST_PACKET);
    auto const next = peek(end + Header::size()).makeSlice(end, Header::size());
    if (next->size() < Header::size() || payloadSizeAt(*next, 0, header) > 0)
        return size;

    DataIO::Chain const chain = peek(2 * end + frameSize(header) + Header::size());
    auto const bytes = chain.makeSlice(0, chain.size());
    for (std::uint64_t offset = Header::size(); offset < end; ++offset) {
        if (isPacketAt(*bytes, offset, header))
            return offset - Header::size();
    }
    return size;
}

/// Returns a view of the next bytes, as many as there are.
DataIO::Chain PacketReader::peek(std::uint64_t size)
{
    DataIO::Chain bytes;
    reader_.read(size, bytes);
    DataIO::Chain view = bytes.clone();
    reader_.unget(bytes);
    return view;
}

void PacketReader::checkFormat(Header const& header)
{
    if (!firstHeader_)
        firstHeader_ = header;
    if (header.bitsPerSample() != firstHeader_->bitsPerSample() ||
        header.numberOfChannels() != firstHeader_->numberOfChannels())
        QUORVEL_THROW(InvalidFormat, "AES3 S302M stream changes its number of channels or of bits per sample.");
}

} // namespace Quorvel::Essence::AES3::S302M
