/*
 * Turns an edit unit into a byte offset in the essence and learns average sizes for streams
 * without an index. A constant size for the whole stream is tried first, then the index segment of
 * the edit unit, and last an estimate, which is made only while neither the cache nor the provider
 * has a segment. The const lookups also write shared state: the segment starts already worked out,
 * and the average that reading progress and the index table feed. A lookup that returns false
 * leaves the caller's offset as it was.
 */
#include <Quorvel/MXFIO/Seeker.h>

#include "SegmentCoverage.h"
#include "TrackNumbers.h"

#include <algorithm>
#include <limits>

namespace Quorvel::MXFIO {

namespace {

using Templates::Int128;
using Templates::Rational;

// Offsets stay within the signed 64-bit range although they are returned unsigned, so converting
// them to long long loses nothing.
constexpr long long LARGEST = std::numeric_limits<long long>::max();

/// An offset that is negative or beyond all files is not available.
std::optional<std::uint64_t> asOffset(Int128 offset)
{
    if (offset < 0 || offset > LARGEST)
        return std::nullopt;
    return static_cast<std::uint64_t>(offset);
}

bool answer(std::optional<std::uint64_t> const& value, std::uint64_t& destination)
{
    // Without a value the destination is assigned to itself, so callers keep their old number on
    // failure.
    destination = value.value_or(destination);
    return value.has_value();
}

bool hasConstantSize(IndexTables::IndexTableSegment const& segment)
{
    return segment.indexEntryCount() == 0 && editUnitByteCountOf(segment) != 0;
}

} // namespace

bool Seeker::byteOffsetForEditUnit(long long editUnit, std::uint64_t& offset) const
{
    // A plain product is right only if the first edit unit has the same size as the rest. With
    // 1000 bytes each, edit unit 5 starts at 5000. Int128 keeps the product from overflowing
    // before asOffset checks it.
    if (editUnitByteCount_ != 0 && !firstEditUnitDiffers_)
        return answer(asOffset(Int128{editUnit} * editUnitByteCount_), offset);
    if (Segment const* const segment = segmentOf(editUnit))
        return answer(offsetInSegment(*segment, editUnit), offset);
    // Once there is an index, an edit unit it does not cover is a failure and not a case for an
    // estimate.
    if (containsIndexInformation())
        return false;
    // The product comes before the division to keep the precision: 3000 bytes in 4 edit units put
    // edit unit 10 at 30000 / 4 = 7500. With no edit units counted, the estimate is 0.
    Average const average = average_.value_or(largest_);
    return answer(asOffset(average.editUnits > 0 ? Int128{editUnit} * average.bytes / average.editUnits : 0), offset);
}

std::optional<std::uint64_t> Seeker::offsetInSegment(Segment const& segment, long long editUnit) const
{
    // A segment with index entries stores the offset of each edit unit, so no earlier segment is
    // needed.
    if (!hasConstantSize(segment)) {
        std::optional<std::uint32_t> const number = entryNumberOf(segment, editUnit);
        return number ? asOffset(segment.indexEntry(*number).streamOffset()) : std::nullopt;
    }
    std::optional<std::uint64_t> const start = segmentStartByteOffset(segment);
    // An endless segment covers even edit units before its own start. They are refused here, since
    // the distance below would be negative.
    if (!start || editUnit < startOf(segment))
        return std::nullopt;
    return asOffset(*start + (Int128{editUnit} - startOf(segment)) * editUnitByteCountOf(segment));
}

// A segment of constant size does not say where it starts, so the sizes of all before it are added up.
std::optional<std::uint64_t> Seeker::segmentStartByteOffset(Segment const& segment) const
{
    std::vector<Segment const*> chain{&segment};
    // The walk goes back to a segment that starts at 0 or whose offset is already known,
    // collecting the segments from last to first.
    while (startOf(*chain.back()) > 0 && !segmentStartOffsets_.contains(chain.back())) {
        Segment const* const previous = segmentOf(startOf(*chain.back()) - 1);
        // Every step must lead to an earlier start, or the walk might never end.
        if (!previous || startOf(*previous) >= startOf(*chain.back()))
            return std::nullopt;
        chain.push_back(previous);
    }

    // A segment at the very start is not in the map yet, and the lookup adds it with offset 0.
    std::optional<std::uint64_t> offset = segmentStartOffsets_[chain.back()];
    for (std::size_t i = chain.size() - 1; i > 0 && offset; --i) {
        Segment const& previous = *chain[i];
        // Multiplying by a size works only for constant sizes, so an earlier segment with index
        // entries raises NotImplemented.
        QUORVEL_ENFORCE(NotImplemented, hasConstantSize(previous),
            "previousSegment -> indexEntryCount () == 0 && previousSegment -> editUnitByteCount () != nullptr && "
            "previousSegment -> editUnitByteCount () -> value () != 0",
            "Mixed mode of CBE and VBE IndexTableSegments is not supported.");
        // The distance between the two starts counts, not the earlier segment's duration, so an
        // overlap is not added twice. If segments start at 0 and 100 and the first has 1000 bytes
        // per edit unit, the second begins at 100000.
        Int128 const editUnits = Int128{startOf(*chain[i - 1])} - startOf(previous);
        // Each start is kept, so later walks can stop there. A sum out of range empties the
        // offset, which ends the loop and is not stored.
        if ((offset = asOffset(*offset + editUnits * editUnitByteCountOf(previous))))
            segmentStartOffsets_[chain[i - 1]] = *offset;
    }
    return offset;
}

bool Seeker::byteOffsetForElement(long long editUnit, std::uint32_t trackNumber, std::uint64_t& offset) const
{
    if (!deltaEntryArray_)
        return false;
    std::optional<std::uint32_t> position = positionOf(trackNumber);
    QUORVEL_ENFORCE(KeyNotFound, position, "element != elements_.end ()", "Track number not in Essence container");
    // The system items right before an element are read with it, for the sake of their listener.
    while (*position > 0 && itemTypeOf(elements_[*position - 1].trackNumber) == ItemType::CP_SYSTEM)
        --*position;

    // From here on this may be a system item in front of the requested track, and its delta entry
    // decides the offset.
    Element const& element = elements_[*position];
    IndexTables::IndexEntry const* const entry = element.deltaIndex ? indexEntryOf(editUnit) : nullptr;
    std::uint8_t const slice = element.deltaEntry.slice();
    if (!entry || entry->sliceOffsetCount() < slice)
        return false;
    // Slice 0 begins with the edit unit and has no stored offset, so slice n uses number n - 1.
    // With stream offset 10000, slice 1 at 4000 and a delta of 200, the element is at 14200.
    std::uint32_t const sliceOffset = slice == 0 ? 0 : entry->sliceOffset(slice - 1);
    return answer(asOffset(Int128{entry->streamOffset()} + sliceOffset + element.deltaEntry.elementDelta()), offset);
}

// Derives the size from the segment at edit unit 0 and the distance between neighbouring delta
// entries. A result of 0 means that the size is not known.
std::uint32_t Seeker::maximumEditUnitSize(std::uint32_t trackNumber, long long editUnit)
{
    std::optional<std::uint32_t> const position = positionOf(trackNumber);
    Segment const* const first = position ? segmentOf(0) : nullptr;
    if (!first || !first->editUnitByteCount() || (first->indexDuration().value() > 0 && endOf(*first) < editUnit))
        return 0;

    std::uint32_t const unitSize = editUnitByteCountOf(*first);
    std::optional<std::uint32_t> const index = elements_[*position].deltaIndex;
    if (!deltaEntryArray_ || !index)
        return unitSize;
    IndexTables::DeltaEntry const& own = deltaEntryArray_->at(*index);
    bool const isLast = *index + 1 == deltaEntryArray_->size();
    // The last element has no successor, so the end of the edit unit takes that place. With deltas
    // 0 and 500 in a unit of 2000 bytes, the sizes are 500 and 1500.
    IndexTables::DeltaEntry const next =
        isLast ? IndexTables::DeltaEntry(0, own.slice(), unitSize) : deltaEntryArray_->at(*index + 1);
    // Deltas can be compared only within one slice, and the unsigned difference would wrap if they
    // did not rise. Otherwise the whole edit unit is the upper bound.
    bool const isBounded = next.slice() == own.slice() && own.elementDelta() < next.elementDelta();
    return isBounded ? next.elementDelta() - own.elementDelta() : unitSize;
}

Rational<long long> Seeker::averageEditUnitByteCount() const
{
    // The value -1 tells callers that nothing has been learnt yet.
    if (!average_)
        return -1;
    return {static_cast<long long>(average_->bytes), static_cast<long long>(average_->editUnits)};
}

void Seeker::recalculateAverageEditUnit(long long containerByteCount, Rational<long long> const& duration)
{
    // An average with bytes in it is kept, as is a constant size. The duration must be above 0
    // because it is the divisor.
    if (editUnitByteCount_ != 0 || (average_ && average_->bytes > 0) || containerByteCount < 0 || duration <= 0)
        return;
    Rational<long long> const average = Rational<long long>(containerByteCount) / duration;
    // The fraction is stored reduced, so 9000 bytes over 12 edit units become 750 over 1. As
    // largest_ is not touched, the next learnAverage replaces this value instead of mixing with
    // it.
    average_ = {static_cast<std::uint64_t>(average.numerator()), static_cast<std::uint64_t>(average.denominator())};
}

void Seeker::editUnitCompleted(std::uint64_t editUnitCount, std::uint64_t byteOffset)
{
    learnAverage(editUnitCount, byteOffset);
}

void Seeker::learnAverage(std::uint64_t editUnitCount, std::uint64_t byteOffset) const
{
    // A count of 0 would later be a divisor, and numbers beyond the signed range would not survive
    // the conversion in averageEditUnitByteCount.
    if (editUnitByteCount_ != 0 || editUnitCount == 0 || !asOffset(editUnitCount) || !asOffset(byteOffset))
        return;
    // Keeping the maxima holds the average at the furthest point reached. After 50000 bytes in 100
    // edit units, a report of 21000 in 40 changes nothing.
    largest_ = {std::max(largest_.bytes, byteOffset), std::max(largest_.editUnits, editUnitCount)};
    average_ = largest_;
}

bool Seeker::containsIndexInformation() const
{
    return indexTableCache_->lastAvailableSegment() || indexTableProvider_->lastAvailableSegment();
}

bool Seeker::containsFramePredictionInformation() const
{
    return containsIndexInformation() && indexTableCache_->lastAvailableSegment()->indexEntryCount() > 0;
}

// Returns -1 without a segment and 0 for an endless one, whose end is unknown.
long long Seeker::getDurationFromIndexTable() const
{
    SharedIndexSegment const last = indexTableProvider_->lastAvailableSegment();
    if (!last)
        return -1;
    if (isEndless(*last))
        return 0;
    // The last entry tells where its edit unit starts, which is the size of all those before it.
    // An end of 250 and an offset of 498000 give 249 edit units of 2000 bytes on average.
    if (std::uint32_t const entries = last->indexEntryCount(); entries > 0 && endOf(*last) > 1)
        learnAverage(endOf(*last) - 1, last->indexEntry(entries - 1).streamOffset());
    return endOf(*last);
}

} // namespace Quorvel::MXFIO
