/*
 * Reads D10 system items from a slice source and delivers each as an edit unit of serialized
 * packets with its timecode and duration. Reading runs one item ahead: preload fills the cache,
 * and nextEditUnit hands the cached item over and empties it. Input that does not begin with a
 * system item ends the stream for good.
 */
#include <Quorvel/GenericContainer/D10/SystemItemAnalyzer.h>

#include <Quorvel/DataIO/GuardInput.h>
#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/D10/Mapping.h>
#include <Quorvel/GenericContainer/D10/SystemMetadataSet.h>
#include <Quorvel/GenericContainer/Packets.h>
#include <Quorvel/GenericContainer/SystemMetadataPack.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Templates/Fractions.h>

#include <utility>

namespace Quorvel::GenericContainer::D10 {

namespace {

// The label that the analyzer holds until readItem takes one from a pack.
constexpr KLV::Constant<Types::UniversalLabel, KLV::Bytes<16>{}> NO_LABEL;

/// Reads the sets that the pack announces, and appends their packets.
void readSets(SystemMetadataPack const& pack, DataIO::SliceReader& reader, DataIO::Chain& packets)
{
    // Each set is read from the same reader as it is constructed, so the order here must be that
    // of the stream. The package set is always read, the others only if the pack announces their
    // items.
    SystemMetadataSet(SystemMetadataSet::PACKAGE, reader).serialize(packets, /*force*/ true);
    if (pack.pictureItem())
        SystemMetadataSet(SystemMetadataSet::PICTURE, reader).serialize(packets, /*force*/ false);
    if (pack.soundItem())
        SystemMetadataSet(SystemMetadataSet::SOUND, reader).serialize(packets, /*force*/ false);
    if (pack.dataItem())
        SystemMetadataSet(SystemMetadataSet::DATA, reader).serialize(packets, /*force*/ false);
}

} // namespace

SystemItemAnalyzer::SystemItemAnalyzer(Templates::SharedPtr<DataIO::SliceSource> source)
    : reader_(std::move(source)),
      label_(NO_LABEL())
{
}

bool SystemItemAnalyzer::preload()
{
    // A cached item is kept, so repeated calls before nextEditUnit do not lose one.
    if (!cache_.valid)
        DataIO::guardInput(inputFailed_, [this] { readAhead(); });
    return cache_.valid;
}

void SystemItemAnalyzer::readAhead()
{
    // Marked as ended before reading, so an exception in readItem leaves the stream ended. The
    // last line of the method clears the mark when a valid item was cached.
    if (std::exchange(ended_, true)) // Only a whole item lets the stream go on.
        return;
    if (beginsItem())
        cache_ = readItem();
    ended_ = !cache_.valid;
}

bool SystemItemAnalyzer::nextEditUnit(EditUnit& unit)
{
    // The caller's unit is invalid whenever the method returns false.
    unit.valid = false;
    if (!preload())
        return false;
    // Data already in the caller's unit is kept in front of the item's packets. The exchange then
    // leaves an invalid cache, which makes the next preload read on.
    cache_.data.push_front(unit.data);
    unit = std::exchange(cache_, {});
    return true;
}

int SystemItemAnalyzer::boundedEditUnitSize() const
{
    // The grid size stands in until a positive bound has been set.
    return boundedEditUnitSize_ > 0 ? boundedEditUnitSize_ : static_cast<int>(KAG_SIZE);
}

unsigned char SystemItemAnalyzer::itemTypeIdentifier() const { return ItemType::CP_SYSTEM; }

unsigned int SystemItemAnalyzer::requiredKAGSize() const { return KAG_SIZE; }

unsigned char SystemItemAnalyzer::desiredBERSize() const { return SHORT_BER_SIZE; }

/// Reads the type byte, if there is one.
bool SystemItemAnalyzer::beginsItem()
{
    return reader_.hasData() && reader_.readAligned(1)->data()[0] == ItemType::CP_SYSTEM;
}

EditUnit SystemItemAnalyzer::readItem()
{
    std::uint32_t length = 0;
    reader_.readLittleEndian(length);
    // Taken behind the length field, because the length counts only what follows it. With a length
    // of 500 and 420 bytes consumed by the pack and its sets, 80 are skipped.
    std::uint64_t const start = reader_.absoluteOffset();
    SystemMetadataPack const pack(reader_);
    // The duration below is the period of this rate, which does not exist for 0.
    if (pack.packageRate() == 0)
        QUORVEL_THROW(InvalidFormat, "The system item has an unknown content package rate.");

    EditUnit unit;
    unit.data.push_back(pack.serialize());
    readSets(pack, reader_, unit.data);
    // What is left of the item, such as a control element, has no place in the container.
    if (std::uint64_t const consumed = reader_.absoluteOffset() - start; consumed < length)
        reader_.skip(length - consumed);

    // Updated only after the whole item was read, so a failure keeps the values of the previous
    // one. Because of the read-ahead, they describe the cached item and not the one delivered
    // last.
    timecode_ = pack.userTimecode();
    label_ = pack.universalLabel();
    editRate_ = pack.packageRate();
    unit.timecode = timecode_;
    unit.duration = periodOf(editRate_);
    unit.valid = true;
    return unit;
}

} // namespace Quorvel::GenericContainer::D10
