#pragma once

#include <string>

namespace Quorvel::Platform {

/// A message that ends with the system's text for the last call that failed, which is read before anything else
/// happens: `text`, or `text`, `path` and `afterPath`.
std::wstring withLastError(wchar_t const* text, wchar_t const* path = L"", wchar_t const* afterPath = L"");

} // namespace Quorvel::Platform
