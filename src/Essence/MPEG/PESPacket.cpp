#include <Quorvel/Essence/MPEG/PESPacket.h>

#include <Quorvel/DataIO/SliceReader.h>

#include <cstring>

namespace Quorvel::Essence::MPEG {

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

} // namespace Quorvel::Essence::MPEG
