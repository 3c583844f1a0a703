#include <Quorvel/Essence/MPEG/PESPacket.h>

#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/MPEG/StartCodeScanner.h>

#include <cstring>

namespace Quorvel::Essence::MPEG {

namespace {

/// Tells whether the reader stands where a packet can end: in front of a start code or of the end. Zeros tell nothing,
/// since silence within the next packet has them too.
bool isBehindPacket(DataIO::SliceReader& reader)
{
    constexpr std::uint32_t PREFIX = 0x00010000, MASK = 0x00FFFFFF;
    DataIO::SyncResult result;
    return !reader.hasData(START_CODE_SIZE) || DataIO::SyncWordFinder(reader, PREFIX, MASK).find(0, result);
}

bool holdsStartCode(DataIO::Chain const& bytes, std::uint8_t value)
{
    Templates::SharedPtr<DataIO::BufferSliceSource> const copy(new DataIO::BufferSliceSource);
    for (auto const& slice : bytes)
        copy->write(std::make_unique<DataIO::Slice>(*slice));
    copy->close();
    DataIO::SliceReader reader(copy);
    DataIO::Chain passed;
    return readUpToStartCode(reader, value, bytes.size(), passed);
}

/// Tells whether the packet at which the reader stands ends where another one begins. Consumes nothing.
bool standsAtWholePacket(DataIO::SliceReader& reader)
{
    if (!reader.hasData(sizeof(header_PACKET)))
        return false;
    auto prefix = reader.readAligned(sizeof(header_PACKET));
    std::uint64_t const size =
        sizeof(header_PACKET) + ByteCoders::loadBigEndian<std::uint16_t>(prefix->data() + START_CODE_SIZE);
    reader.unget(std::move(prefix));
    if (!reader.hasData(size))
        return false;
    DataIO::Chain packet;
    reader.read(size, packet);
    bool const isWhole = isBehindPacket(reader);
    reader.unget(packet);
    return isWhole;
}

/// Samples of sound may look like a start code. This moves on to the next one that begins a whole packet, if that comes
/// within `limit` bytes. Few are tried, so that no stream can make this slow.
void passOverSamples(DataIO::SliceReader& reader, std::uint8_t value, std::uint64_t limit, DataIO::Chain& passed)
{
    constexpr int MOST_TRIED = 4;
    DataIO::Chain samples;
    bool found = true;
    for (int tried = 1; found && !standsAtWholePacket(reader); ++tried) {
        reader.read(START_CODE_SIZE, samples);
        found = tried < MOST_TRIED && samples.size() < limit &&
                readUpToStartCode(reader, value, limit - samples.size(), samples);
    }
    if (found)
        passed.push_back(samples);
    else
        reader.unget(samples);
}

/// Tells whether another start code follows as closely as behind a pack header. Payload that looks like one has none.
bool standsAtPackHeader(DataIO::SliceReader& reader)
{
    // That of MPEG-2 has 14 bytes, with the start code, and up to 7 stuffing bytes.
    constexpr std::uint64_t LONGEST_PACK_HEADER = 14 + 7;
    DataIO::Chain header;
    reader.read(START_CODE_SIZE, header);
    bool const isPack = StartCodeScanner(reader).find(LONGEST_PACK_HEADER - START_CODE_SIZE, header).has_value();
    reader.unget(header);
    return isPack;
}

/// Appends the bytes up to the next pack, at most `limit` of them.
void readUpToPack(DataIO::SliceReader& reader, std::uint64_t limit, DataIO::Chain& passed)
{
    while (passed.size() < limit && readUpToStartCode(reader, PACK_START_CODE, limit - passed.size(), passed) &&
           !standsAtPackHeader(reader))
        reader.read(1, passed);
}

} // namespace

PacketHead readPacketHead(DataIO::SliceReader& reader)
{
    header_PACKET prefix;
    std::memcpy(&prefix, reader.readAligned(sizeof prefix)->data(), sizeof prefix);
    PacketHead head;
    head.streamId = prefix.stream_id;
    if (head.streamId == PRIVATE_STREAM_1 || head.streamId >= FIRST_AUDIO_STREAM)
        head.headerSize = readHeader(reader, &prefix, head.pts);
    if (prefix.packetLength() != 0)
        head.payloadSize = prefix.packetLength() - head.headerSize;
    return head;
}

bool readUpToStartCode(DataIO::SliceReader& reader, std::uint8_t value, std::uint64_t limit, DataIO::Chain& passed)
{
    std::uint8_t const startCode[START_CODE_SIZE] = {0x00, 0x00, 0x01, value};
    DataIO::SyncWordFinder finder(reader, ByteCoders::loadLittleEndian<std::uint32_t>(startCode), 0xFFFFFFFF);
    DataIO::SyncResult result;
    finder.find(limit, result);
    passed.push_back(result.skipped);
    return result.foundSync;
}

void readPacketBytes(DataIO::SliceReader& reader, std::uint64_t size, std::uint8_t next, DataIO::Chain& bytes)
{
    DataIO::Chain stated;
    reader.read(size, stated);
    // The next packet can be long in coming. Where nothing of it has come, this one waits for it only if its own bytes
    // hold the start code, as they do when some were lost. One that only ends like the beginning of a start code does
    // not wait: many packets of MPEG sound end in zeros, and would all be held back.
    bool const looksAhead = reader.cachedSize() > 0 || holdsStartCode(stated, next);
    if (stated.size() == size && (!looksAhead || isBehindPacket(reader))) {
        bytes.push_back(stated);
    } else {
        reader.unget(stated);
        DataIO::Chain present;
        if (next == PACK_START_CODE)
            readUpToPack(reader, size, present);
        else if (readUpToStartCode(reader, next, size, present) && next == PRIVATE_STREAM_1)
            passOverSamples(reader, next, size - present.size(), present);
        bytes.push_back(present);
    }
}

} // namespace Quorvel::Essence::MPEG
