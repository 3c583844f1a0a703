#pragma once

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Types/OpaqueValues.h>

#include <optional>

/// These classes hold the coding parameters of JPEG 2000 pictures: fields of the marker segments of ISO/IEC 15444-1,
/// after which they are named.
namespace Quorvel::Types {

/// J2KPictureComponent is the size of one picture component (SIZ).
class J2KPictureComponent final : public Detail::Concrete<J2KPictureComponent, Detail::FixedBytes<3>> {
public:
    explicit J2KPictureComponent(KLV::Value& value) : Concrete(value) {}
    J2KPictureComponent(std::uint8_t ssiz, std::uint8_t xRsiz, std::uint8_t yRsiz)
    {
        wire_.bytes = {ssiz, xRsiz, yRsiz};
    }

    std::uint8_t sSizi() const { return wire_.bytes[0]; }
    std::uint8_t xRSizi() const { return wire_.bytes[1]; }
    std::uint8_t yRSizi() const { return wire_.bytes[2]; }
};

namespace Detail {

/// MarkerSegment holds fixed fields and then a run of bytes, which is a value of its own from the first time it is
/// asked for.
class MarkerSegment : public ByteString {
protected:
    using ByteString::ByteString;
    explicit MarkerSegment(KLV::Value& value) : ByteString(value) {}

    DataStream const* bytesFrom(std::size_t start) const;

private:
    mutable std::optional<DataStream> rest_;
};

} // namespace Detail

/// J2KCodingStyleDefault is the coding style (COD). Throws InvalidValue when there are fewer than 10 bytes.
class J2KCodingStyleDefault final : public Detail::Concrete<J2KCodingStyleDefault, Detail::MarkerSegment> {
public:
    explicit J2KCodingStyleDefault(KLV::Value& value);
    J2KCodingStyleDefault(
        std::uint8_t scod, std::uint32_t sGcod, std::uint8_t const* spcod, unsigned long long spcodSize);

    std::uint8_t scod() const { return bytes_[0]; }
    /// Returns the progression order, number of layers and component transformation as one big-endian number.
    std::uint32_t sGcod() const { return ByteCoders::loadBigEndian<std::uint32_t>(&bytes_[1]); }
    /// Returns SPcod, which belongs to this value and lives until it is assigned.
    DataStream const* spcod() const { return bytesFrom(5); }
};

/// J2KQuantisationDefault is the quantisation (QCD). Throws InvalidValue when it is made from an empty SPqcd.
class J2KQuantisationDefault final : public Detail::Concrete<J2KQuantisationDefault, Detail::MarkerSegment> {
public:
    explicit J2KQuantisationDefault(KLV::Value& value) : Concrete(value) {}
    J2KQuantisationDefault(std::uint8_t sqcd, std::uint8_t const* sPqcd, unsigned long long sPqcdSize);

    /// Returns Sqcd, or 0 when the value was read from no bytes.
    std::uint8_t sqcd() const { return bytes_.empty() ? 0 : bytes_[0]; }
    /// Returns SPqcd, which belongs to this value and lives until it is assigned.
    DataStream const* sPgcd() const { return bytesFrom(1); }
};

} // namespace Quorvel::Types
