#include <Quorvel/Essence/AES3/S302M/PacketReader.h>

#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/Essence/AES3/S302M/SamplePair.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>

namespace Quorvel::Essence::AES3::S302M {

namespace {

// A source that makes packets to measure, as WaveToS302M does, would answer a wish for a header with one sample frame.
constexpr std::uint64_t LARGEST_PACKET = Header::size() + 0xFFFF;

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
    // If the source fails, it does so here, where the packet can still be read again.
    reader_.hasData(header ? Header::size() + header->audioPacketSize() : 0);
    ended_ = true; // Only a whole packet lets the stream go on.
    lastPayload_ = 0;
    if (!header || header->audioPacketSize() == 0)
        return std::nullopt;
    checkFormat(*header);

    DataIO::Chain payload;
    reader_.skip(Header::size());
    reader_.read(header->audioPacketSize(), payload);
    lastPayload_ = payload.size();
    Packet packet{*header, payload.makeSlice(0, payload.size() - payload.size() % frameSize(*header))};
    ended_ = !packet.isWhole();
    if (!ended_)
        largestPayload_ = std::max(largestPayload_, lastPayload_);
    return packet;
}

PacketReader PacketReader::lookAhead(std::uint64_t size)
{
    Templates::SharedPtr<DataIO::BufferSliceSource> const copy(new DataIO::BufferSliceSource);
    DataIO::Chain taken;
    try {
        std::unique_ptr<DataIO::Slice> slice;
        while (taken.size() < size && (slice = reader_.read(LARGEST_PACKET)) && slice->size() > 0) {
            copy->write(std::make_unique<DataIO::Slice>(*slice));
            taken.push_back(std::move(slice));
        }
    } catch (...) { // A source that has failed may go on.
        reader_.unget(taken);
        throw;
    }
    reader_.unget(taken);
    copy->close();
    return PacketReader(copy);
}

bool PacketReader::endedInMidstream()
{
    return ended_ &&
           (lastPayload_ > largestPayload_ || reader_.hasData(Header::size() + largestPayload_ - lastPayload_ + 1));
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
