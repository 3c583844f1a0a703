#pragma once

#include <Quorvel/Templates/Enforcement.h>

#include <bit>
#include <cstdint>

/// These functions code the length field of KLV packets (SMPTE ST 336): one byte below 0x80, or 0x80 plus the number of
/// bytes that follow with the length, big-endian. More bytes than the length needs are legal.
namespace Quorvel::ByteCoders {

/// MAX_BER_SIZE is the widest field that holds a 64-bit length, and the room that any field needs which codeBER writes.
inline constexpr std::uint8_t MAX_BER_SIZE = 9;

/// Returns the smallest width, in bytes, of the field that holds `value`.
constexpr std::uint8_t calculateBERSize(std::uint64_t value)
{
    return static_cast<std::uint8_t>(value < 0x80 ? 1 : 1 + (std::bit_width(value) + 7) / 8);
}

/// Writes `value` as a field of exactly `width` bytes. When the value does not fit, `out` holds its lowest bytes.
inline void codeBER(std::uint64_t value, std::uint8_t width, std::uint8_t* out)
{
    if (width == 0 || width > MAX_BER_SIZE) [[unlikely]]
        QUORVEL_THROW(InvalidFormat, "Invalid BER size");
    if (width == 1) {
        QUORVEL_ENFORCE(InvalidFormat, value < 0x80, "value < 0x80",
            "Cannot encode values larger than 0x7F in BER with 1-byte length.");
        *out = static_cast<std::uint8_t>(value);
        return;
    }
    *out = static_cast<std::uint8_t>(0x80 | (width - 1));
    for (int i = width - 1; i > 0; --i) {
        out[i] = static_cast<std::uint8_t>(value);
        value >>= 8;
    }
    if (value != 0) [[unlikely]]
        QUORVEL_THROW(InvalidFormat, "BER size not big enough to hold value length");
}

/// Returns the width, in bytes, of the field that begins with `first`: 1 to 127.
inline std::uint8_t decodeBERSize(std::uint8_t first)
{
    if (first < 0x80)
        return 1;
    if (first == 0x80) [[unlikely]]
        QUORVEL_THROW(InvalidFormat, "Invalid BER size: 0x80");
    if (first == 0xFF) [[unlikely]]
        QUORVEL_THROW(InvalidFormat, "Invalid BER size: 0xff");
    return static_cast<std::uint8_t>((first & 0x7F) + 1);
}

/// Reads the field of `width` bytes at `data`; `width` is what decodeBERSize says of its first byte.
inline void decodeBER(std::uint8_t const* data, std::uint8_t width, std::uint64_t& value)
{
    value = 0;
    decodeBERSize(*data);
    if (width == 0 || width > MAX_BER_SIZE) [[unlikely]]
        QUORVEL_THROW(InvalidFormat, "Invalid BER size");
    if (width == 1)
        value = *data;
    for (int i = 1; i < width; ++i)
        value = value << 8 | data[i];
}

} // namespace Quorvel::ByteCoders
