/*
 * Forwards conversions between narrow and wide text to the platform layer, for pointers and string
 * objects alike.
 */
#pragma once

#include <Quorvel/Platform/Text.h>

namespace Quorvel::Utils {

inline std::wstring stringToWstring(char const* text) { return Platform::stringToWstring(text); }
// Only a pointer is passed on, so a string with an embedded null is converted just up to it.
inline std::wstring stringToWstring(std::string const& text) { return Platform::stringToWstring(text.c_str()); }
inline std::string wstringToString(wchar_t const* text) { return Platform::wstringToString(text); }
inline std::string wstringToString(std::wstring const& text) { return Platform::wstringToString(text.c_str()); }

} // namespace Quorvel::Utils
