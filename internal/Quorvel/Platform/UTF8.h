#pragma once

#include <cstddef>
#include <cstdint>

namespace Quorvel::Platform {

/// `encodeUTF8` writes at most so many bytes.
inline constexpr std::size_t LONGEST_UTF8_CODE = 6;

/// Writes one character to `out` and returns how many bytes it took.
std::size_t encodeUTF8(std::uint32_t character, char* out);

/// Reads one character of a text that ends with a zero byte. Returns how many bytes it took, or 0 when they are not
/// UTF-8.
std::size_t decodeUTF8(char const* text, wchar_t& character);

} // namespace Quorvel::Platform
