#pragma once

namespace Quorvel::Metadata {

/// How deep recursion follows references, which a file may chain without end. Real header metadata stays below 20.
inline constexpr unsigned int NESTING_LIMIT = 1000;

} // namespace Quorvel::Metadata
