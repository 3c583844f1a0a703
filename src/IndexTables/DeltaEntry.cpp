#include <Quorvel/IndexTables/DeltaEntry.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/DataSink.h>
#include <Quorvel/KLV/Value.h>

#include <array>

namespace Quorvel::IndexTables {

namespace {

enum FieldOffset { POS_TABLE_INDEX = 0, SLICE = 1, ELEMENT_DELTA = 2 };

std::array<std::uint8_t, DeltaEntry::SIZE> readBytes(KLV::Value& value)
{
    std::array<std::uint8_t, DeltaEntry::SIZE> bytes;
    value.readValue(bytes.data(), bytes.size());
    return bytes;
}

} // namespace

DeltaEntry::DeltaEntry(KLV::Value& value) : DeltaEntry(readBytes(value).data()) {}

DeltaEntry::DeltaEntry(std::uint8_t const* bytes)
    : posTableIndex_(static_cast<signed char>(bytes[POS_TABLE_INDEX])),
      slice_(bytes[SLICE]),
      elementDelta_(ByteCoders::loadBigEndian<std::uint32_t>(bytes + ELEMENT_DELTA))
{
}

void DeltaEntry::serialize(DataIO::DataSink& sink) const
{
    std::uint8_t bytes[SIZE];
    bytes[POS_TABLE_INDEX] = static_cast<std::uint8_t>(posTableIndex_);
    bytes[SLICE] = slice_;
    ByteCoders::storeBigEndian(elementDelta_, bytes + ELEMENT_DELTA);
    sink.write(bytes, SIZE);
}

} // namespace Quorvel::IndexTables
