#pragma once

#include <cstdint>
#include <span>

namespace Quorvel::Essence::AES3 {

/// The SMPTE 338M data types that MXF has a sound coding label for.
enum DataType : std::uint8_t {
    DATA_TYPE_AC3 = 1,
    DATA_TYPE_MPEG1_LAYER1 = 4,
    DATA_TYPE_MPEG1_LAYER23 = 5,
    DATA_TYPE_MPEG2_LAYER1 = 8,
    DATA_TYPE_DOLBY_E = 28
};

/// Looks for the first SMPTE 337M burst in little-endian PCM of 16, 20 or 24 bits, and answers its data type. Answers
/// AES3Info::NO_DATA_TYPE when there is no burst or its type is none of the above.
std::uint8_t findBurstDataType(std::span<std::uint8_t const> pcm, unsigned bitsPerSample);

} // namespace Quorvel::Essence::AES3
