#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <concepts>
#include <cstdint>

namespace Quorvel::ByteCoders {

// These functions are written so that every compiler makes one load or store and one swap of each, because much of the
// library's time is spent here.

namespace Detail {

template <std::integral T>
constexpr T swapBytes(T value)
{
    if constexpr (sizeof(T) == 1)
        return value;
    else if constexpr (sizeof(T) == 2)
        return static_cast<T>(__builtin_bswap16(static_cast<std::uint16_t>(value)));
    else if constexpr (sizeof(T) == 4)
        return static_cast<T>(__builtin_bswap32(static_cast<std::uint32_t>(value)));
    else
        return static_cast<T>(__builtin_bswap64(static_cast<std::uint64_t>(value)));
}

/// Swaps the bytes when the machine has them in another order.
template <std::endian Order, std::integral T>
constexpr T convert(T value)
{
    return Order == std::endian::native ? value : swapBytes(value);
}

template <std::endian Order, std::integral T>
constexpr T load(std::uint8_t const* bytes)
{
    std::array<std::uint8_t, sizeof(T)> number{};
    std::copy_n(bytes, sizeof(T), number.begin());
    return convert<Order>(std::bit_cast<T>(number));
}

template <std::endian Order, std::integral T>
constexpr void store(T value, std::uint8_t* bytes)
{
    auto const number = std::bit_cast<std::array<std::uint8_t, sizeof(T)>>(convert<Order>(value));
    std::copy_n(number.begin(), sizeof(T), bytes);
}

} // namespace Detail

/// Reads the big-endian integer that starts at `bytes`.
template <std::integral T>
constexpr T loadBigEndian(std::uint8_t const* bytes)
{
    return Detail::load<std::endian::big, T>(bytes);
}

/// Reads the little-endian integer that starts at `bytes`.
template <std::integral T>
constexpr T loadLittleEndian(std::uint8_t const* bytes)
{
    return Detail::load<std::endian::little, T>(bytes);
}

/// Writes the integer to `bytes`, big-endian.
template <std::integral T>
constexpr void storeBigEndian(T value, std::uint8_t* bytes)
{
    Detail::store<std::endian::big>(value, bytes);
}

/// Writes the integer to `bytes`, little-endian.
template <std::integral T>
constexpr void storeLittleEndian(T value, std::uint8_t* bytes)
{
    Detail::store<std::endian::little>(value, bytes);
}

} // namespace Quorvel::ByteCoders
