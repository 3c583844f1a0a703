#pragma once

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/KLV/Constant.h>

#include <cstdint>

/// The mapping of D-10 into the generic container (SMPTE 386M). Its labels name the format by a number: 1, 3 and 5 are
/// 50, 40 and 30 Mbit/s with 625 lines, and one more is the same bit rate with 525 lines.
namespace Quorvel::GenericContainer::D10 {

inline constexpr unsigned int KAG_SIZE = 512;

inline constexpr KLV::ValueLabel<"01.0d.01.03.01.02.01.00.01"> ESSENCE_CONTAINER;
inline constexpr int ESSENCE_CONTAINER_FORMAT_BYTE = 14;

inline constexpr KLV::ValueLabel<"01.04.01.02.02.01.02.01.00"> PICTURE_CODING;
inline constexpr int PICTURE_CODING_FORMAT_BYTE = 15;

inline Types::UniversalLabel essenceContainerOf(std::uint8_t format)
{
    return withBytes(ESSENCE_CONTAINER(), ESSENCE_CONTAINER_FORMAT_BYTE, {format});
}

inline Types::UniversalLabel pictureCodingOf(std::uint8_t format)
{
    return withBytes(PICTURE_CODING(), PICTURE_CODING_FORMAT_BYTE, {format});
}

} // namespace Quorvel::GenericContainer::D10
