#pragma once

#include <cstddef>
#include <string>

namespace Quorvel::Platform {

/// Returns the wide form of a narrow text under the process's locale. Where the locale refuses bytes that are valid
/// UTF-8 they are taken as such; the result ends before bytes that are neither.
std::wstring stringToWstring(char const* text);

/// Returns the UTF-8 form of a wide text. Two surrogates are one character, as in the texts of MXF files.
std::string wstringToString(wchar_t const* text);

/// Encodes whole characters as UTF-8 while they fit into `capacity` bytes, with a zero byte behind them for which
/// `destination` must have room too. Returns the bytes written, the zero included. With a null destination: the bytes
/// that the text needs, without the zero.
std::size_t wcstou8s(char* destination, wchar_t const* text, std::size_t capacity);

} // namespace Quorvel::Platform
