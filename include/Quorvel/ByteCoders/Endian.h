#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <type_traits>

namespace Quorvel::ByteCoders {

/// Reads the big-endian integer that starts at `bytes`.
template <std::integral T>
constexpr T loadBigEndian(std::uint8_t const* bytes)
{
    std::make_unsigned_t<T> value = 0;
    for (std::size_t i = 0; i < sizeof(T); ++i)
        value = static_cast<std::make_unsigned_t<T>>(std::uint64_t{value} << 8 | bytes[i]);
    return static_cast<T>(value);
}

/// Reads the little-endian integer that starts at `bytes`.
template <std::integral T>
constexpr T loadLittleEndian(std::uint8_t const* bytes)
{
    std::make_unsigned_t<T> value = 0;
    for (std::size_t i = 0; i < sizeof(T); ++i)
        value = static_cast<std::make_unsigned_t<T>>(value | std::uint64_t{bytes[i]} << 8 * i);
    return static_cast<T>(value);
}

/// Writes the integer to `bytes`, big-endian.
template <std::integral T>
constexpr void storeBigEndian(T value, std::uint8_t* bytes)
{
    auto rest = static_cast<std::make_unsigned_t<T>>(value);
    for (std::size_t i = sizeof(T); i-- > 0;) {
        bytes[i] = static_cast<std::uint8_t>(rest);
        rest = static_cast<std::make_unsigned_t<T>>(std::uint64_t{rest} >> 8);
    }
}

/// Writes the integer to `bytes`, little-endian.
template <std::integral T>
constexpr void storeLittleEndian(T value, std::uint8_t* bytes)
{
    for (std::size_t i = 0; i < sizeof(T); ++i)
        bytes[i] = static_cast<std::uint8_t>(value >> 8 * i);
}

} // namespace Quorvel::ByteCoders
