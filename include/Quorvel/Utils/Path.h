#pragma once

#include <string>

namespace Quorvel::Utils {

/// Replaces each backslash by a slash, but for the two at the beginning of a network path.
std::wstring normalizePathSeparator(std::wstring const& path);

/// Does the same, resolves "." and ".." as far as the path itself tells, and removes a slash at the end.
std::wstring normalizePath(std::wstring const& path);

} // namespace Quorvel::Utils
