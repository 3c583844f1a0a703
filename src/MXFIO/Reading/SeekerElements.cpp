#include <Quorvel/MXFIO/Seeker.h>

#include "FileLayout.h"
#include "TrackNumbers.h"

#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/Utils/SourcePositionScopeGuard.h>

namespace Quorvel::MXFIO {

namespace {

/// A content package has five items of at most 127 elements each (SMPTE ST 379).
constexpr std::size_t MAX_ELEMENTS = 5 * 127;
/// This PosTableIndex marks the element that is stored out of display order.
constexpr int TEMPORAL_REORDERING = -1;

} // namespace

void Seeker::fillTrackNumbers(
    Partition* partition, std::uint32_t maximumToSkip, bool clipWrapped, bool customWrapped, bool wrappingUndetermined)
{
    if (!partition)
        return;
    Utils::SourcePositionScopeGuard const guard(reader_.source());
    partition = skipEmptyBodies(reader_, partition, bodySID_);
    if (!partition)
        return;
    partition->rewind();
    if (clipWrapped)
        return fillTrackNumberOfClip(*partition, maximumToSkip);

    PackageWalk walk;
    walkFirstPackage(*partition, maximumToSkip, walk);
    if (editUnitByteCount_ != 0 && !wrappingUndetermined && !walk.isCutShort)
        checkFirstPackageSize(*partition, walk, customWrapped);
}

void Seeker::fillTrackNumberOfClip(Partition& partition, std::uint32_t maximumToSkip)
{
    std::optional<KLV::PacketHeader> const clip = partition.nextBodyHeader(maximumToSkip);
    QUORVEL_ENFORCE(InvalidFormat, clip && !KLV::isFillItem(clip->key), "!KLV::isFillItem (key)",
        "Expected Essence KLV on clip-wrapped body partition");
    PackageWalk walk;
    registerElement(key2TrackNumber(clip->key), walk);
}

void Seeker::walkFirstPackage(Partition& partition, std::uint32_t maximumToSkip, PackageWalk& walk)
{
    try {
        while (std::optional<KLV::PacketHeader> const header = partition.nextBodyHeader(maximumToSkip)) {
            if (walk.firstKLSize == 0)
                walk.firstKLSize = header->size();
            if (!KLV::isFillItem(header->key) && !registerElement(key2TrackNumber(header->key), walk))
                return;
            walk.byteCount = Templates::saturatingSum(walk.byteCount, header->klvLength());
            walk.packageOffset = Templates::saturatingSum(walk.packageOffset, header->klvLength());
            reader_.klvReader().skipValue(*header);
        }
    } catch (Exceptions::NotEnoughData const&) {
    }
    walk.isCutShort = !partition.endAbsoluteOffset() && walk.byteCount < editUnitByteCount_;
}

// Returns false when the element opens the next content package.
bool Seeker::registerElement(std::uint32_t trackNumber, PackageWalk& walk)
{
    if (trackNumberExists(trackNumber) || elements_.size() == MAX_ELEMENTS)
        return false;
    bool const continuesSystemItem = systemElement_ && itemTypeOf(trackNumber) == ItemType::CP_SYSTEM;
    if (continuesSystemItem && offsetInFirstPackage(walk.deltaIndex) > walk.packageOffset)
        return true;
    passDeltaEntryOfFill(walk);
    Element const element = nextElement(trackNumber, walk);
    bool const hasDeltaEntries = deltaEntryArray_ && deltaEntryArray_->size() > 0;
    if (hasDeltaEntries && walk.byteCount != element.deltaEntry.elementDelta())
        return true; // The packet lies between two elements.

    if (element.deltaEntry.posTableIndex() == TEMPORAL_REORDERING)
        temporalReorderingTrackNumber_ = trackNumber;
    if (itemTypeOf(trackNumber) == ItemType::CP_SYSTEM) {
        QUORVEL_ENFORCE(NotImplemented, !systemElement_ || !hasDeltaEntries,
            "systemTrackNumber_ == 0 || deltaEntryArray_ == nullptr || deltaEntryArray_ -> size () == 0",
            "The current file indexes more than one System element.");
        if (!systemElement_)
            systemElement_ = static_cast<std::uint32_t>(elements_.size());
    }
    elements_.push_back(element);
    ++walk.deltaIndex;
    return true;
}

// Returns where a delta entry leads to, counted from the start of the first content package, if the index tells.
std::optional<std::uint64_t> Seeker::offsetInFirstPackage(std::uint32_t deltaIndex) const
{
    if (!deltaEntryArray_ || deltaIndex >= deltaEntryArray_->size())
        return std::nullopt;
    IndexTables::DeltaEntry const& delta = deltaEntryArray_->at(deltaIndex);
    if (delta.slice() == 0)
        return delta.elementDelta();
    IndexTables::IndexEntry const* const entry = indexEntryOf(0);
    if (!entry || entry->sliceOffsetCount() < delta.slice())
        return std::nullopt;
    return std::uint64_t{entry->sliceOffset(delta.slice() - 1)} + delta.elementDelta();
}

// An index may give the fill item behind an element a delta entry too, even where that fill is empty. Nothing marks
// such an entry, but it is the one after it that leads to the next element.
void Seeker::passDeltaEntryOfFill(PackageWalk& walk) const
{
    if (elements_.empty() || offsetInFirstPackage(walk.deltaIndex + 1) != walk.packageOffset)
        return;
    IndexTables::DeltaEntry const& entry = deltaEntryArray_->at(++walk.deltaIndex);
    walk.slice = entry.slice();
    walk.byteCount = entry.elementDelta();
}

// Gives the packet the next delta entry of the index, or one that is made up when there is none.
Seeker::Element Seeker::nextElement(std::uint32_t trackNumber, PackageWalk& walk)
{
    auto const position = static_cast<std::uint32_t>(elements_.size());
    if (!deltaEntryArray_ || walk.deltaIndex >= deltaEntryArray_->size()) {
        IndexTables::DeltaEntry const madeUp(
            static_cast<signed char>(position), walk.slice, static_cast<std::uint32_t>(walk.byteCount));
        return {withoutElementCount(trackNumber), madeUp, std::nullopt};
    }

    IndexTables::DeltaEntry const& entry = deltaEntryArray_->at(walk.deltaIndex);
    if (entry.slice() != walk.slice) {
        walk.byteCount = 0;
        ++walk.slice;
    }
    if (entry.elementDelta() < walk.byteCount)
        deltaEntryArray_ = nullptr; // The delta entries do not describe this package.
    return {withoutElementCount(trackNumber), entry, walk.deltaIndex};
}

void Seeker::checkFirstPackageSize(Partition const& partition, PackageWalk const& walk, bool customWrapped)
{
    std::uint64_t const valueBytes = Templates::saturatingDifference(walk.byteCount, walk.firstKLSize);
    bool const holdsSeveralUnits = partition.partitionPack().bodyOffset() == 0 && valueBytes > editUnitByteCount_;
    if (customWrapped && (holdsSeveralUnits || !partitionBodyOffsetIncludesKL()))
        QUORVEL_ENFORCE(InvalidFormat, valueBytes % editUnitByteCount_ == 0,
            "((sliceToElementDelta - klSize) % editUnitByteCount_) == 0",
            "Value of the custom wrapped essence is not a multiple of the editUnitByteCount.");
    else
        QUORVEL_ENFORCE(InvalidFormat, walk.byteCount == editUnitByteCount_,
            "sliceToElementDelta == editUnitByteCount_", "Edit Unit Byte Count is different from the expected.");
}

std::vector<std::uint32_t> Seeker::elements() const
{
    std::vector<std::uint32_t> trackNumbers;
    for (Element const& element : elements_)
        trackNumbers.push_back(element.trackNumber);
    return trackNumbers;
}

std::optional<std::uint32_t> Seeker::positionOf(std::uint32_t trackNumber) const
{
    for (std::uint32_t position = 0; position < elements_.size(); ++position) {
        if (elements_[position].trackNumber == withoutElementCount(trackNumber))
            return position;
    }
    return std::nullopt;
}

std::optional<std::uint32_t> Seeker::findElement(KLV::Key const& key) const
{
    std::uint32_t const trackNumber = key2TrackNumber(key);
    std::optional<std::uint32_t> const position = positionOf(trackNumber);
    return !position && itemTypeOf(trackNumber) == ItemType::CP_SYSTEM ? systemElement_ : position;
}

std::uint32_t Seeker::elementIndexForTrack(KLV::Key const& key, bool next) const
{
    std::optional<std::uint32_t> const position = findElement(key);
    return position ? static_cast<std::uint32_t>((*position + next) % elements_.size()) : 0;
}

bool Seeker::temporalReordering(std::uint32_t trackNumber) const
{
    std::optional<std::uint32_t> const position = positionOf(trackNumber);
    return position && elements_[*position].deltaEntry.posTableIndex() < 0;
}

} // namespace Quorvel::MXFIO
