/*
 * Reports the version from macros, with build number and release type fixed here.
 */
#include <Quorvel/Version.h>

namespace Quorvel::Version {

std::uint16_t major() { return QUORVEL_VERSION_MAJOR; }
std::uint16_t minor() { return QUORVEL_VERSION_MINOR; }
std::uint16_t patch() { return QUORVEL_VERSION_PATCH; }
std::uint16_t build() { return 10190; }
Types::ReleaseVersion releaseVersion() { return Types::RELEASE_RELEASED; }
// The empty wide literal makes the joined literal wide.
wchar_t const* versionString() { return L"" QUORVEL_VERSION; }

} // namespace Quorvel::Version
