#pragma once

#include <Quorvel/Types/ReleaseVersion.h>

#include <cstdint>

// Some system headers define these as macros.
#undef major
#undef minor

/// This namespace holds the version of the library, as the identification metadata records it.
namespace Quorvel::Version {

std::uint16_t major();
std::uint16_t minor();
std::uint16_t patch();
std::uint16_t build();
Types::ReleaseVersion releaseVersion();
wchar_t const* versionString();

} // namespace Quorvel::Version
