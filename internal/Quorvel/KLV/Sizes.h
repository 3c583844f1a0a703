#pragma once

#include <Quorvel/ByteCoders/BERCoder.h>

#include <algorithm>
#include <cstdint>

namespace Quorvel::KLV {

inline constexpr unsigned int KEY_SIZE = 16;

/// The library codes a length in four bytes unless it needs more, and then in eight.
inline constexpr unsigned char SHORT_BER_SIZE = 4;
inline constexpr unsigned char LONG_BER_SIZE = 8;

/// A key and a short length take this many bytes.
inline constexpr unsigned int SHORT_KL_SIZE = KEY_SIZE + SHORT_BER_SIZE;

/// The library's fill items have a short length, so a smaller gap cannot be filled.
inline constexpr unsigned int SMALLEST_FILL_ITEM = SHORT_KL_SIZE;

/// Tells whether a packet may leave that many bytes of its place free: none, or enough for a fill item.
constexpr bool canBeFilled(std::uint64_t gap, std::uint64_t smallestFillItem = SMALLEST_FILL_ITEM)
{
    return gap == 0 || gap >= smallestFillItem;
}

/// Returns how many bytes the length field of a packet takes that should have `berLength` bytes: more if it needs them.
constexpr std::uint8_t sufficientBERLength(std::uint8_t berLength, std::uint64_t valueLength)
{
    return std::max(berLength, ByteCoders::calculateBERSize(valueLength));
}

} // namespace Quorvel::KLV
