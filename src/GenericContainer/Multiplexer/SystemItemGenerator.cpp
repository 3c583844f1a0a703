/*
 * Builds the system item of each edit unit: a system metadata pack with the user timecode, then a
 * package metadata set. One pack object serves the whole stream, and between units its timecode
 * and continuity count change. The timecode comes from a provider, which is either a counter made
 * here from a start value or an object that the caller shares. preload can take the timecode ahead
 * of nextEditUnit, and preloaded_ keeps it from being taken twice for one unit.
 */
#include <Quorvel/GenericContainer/Multiplexer/SystemItemGenerator.h>

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/Packets.h>
#include <Quorvel/GenericContainer/SequentialTimeCode.h>
#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Templates/Fractions.h>

#include <utility>

namespace Quorvel::GenericContainer::Multiplexer {

using Templates::Rational;
using Templates::SharedPtr;

namespace {

constexpr KLV::SetKey<"43.01.01.0d.01.03.01.04.01.02.00"> PACKAGE_METADATA_SET_KEY;
/// An item has the 77 bytes of the pack and the 20 bytes of an empty package metadata set.
constexpr int DEFAULT_ITEM_SIZE = 97;

SystemMetadataPack newPack(Rational<int> const& packageRate, Types::UniversalLabel const& label)
{
    SystemMetadataPack pack(packageRate);
    pack.pictureItem(true);
    pack.soundItem(true);
    pack.universalLabel(label);
    return pack;
}

/// Returns the timecode that has the same digits and flags at another frame rate.
Utils::TimeCodeExtended atFrameRate(Utils::TimeCodeExtended const& timecode, unsigned char frameRate)
{
    Utils::TimeCodeExtended result(frameRate, timecode.hours(), timecode.minutes(), timecode.seconds(),
        timecode.frames(), timecode.dropFrame(), timecode.binaryGroups(), timecode.colorFrame(), timecode.fieldPhase());
    // The constructor call above does not carry this flag, so it is copied on its own. Without
    // this line it would be lost at a change of rate.
    result.maintainDayOverflowInFrameCounter(timecode.maintainDayOverflowInFrameCounter());
    return result;
}

} // namespace

SystemItemGenerator::SystemItemGenerator(Rational<int> const& packageRate, Utils::TimeCode const& start,
    Types::UniversalLabel const& label, SharedPtr<PackageMetadataSetProvider> metadataProvider)
    : SystemGenerator(packageRate, label, DEFAULT_ITEM_SIZE),
      pack_(newPack(packageRate, label)),
      ownsProvider_(true),
      metadataProvider_(std::move(metadataProvider))
{
    countUpFrom(start);
}

SystemItemGenerator::SystemItemGenerator(Rational<int> const& packageRate, SharedPtr<TimeCodeProvider> timeCodeProvider,
    Types::UniversalLabel const& label, SharedPtr<PackageMetadataSetProvider> metadataProvider)
    : SystemGenerator(packageRate, label, DEFAULT_ITEM_SIZE),
      pack_(newPack(packageRate, label)),
      timeCodeProvider_(std::move(timeCodeProvider)),
      metadataProvider_(std::move(metadataProvider))
{
    // preload uses the provider without a check, so null is refused here. A null metadata provider
    // is allowed and leads to empty sets.
    if (!timeCodeProvider_)
        QUORVEL_THROW(InvalidValue, "TimeCodeProvider is null, please check this.");
}

void SystemItemGenerator::editRate(Rational<int> const& rate)
{
    // A counter made here is tied to a whole frame rate, so it is replaced by one that starts at
    // the digits held now. A rate of 30000/1001 is rounded up to 30. A provider from the caller
    // stays in place.
    if (ownsProvider_)
        countUpFrom(atFrameRate(timecode(), static_cast<unsigned char>(roundedUp(rate))));
    SystemGenerator::editRate(rate);
}

void SystemItemGenerator::countUpFrom(Utils::TimeCode const& start)
{
    // The start is stored first, because the counter is built from what timecode() then returns.
    timecode(start);
    timeCodeProvider_.reset(new SequentialTimeCodeExtended(timecode()));
    // The new provider gives the start again, so a timecode that was fetched ahead would be written twice.
    preloaded_ = false;
}

unsigned char SystemItemGenerator::itemTypeIdentifier() const { return ItemType::CP_SYSTEM; }

bool SystemItemGenerator::preload()
{
    // A second call before the next edit unit must not take another timecode, or one would be
    // missing from the stream.
    if (!preloaded_)
        takeTimecodeFrom(*timeCodeProvider_);
    preloaded_ = true;
    return true;
}

bool SystemItemGenerator::nextEditUnit(EditUnit& unit)
{
    SystemItemGenerator::preload();
    // The timecode is used up by this unit, so the next call has to take a new one.
    preloaded_ = false;
    startEditUnit(unit);
    pack_.userTimecode(timecode());
    unit.data.push_back(pack_.serialize());
    unit.data.push_back(packageMetadataSet());
    // This comes after serialize, so the first unit carries the count that the pack began with.
    pack_.incrementContinuityCount();
    return true;
}

std::unique_ptr<DataIO::Slice> SystemItemGenerator::packageMetadataSet()
{
    KLV::Key key = PACKAGE_METADATA_SET_KEY();
    auto const value = metadataProvider_ ? metadataProvider_->packageMetadataSet(key[KEY_SIZE - 1]) : nullptr;
    // Without a provider, or when it returns null, the packet has a key and a zero length, so the
    // item still has both of its parts.
    return value ? shortPacket(key, {value->data(), value->size()}) : shortPacket(key, {});
}

} // namespace Quorvel::GenericContainer::Multiplexer
