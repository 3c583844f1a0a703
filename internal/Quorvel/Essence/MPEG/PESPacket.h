#pragma once

#include <Quorvel/Essence/MPEG/PESHeader.h>
#include <Quorvel/Essence/MPEG/SystemStartCode.h>

#include <cstdint>
#include <optional>

namespace Quorvel::DataIO {
class Chain;
}

namespace Quorvel::Essence::MPEG {

/// What stands in front of the payload of a packet.
struct PacketHead {
    std::uint8_t streamId = 0;
    /// There is no size when PES_packet_length is 0.
    std::optional<std::uint32_t> payloadSize;
    std::uint32_t headerSize = 0;
    /// The time stamp is 0 when the packet has none.
    std::uint64_t pts = 0;
};

/// Reads the first six bytes of a packet and, if the stream has PES headers, the header. Throws as readHeader does.
PacketHead readPacketHead(DataIO::SliceReader& reader);

/// Appends the bytes up to the start code of this value to `passed`, at most `limit` of them, and tells whether it
/// came.
bool readUpToStartCode(DataIO::SliceReader& reader, std::uint8_t value, std::uint64_t limit, DataIO::Chain& passed);

/// Appends the next `size` bytes of a packet to `bytes`. Where some of them were lost, the next packet begins within
/// that size, and the bytes end in front of its start code, which has the value `next`.
void readPacketBytes(DataIO::SliceReader& reader, std::uint64_t size, std::uint8_t next, DataIO::Chain& bytes);

} // namespace Quorvel::Essence::MPEG
