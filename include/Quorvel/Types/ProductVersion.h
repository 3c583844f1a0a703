#pragma once

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Types/Concrete.h>
#include <Quorvel/Types/ReleaseVersion.h>

namespace Quorvel::Types {

/// VersionType is the version of a standard or schema.
class VersionType final : public Detail::Concrete<VersionType, Detail::FixedBytes<2>> {
public:
    explicit VersionType(KLV::Value& value) : Concrete(value) {}
    VersionType(std::uint8_t major, std::uint8_t minor) { wire_.bytes = {major, minor}; }

    std::uint8_t major() const { return wire_.bytes[0]; }
    std::uint8_t minor() const { return wire_.bytes[1]; }
};

/// ProductVersion is the version of the product that wrote a file.
class ProductVersion final : public Detail::Concrete<ProductVersion, Detail::FixedBytes<10>> {
public:
    using ReleaseVersion = Types::ReleaseVersion;
    using enum Types::ReleaseVersion;

    explicit ProductVersion(KLV::Value& value) : Concrete(value) {}
    ProductVersion(
        std::uint16_t major, std::uint16_t minor, std::uint16_t patch, std::uint16_t build, ReleaseVersion release);

    std::uint16_t major() const { return field(0); }
    std::uint16_t minor() const { return field(1); }
    std::uint16_t patch() const { return field(2); }
    std::uint16_t build() const { return field(3); }
    ReleaseVersion releaseVersion() const { return static_cast<ReleaseVersion>(field(4)); }

private:
    std::uint16_t field(std::size_t i) const { return ByteCoders::loadBigEndian<std::uint16_t>(&wire_.bytes[2 * i]); }
};

} // namespace Quorvel::Types
