#pragma once

#include <Quorvel/ByteCoders/BERCoder.h>

#include <algorithm>

namespace Quorvel::KLV {

inline constexpr unsigned int KEY_SIZE = 16;

/// The library codes a length in four bytes unless it needs more, and then in eight.
inline constexpr unsigned char SHORT_BER_SIZE = 4;
inline constexpr unsigned char LONG_BER_SIZE = 8;

/// A key and a short length take this many bytes.
inline constexpr unsigned int SHORT_KL_SIZE = KEY_SIZE + SHORT_BER_SIZE;

/// The library's fill items have a short length, so a smaller gap cannot be filled.
inline constexpr unsigned int SMALLEST_FILL_ITEM = SHORT_KL_SIZE;

/// Returns how many bytes the length field of a packet takes that should have `berLength` bytes: more if it needs them.
constexpr std::uint8_t sufficientBERLength(std::uint8_t berLength, std::uint64_t valueLength)
{
    return std::max(berLength, ByteCoders::calculateBERSize(valueLength));
}

} // namespace Quorvel::KLV
