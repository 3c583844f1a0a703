#pragma once

#include <Quorvel/Essence/MPEG/PESHeader.h>
#include <Quorvel/Essence/MPEG/SystemStartCode.h>

#include <cstdint>
#include <optional>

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

} // namespace Quorvel::Essence::MPEG
