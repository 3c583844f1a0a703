#pragma once

#include <Quorvel/ByteCoders/Endian.h>

#include <cstdint>

namespace Quorvel::Essence::Audio {

// AES3 has room for 24 bits in a subframe, and aligns shorter samples to the top of them. These functions convert
// between such samples and little-endian PCM.

inline constexpr unsigned AES3_SAMPLE_BITS = 24;
inline constexpr std::uint32_t AES3_SAMPLE_MASK = 0xFFFFFF;
inline constexpr std::uint32_t AES3_SIGN_BIT = 0x800000;

/// Loads a sample of `size` bytes. One byte is unsigned, as in WAVE files; of more than three, the top ones count.
inline std::uint32_t loadSample(std::uint8_t const* bytes, unsigned size)
{
    if (size == 1)
        return std::uint32_t{bytes[0]} << 16 ^ AES3_SIGN_BIT;
    std::uint32_t const top = std::uint32_t{ByteCoders::loadLittleEndian<std::uint16_t>(bytes + size - 2)} << 8;
    return size == 2 ? top : top | bytes[size - 3];
}

/// Stores the top `Size` bytes of a sample, two or three, and returns the position behind them.
template <unsigned Size>
std::uint8_t* storeSample(std::uint32_t sample, std::uint8_t* bytes)
{
    static_assert(Size == 2 || Size == 3);
    if constexpr (Size == 3)
        bytes[0] = static_cast<std::uint8_t>(sample);
    ByteCoders::storeLittleEndian(static_cast<std::uint16_t>(sample >> 8), bytes + Size - 2);
    return bytes + Size;
}

} // namespace Quorvel::Essence::Audio
