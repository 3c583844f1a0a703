#pragma once

#include <cstdint>

namespace Quorvel::Types {

/// ReleaseVersion is the release type at the end of a product version (SMPTE ST 377-1). A value from a file may be any
/// 16-bit number.
enum ReleaseVersion : std::uint16_t {
    RELEASE_UNKNOWN,
    RELEASE_RELEASED,
    RELEASE_DEBUG,
    RELEASE_PATCHED,
    RELEASE_BETA,
    RELEASE_PRIVATE_BUILD,
};

} // namespace Quorvel::Types
