#pragma once

#include <cstddef>
#include <cstdint>

/// These functions turn wide text into 16-bit units and back, one unit for each character: of a character above U+FFFF
/// only the low 16 bits are kept, so callers that want surrogate pairs split it first. No terminator is written.
namespace Quorvel::ByteCoders {

/// Both write 2 bytes for each of the `units` characters.
void encodeBigEndian(wchar_t const* text, std::size_t units, std::uint8_t* out);
void encodeLittleEndian(wchar_t const* text, std::size_t units, std::uint8_t* out);

/// Both write one character for each complete pair of bytes.
void decodeBigEndian(std::uint8_t const* data, std::size_t bytes, wchar_t* text);
void decodeLittleEndian(std::uint8_t const* data, std::size_t bytes, wchar_t* text);

} // namespace Quorvel::ByteCoders
