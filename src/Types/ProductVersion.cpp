/*
 * Stores a product version as five consecutive big-endian 16-bit numbers, 10 bytes in all, with
 * the release kind cast to the last one.
 */
#include <Quorvel/Types/ProductVersion.h>

namespace Quorvel::Types {

ProductVersion::ProductVersion(
    std::uint16_t major, std::uint16_t minor, std::uint16_t patch, std::uint16_t build, ReleaseVersion release)
{
    auto* out = wire_.bytes.data();
    for (std::uint16_t const field : {major, minor, patch, build, static_cast<std::uint16_t>(release)}) {
        ByteCoders::storeBigEndian(field, out);
        out += 2;
    }
}

} // namespace Quorvel::Types
