#pragma once

#include <cstdint>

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
    FIRST_VIDEO_STREAM = 0xE0,
    PROGRAM_STREAM_DIRECTORY = 0xFF,
};

} // namespace Quorvel::Essence::MPEG
