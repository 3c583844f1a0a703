/*
 * Builds JPEG 2000 marker segment values, either from a KLV value or from separate items, and
 * gives access to the bytes behind their fixed fields. The raw bytes in bytes_ are the one
 * representation, with multi-byte items stored big-endian.
 */
#include <Quorvel/Types/J2K.h>

#include <Quorvel/KLV/Value.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>

namespace Quorvel::Types {

namespace {

KLV::Value& checkCodingStyle(KLV::Value& value)
{
    // The minimum is 1 byte Scod, 4 bytes SGcod and 5 bytes SPcod. Checking in the argument of the
    // base constructor makes a short value fail before the base is built from it.
    QUORVEL_ENFORCE(InvalidValue, value.remaining() >= 10, "source.remaining () >= MINIMUM_J2KCODINGSTYLEDEFAULT_SIZE",
        L"J2KCodingStyleDefault size is smaller than required. J2KCodingStyleDefault must be at least 10 bytes.");
    return value;
}

} // namespace

DataStream const* Detail::MarkerSegment::bytesFrom(std::size_t start) const
{
    // The stream is built on the first call and kept, so start has no effect on later calls. A
    // start beyond the end is clamped and gives an empty stream.
    if (!rest_) {
        start = std::min(start, bytes_.size());
        rest_.emplace(bytes_.data() + start, bytes_.size() - start);
    }
    return &*rest_;
}

J2KCodingStyleDefault::J2KCodingStyleDefault(KLV::Value& value) : Concrete(checkCodingStyle(value)) {}

J2KCodingStyleDefault::J2KCodingStyleDefault(
    std::uint8_t scod, std::uint32_t sGcod, std::uint8_t const* spcod, unsigned long long spcodSize)
{
    QUORVEL_ENFORCE(InvalidValue, spcodSize >= 5, "spcodBufferSize >= MINIMUM_J2KCODINGSTYLEDEFAULT_SPCOD_SIZE",
        L"J2KCodingStyleDefault Spcod item size is smaller than required. Spcod must be at least 5 bytes.");
    std::uint8_t fields[5] = {scod};
    // Fills fields[1] to fields[4], behind scod in fields[0].
    ByteCoders::storeBigEndian(sGcod, &fields[1]);
    bytes_.assign(spcod, spcod + spcodSize);
    // The fixed fields go in front of the variable part, so the result is 5 + spcodSize bytes
    // long.
    bytes_.insert(bytes_.begin(), std::begin(fields), std::end(fields));
}

J2KQuantisationDefault::J2KQuantisationDefault(
    std::uint8_t sqcd, std::uint8_t const* sPqcd, unsigned long long sPqcdSize)
{
    QUORVEL_ENFORCE(InvalidValue, sPqcdSize >= 1, "sPgcdBufferSize >= MINIMUM_J2KQUANTISATIONDEFAULT_SPGCD_SIZE",
        L"J2KQuantizationDefault sPgcd item size is smaller than required. Spcod must be at least 1 bytes.");
    bytes_.assign(sPqcd, sPqcd + sPqcdSize);
    bytes_.insert(bytes_.begin(), sqcd);
}

} // namespace Quorvel::Types
