#pragma once

#include <cstdint>

/// These functions code binary-coded decimal numbers: two digits in a byte, the lower one in the low nibble, the lowest
/// byte first.
namespace Quorvel::ByteCoders {

/// Writes the 8 lowest decimal digits of `value` to 4 bytes.
void encodeBCD(std::uint8_t* out, std::int32_t value);

/// Reads a number of up to 9 digits.
void decodeBCD(std::uint8_t const* data, std::uint16_t digits, std::int32_t& value);

} // namespace Quorvel::ByteCoders
