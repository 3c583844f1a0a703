#pragma once

#include <Quorvel/Essence/MPEG/PESHeader.h>

#include <cstdint>
#include <optional>

namespace Quorvel::Essence::MPEG {

/// The start codes of program streams, and from PROGRAM_STREAM_MAP on the values of stream_id (ISO/IEC 13818-1).
enum SystemStartCode : std::uint8_t {
    PROGRAM_END_CODE = 0xB9,
    PACK_START_CODE = 0xBA,
    SYSTEM_HEADER_START_CODE = 0xBB,
    PROGRAM_STREAM_MAP = 0xBC,
    PRIVATE_STREAM_1 = 0xBD,
    PRIVATE_STREAM_2 = 0xBF,
    FIRST_AUDIO_STREAM = 0xC0,
    PROGRAM_STREAM_DIRECTORY = 0xFF,
};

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
