/*
 * Puts together a packet from a header that has been read already and a value that draws on the
 * data source. Two constructors only refer to the source, which must then outlive the packet,
 * while the third shares its ownership.
 */
#include <Quorvel/KLV/Packet.h>

#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Templates/Saturating.h>

#include <utility>

namespace Quorvel::KLV {

namespace {

// Checks the pointer while the members are being initialised, before value_ can bind to a null
// source.
DataIO::DataSource& existing(Templates::SharedPtr<DataIO::DataSource> const& source)
{
    QUORVEL_ENFORCE(
        InvalidValue, source, "ownedDataSource_.get () != nullptr", "Null DataSource was passed to the constructor");
    return *source;
}

} // namespace

Packet::Packet(Key const& key, std::uint8_t berLength, std::uint64_t length, DataIO::DataSource& source,
    std::uint64_t keyAbsoluteOffset)
    : key_(key),
      berLength_(berLength),
      keyAbsoluteOffset_(keyAbsoluteOffset),
      value_(source, length)
{
}

Packet::Packet(Key const& key, std::uint8_t berLength, std::uint64_t length, DataIO::DataSource& source,
    std::uint64_t keyAbsoluteOffset, DataIO::StreamingDataSource* growing)
    : key_(key),
      berLength_(berLength),
      keyAbsoluteOffset_(keyAbsoluteOffset),
      value_(source, length, growing)
{
}

// value_ is built from the member, as the parameter has been moved from, so ownedDataSource_ must
// be declared before value_.
Packet::Packet(Key const& key, std::uint8_t berLength, std::uint64_t length,
    Templates::SharedPtr<DataIO::DataSource> source, std::uint64_t keyAbsoluteOffset)
    : key_(key),
      berLength_(berLength),
      keyAbsoluteOffset_(keyAbsoluteOffset),
      ownedDataSource_(std::move(source)),
      value_(existing(ownedDataSource_), length)
{
}

std::uint64_t Packet::klvLength() const
{
    // A length close to the 64-bit limit gives the largest number instead of wrapping round to a
    // small one.
    return Templates::saturatingSum(std::uint64_t{key_.size()} + berLength_, length());
}

} // namespace Quorvel::KLV
