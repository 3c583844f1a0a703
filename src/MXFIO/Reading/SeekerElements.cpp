#include <Quorvel/MXFIO/Seeker.h>

#include "FileLayout.h"
#include "Lookup.h"
#include "TrackNumbers.h"

#include <Quorvel/MXFIO/EssenceUtils.h>

#include <algorithm>

namespace Quorvel::MXFIO {

namespace {

/// The search for the end of the first content package, or for an element that it lacks, ends after so many packets. A
/// package has five items of at most 127 elements each (SMPTE ST 379), and fill items between them.
constexpr int MAX_PACKETS = 2 * 5 * 127;
/// This PosTableIndex marks the pictures that are stored out of display order.
constexpr int TEMPORAL_REORDERING = -1;

/// Sound and data are stored in the order in which they are presented, even if they have that mark.
bool holdsPictures(std::uint32_t trackNumber)
{
    std::uint8_t const itemType = itemTypeOf(trackNumber);
    return itemType == ItemType::CP_PICTURE || itemType == ItemType::GC_PICTURE || itemType == ItemType::GC_COMPOUND;
}

} // namespace

void Seeker::fillTrackNumbers(Partition* partition, std::uint32_t maximumToSkip, bool clipWrapped, bool customWrapped,
    bool wrappingUndetermined, std::vector<std::uint32_t> const& trackNumbers)
{
    if (!partition)
        return;
    Utils::SourcePositionScopeGuard const guard(reader_.source());
    partition = skipEmptyBodies(reader_, partition, bodySID_);
    if (!partition)
        return;
    partition->rewind();
    PackageWalk walk{partition, maximumToSkip, trackNumbers};
    if (clipWrapped)
        return fillTrackNumberOfClip(walk);

    // The index of custom-wrapped essence may count edit units within a packet.
    if (!customWrapped)
        walk.packageSize = firstPackageSize();
    walkFirstPackage(walk);
    bool const isCutShort =
        !firstPackageEnds_ && !walk.partition->endAbsoluteOffset() && walk.packageOffset < editUnitByteCount_;
    if (editUnitByteCount_ != 0 && !wrappingUndetermined && !isCutShort)
        checkFirstPackageSize(*partition, walk, customWrapped);
    findLateElements(walk);
}

bool Seeker::knowsAll(std::vector<std::uint32_t> const& trackNumbers) const
{
    return std::all_of(
        trackNumbers.begin(), trackNumbers.end(), [&](auto number) { return trackNumberExists(number); });
}

bool Seeker::hasRepeatedElement() const
{
    return std::any_of(elements_.begin(), elements_.end(), [](Element const& element) { return element.packets > 1; });
}

// The next partition may not have arrived yet, so the walk goes on there only when something is missing.
std::optional<KLV::PacketHeader> Seeker::nextPacket(PackageWalk& walk)
{
    while (true) {
        if (std::optional<KLV::PacketHeader> const header = walk.partition->nextBodyHeader(walk.maximumToSkip))
            return header;
        bool const isWhole = walk.packageSize ? walk.packageOffset >= *walk.packageSize : !hasRepeatedElement();
        bool const isComplete = isWhole && knowsAll(walk.trackNumbers);
        Partition* const next = isComplete ? nullptr : reader_.nextPartition(walk.partition, bodySID_);
        if (!next)
            return std::nullopt;
        walk.partition = next;
        next->rewind();
    }
}

void Seeker::fillTrackNumberOfClip(PackageWalk& walk)
{
    auto const nextElement = [&] {
        std::optional<KLV::PacketHeader> header;
        while ((header = nextPacket(walk)) && !isEssenceElement(header->key))
            reader_.klvReader().skipValue(*header);
        return header;
    };
    std::optional<KLV::PacketHeader> const clip = nextElement();
    QUORVEL_ENFORCE(
        InvalidFormat, clip, "!KLV::isFillItem (key)", "Expected Essence KLV on clip-wrapped body partition");
    registerElement(key2TrackNumber(clip->key), passDeltaEntries(walk, true));

    Lookup const lookup(reader_); // The clip itself may still be arriving.
    bool isAlone = true;
    try {
        reader_.klvReader().skipValue(*clip);
        isAlone = !nextElement();
    } catch (Exceptions::NotEnoughData const&) {
    } catch (Exceptions::KeyNotFound const&) {
    } catch (Exceptions::InvalidFormat const&) {
    }
    if (!isAlone)
        QUORVEL_THROW(NotImplemented, "The clip-wrapped essence container has more than one packet of essence.");
}

void Seeker::walkFirstPackage(PackageWalk& walk)
{
    try {
        for (int packets = 0; packets < MAX_PACKETS; ++packets) {
            std::optional<KLV::PacketHeader> const header = nextPacket(walk);
            if (!header)
                break;
            if (startsSecondPackage(*header, walk)) {
                moveSource(reader_, header->keyOffset);
                firstPackageEnds_ = true;
                return;
            }
            if (walk.firstKLSize == 0)
                walk.firstKLSize = header->size();
            std::optional<std::uint32_t> const deltaIndex = passDeltaEntries(walk, isElement(header->key));
            if (isElement(header->key))
                registerElement(key2TrackNumber(header->key), deltaIndex);
            walk.packageOffset = Templates::saturatingSum(walk.packageOffset, header->klvLength());
            reader_.klvReader().skipValue(*header);
        }
    } catch (Exceptions::NotEnoughData const&) {
    }
    firstPackageEnds_ = walk.packageSize && walk.packageOffset >= *walk.packageSize;
}

// Without an index, a package ends where the order of its elements begins again.
bool Seeker::startsSecondPackage(KLV::PacketHeader const& header, PackageWalk const& walk) const
{
    std::optional<std::uint32_t> const position =
        isElement(header.key) ? positionOf(key2TrackNumber(header.key)) : std::nullopt;
    if (!walk.packageSize)
        return position && (elements_.size() == 1 || *position + 1 != elements_.size());
    // A known element belongs to the second package if it ends behind the first. An unknown one must start there.
    return position ? Templates::saturatingSum(walk.packageOffset, header.klvLength()) > *walk.packageSize
                    : walk.packageOffset >= *walk.packageSize;
}

// Returns where the index puts the second edit unit, unless it contradicts itself.
std::optional<std::uint64_t> Seeker::firstPackageSize() const
{
    std::uint64_t first = 0;
    std::uint64_t second = 0;
    bool const isIndexed = containsIndexInformation() && byteOffsetForEditUnit(0, first) && first == 0 &&
                           byteOffsetForEditUnit(1, second) && second > 0;
    return isIndexed ? std::optional(second) : std::nullopt;
}

// Returns where a delta entry leads to, counted from the start of the first content package, if the index tells.
std::optional<std::uint64_t> Seeker::offsetInFirstPackage(std::uint32_t deltaIndex) const
{
    IndexTables::DeltaEntry const& delta = deltaEntryArray_->at(deltaIndex);
    if (delta.slice() == 0)
        return delta.elementDelta();
    IndexTables::IndexEntry const* const entry = indexEntryOf(0);
    if (!entry || entry->sliceOffsetCount() < delta.slice())
        return std::nullopt;
    return std::uint64_t{entry->sliceOffset(delta.slice() - 1)} + delta.elementDelta();
}

// An index may also have entries for fill items, even where these are empty in the first package, so of several entries
// that lead to a packet the last is the one.
std::optional<std::uint32_t> Seeker::passDeltaEntries(PackageWalk& walk, bool isElement)
{
    std::optional<std::uint32_t> found;
    while (deltaEntryArray_ && walk.deltaIndex < deltaEntryArray_->size()) {
        std::optional<std::uint64_t> const offset = offsetInFirstPackage(walk.deltaIndex);
        if (!offset) // The size of the slices before is not known, so the elements are taken in their order.
            return found || !isElement ? found : walk.deltaIndex++;
        if (*offset > walk.packageOffset)
            break;
        if (*offset < walk.packageOffset)
            deltaEntryArray_ = nullptr; // It leads into the packet before, so the entries are not for this package.
        else
            found = walk.deltaIndex++;
    }
    return deltaEntryArray_ ? found : std::nullopt;
}

void Seeker::registerElement(std::uint32_t trackNumber, std::optional<std::uint32_t> deltaIndex)
{
    if (std::optional<std::uint32_t> const position = positionOf(trackNumber)) {
        ++elements_[*position].packets;
        return;
    }
    bool const hasDeltaEntries = deltaEntryArray_ && deltaEntryArray_->size() > 0;
    if (itemTypeOf(trackNumber) == ItemType::CP_SYSTEM) {
        if (systemTrackNumber_ && hasDeltaEntries) {
            QUORVEL_ENFORCE(NotImplemented, !deltaIndex,
                "systemTrackNumber_ == 0 || deltaEntryArray_ == nullptr || deltaEntryArray_ -> size () == 0",
                "The current file indexes more than one System element.");
            return; // The packet continues the system item.
        }
        systemTrackNumber_ = systemTrackNumber_.value_or(trackNumber);
    }
    // Without any delta entries, the values of a PosTable are taken to be for the elements in their order.
    IndexTables::DeltaEntry const madeUp(hasDeltaEntries ? 0 : static_cast<signed char>(elements_.size()), 0, 0);
    IndexTables::DeltaEntry const& entry = deltaIndex ? deltaEntryArray_->at(*deltaIndex) : madeUp;
    if (entry.posTableIndex() == TEMPORAL_REORDERING && holdsPictures(trackNumber))
        temporalReorderingTrackNumber_ = trackNumber;
    elements_.push_back({withoutElementCount(trackNumber), entry, deltaIndex, 1});
}

// An element that comes less often than others, or starts later, may be missing from the first package.
void Seeker::findLateElements(PackageWalk& walk)
{
    std::uint32_t next = 0; // The element at this position would come next.
    try {
        for (int packets = 0; packets < MAX_PACKETS && !knowsAll(walk.trackNumbers); ++packets) {
            std::optional<KLV::PacketHeader> const header = nextPacket(walk);
            if (!header)
                return;
            std::uint32_t const trackNumber = withoutElementCount(key2TrackNumber(header->key));
            bool const isWanted = std::any_of(walk.trackNumbers.begin(), walk.trackNumbers.end(),
                [&](std::uint32_t wanted) { return withoutElementCount(wanted) == trackNumber; });
            if (std::optional<std::uint32_t> const position = findElement(header->key)) {
                next = *position + 1;
            } else if (isElement(header->key) && isWanted) {
                elements_.insert(elements_.begin() + next, {trackNumber, {0, 0, 0}, std::nullopt, 0});
                ++next;
            }
            reader_.klvReader().skipValue(*header);
        }
    } catch (Exceptions::NotEnoughData const&) {
    } catch (Exceptions::KeyNotFound const&) {
    } catch (Exceptions::InvalidFormat const&) {
    }
}

void Seeker::checkFirstPackageSize(Partition const& partition, PackageWalk const& walk, bool customWrapped)
{
    std::uint64_t const valueBytes = Templates::saturatingDifference(walk.packageOffset, walk.firstKLSize);
    bool const holdsSeveralUnits = partition.partitionPack().bodyOffset() == 0 && valueBytes > editUnitByteCount_;
    if (customWrapped && (holdsSeveralUnits || !partitionBodyOffsetIncludesKL()))
        QUORVEL_ENFORCE(InvalidFormat, valueBytes % editUnitByteCount_ == 0,
            "((sliceToElementDelta - klSize) % editUnitByteCount_) == 0",
            "Value of the custom wrapped essence is not a multiple of the editUnitByteCount.");
    else
        QUORVEL_ENFORCE(InvalidFormat, walk.packageOffset == editUnitByteCount_,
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
    if (!isElement(key))
        return std::nullopt;
    std::uint32_t const trackNumber = key2TrackNumber(key);
    std::optional<std::uint32_t> const position = positionOf(trackNumber);
    bool const continuesSystemItem = !position && systemTrackNumber_ && itemTypeOf(trackNumber) == ItemType::CP_SYSTEM;
    return continuesSystemItem ? positionOf(*systemTrackNumber_) : position;
}

std::uint32_t Seeker::elementIndexForTrack(KLV::Key const& key, bool next) const
{
    std::optional<std::uint32_t> const position = findElement(key);
    return position ? static_cast<std::uint32_t>((*position + next) % elements_.size()) : 0;
}

bool Seeker::temporalReordering(std::uint32_t trackNumber) const
{
    std::optional<std::uint32_t> const position = positionOf(trackNumber);
    return position && elements_[*position].deltaEntry.posTableIndex() < 0 && holdsPictures(trackNumber);
}

} // namespace Quorvel::MXFIO
