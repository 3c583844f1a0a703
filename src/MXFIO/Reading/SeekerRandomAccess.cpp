/*
 * Answers seeks and frame questions from index entries: where an edit unit is stored, where
 * decoding must start, how it lies in its GOP and what its PosTable value is. All of it goes
 * through indexEntryOf, which finds the segment and then the entry in it. Offsets in the entries
 * have 8 bits and may have wrapped in long GOPs, so the flags are consulted as well. GOP data
 * missing at segment borders is completed from the neighbours, and failing that, the
 * TemporalOffsets are searched.
 */
#include <Quorvel/MXFIO/Seeker.h>

#include "SegmentCoverage.h"

#include <Quorvel/MXFIO/PosTableFixingDecisionListener.h>

#include <algorithm>
#include <limits>

namespace Quorvel::MXFIO {

namespace {

using IndexTables::IndexEntry;
using IndexTables::IndexTableSegmentWithGOPInfo;
using Templates::Rational;

/// No offset leads before the first edit unit.
long long moved(long long position, int offset) { return std::max(position + offset, 0LL); }

bool startsDecoding(IndexEntry const& entry) { return entry.isKeyFrame() || entry.randomAccess(); }

bool isIncomplete(IndexTables::GOPInfo const& info) { return info.gopPosition < 0 || info.displayGopPosition < 0; }

/// A border cannot be completed when a GOP is very long, or when the neighbour overlaps or has no key frame.
void tryToComplete(IndexTableSegmentWithGOPInfo const& segment, IndexTableSegmentWithGOPInfo const* previous,
    IndexTableSegmentWithGOPInfo const* next)
{
    // Failure is expected here and leaves positions unset, which fillEditUnitData notices and
    // answers with a search.
    try {
        segment.updateMissingInfo(previous, next);
    } catch (Exceptions::NotImplemented const&) {
    } catch (Exceptions::InvalidIndexSegment const&) {
    }
}

/// Values are suspected to be seconds when the first few are all shorter than an edit unit.
bool posTableValuesMayBeSeconds(IndexTableSegmentWithGOPInfo const& segment)
{
    // The limit counts values over all entries together, not per entry.
    constexpr int VALUES_TO_LOOK_AT = 10;
    // The edit rate must not be 0 here. The caller returns early in that case.
    Rational<int> const editUnit = Rational<int>(1) / editRateOf(segment);
    int seen = 0;
    for (std::uint32_t i = 0; i < segment.indexEntryCount() && seen < VALUES_TO_LOOK_AT; ++i) {
        IndexEntry const& entry = segment.indexEntry(i);
        for (std::uint8_t j = 0; j < entry.posTableCount() && seen < VALUES_TO_LOOK_AT; ++j, ++seen) {
            // One value of at least an edit unit's length rules out seconds. At 25 edit units per
            // second that length is 1/25, so 1/2 settles it and 1/50 does not.
            if (entry.posTable(j) >= editUnit)
                return false;
        }
    }
    return true;
}

} // namespace

IndexEntry const* Seeker::indexEntryOf(long long editUnit) const
{
    // This leaves room for the offsets of the entry to be added to its position.
    bool const isInRange = editUnit >= 0 && editUnit < std::numeric_limits<long long>::max() - 2 * MAX_ENTRY_OFFSET;
    Segment const* const segment = isInRange ? segmentOf(editUnit) : nullptr;
    std::optional<std::uint32_t> const number = segment ? entryNumberOf(*segment, editUnit) : std::nullopt;
    return number ? &segment->indexEntry(*number) : nullptr;
}

// Adds the TemporalOffset to get the stored position, so edit unit 5 with an offset of -2 is found
// at 3. Without an entry the position is left alone.
bool Seeker::seekPosition(long long editUnit, long long& position) const
{
    IndexEntry const* const entry = indexEntryOf(editUnit);
    if (entry)
        position = moved(editUnit, entry->temporalOffset());
    return entry;
}

bool Seeker::seekToRandomAccessPosition(long long editUnit, long long& position) const
{
    if (!seekPosition(editUnit, position))
        return false;
    // The key frame is looked up from the stored position, not from the edit unit asked for.
    position = keyFrameOf(position);
    // In this mode only the random access flag counts, and the seek fails if no earlier entry has
    // it. The position has been changed by then.
    if (forceRandomAccessFlagCheck_)
        return walkBackToRandomAccessFlag(position);
    // In a GOP of more than 256 edit units, a KeyFrameOffset may have wrapped and still look right.
    position = keyFrameByFlags(position);
    return true;
}

// A KeyFrameOffset above 0 has wrapped, which happens in a GOP of more than 128 edit units.
long long Seeker::keyFrameOf(long long position) const
{
    IndexEntry const* const entry = indexEntryOf(position);
    if (!entry)
        return position;
    // A distance of -200 does not fit in 8 bits and reads as 56, so an offset above 0 is ignored
    // and the flags are searched. An offset of -5 at position 17 leads to 12.
    return entry->keyFrameOffset() > 0 ? keyFrameByFlags(position) : moved(position, entry->keyFrameOffset());
}

long long Seeker::keyFrameByFlags(long long position) const
{
    IndexEntry const* entry = indexEntryOf(position);
    // The entry before is fetched before the position moves, so the walk stops at the first entry
    // it can reach, at the latest at edit unit 0.
    while (entry && !startsDecoding(*entry) && (entry = indexEntryOf(position - 1)))
        --position;
    return position;
}

bool Seeker::walkBackToRandomAccessFlag(long long& position) const
{
    while (IndexEntry const* const entry = indexEntryOf(position)) {
        if (entry->randomAccess())
            return true;
        // The walk relies on standing at a key frame, which has an offset of 0. Anything else
        // means that the offsets contradict each other.
        QUORVEL_ENFORCE(InvalidFormat, entry->keyFrameOffset() == 0, "indexEntry -> keyFrameOffset () == 0",
            "The KeyFrameOffset property of the IndexEntry pointed by the KeyFrameOffset for the current seek "
            "operation is not '0' as expected.");
        // Stepping to the entry before enters the previous GOP, and its offset leads to that key
        // frame. With key frames at 0, 12 and 24 and only 0 flagged, the walk goes from 24 over 23
        // to 12 and over 11 to 0.
        position = keyFrameOf(position - 1);
    }
    return false;
}

bool Seeker::fillEditUnitData(long long editUnit, signed char& temporalOffset, std::uint8_t& flags,
    signed char& keyFrameOffset, signed char& gopDistance, std::uint16_t& displayGopPosition, bool& closedGop) const
{
    IndexEntry const* const entry = indexEntryOf(editUnit);
    if (!entry)
        return false;
    // Both results can be used unchecked, because indexEntryOf has just found the same segment and
    // entry.
    Segment const& segment = *segmentOf(editUnit);
    std::uint32_t const number = *entryNumberOf(segment, editUnit);
    // This is a reference, so the second check below sees what completeGOPInfo has filled in.
    IndexTables::GOPInfo const& info = *segment.gopInfo(number);
    if (isIncomplete(info))
        completeGOPInfo(segment, number);

    temporalOffset = entry->temporalOffset();
    flags = entry->flags();
    keyFrameOffset = entry->keyFrameOffset();
    displayGopPosition = static_cast<std::uint16_t>(info.displayGopPosition);
    if (isIncomplete(info)) {
        // On this path closedGop keeps the caller's value, and an unset display position of -1 has
        // come out as 65535.
        gopDistance = searchGOPDistance(editUnit);
        return true;
    }
    auto const& gops = segment.gopIndex2SizeMap();
    // With a display position of 4, a gap of 1 and a GOP position of 1, the distance is 2.
    gopDistance = static_cast<signed char>(info.displayGopPosition - info.gopGap(gops) - info.gopPosition);
    if (auto const gop = gops.find(info.gopIndex); gop != gops.end())
        closedGop = gop->second.closed;
    return true;
}

void Seeker::completeGOPInfo(Segment const& segment, std::uint32_t index) const
{
    // Borders are tried once per segment, whether or not that helped, so that not every edit unit
    // repeats the work.
    if (segmentsWithBordersTried_.contains(&segment))
        return;
    Segment const* const previous = startOf(segment) > 0 ? segmentOf(startOf(segment) - 1) : nullptr;
    Segment const* const next = segmentOf(endOf(segment));
    // A lone segment is not marked as tried, so neighbours that turn up later are still used.
    if (!previous && !next) {
        // In a long GOP a position is also unset because it has wrapped. No estimate must hide what the entries say.
        if (searchGOPDistance(startOf(segment) + index) == 0)
            segment.updateMissingIndex(index, &segment);
        return;
    }
    // The two borders are tried separately, so a failure at one does not prevent the other.
    tryToComplete(segment, previous, nullptr);
    tryToComplete(segment, nullptr, next);
    segmentsWithBordersTried_.insert(&segment);
}

// Finds the nearest entry whose TemporalOffset leads to the position.
signed char Seeker::searchGOPDistance(long long position) const
{
    // The search widens from the position itself to 127 on both sides, which still fits the result
    // type. For position 3, an entry at 5 with a TemporalOffset of -2 gives 2.
    for (int reach = 0; reach < MAX_ENTRY_OFFSET; ++reach) {
        for (int const distance : {reach, -reach}) {
            IndexEntry const* const displayed = indexEntryOf(position + distance);
            if (displayed && displayed->temporalOffset() == -distance)
                return static_cast<signed char>(distance);
        }
    }
    // The same 0 is returned for an entry that stays in place, so callers cannot tell the two
    // apart.
    return 0;
}

Rational<long long> Seeker::posTableValueInSeconds(long long editUnit, std::uint32_t trackNumber)
{
    std::optional<std::uint32_t> const position = positionOf(trackNumber);
    // The index counts from 1, and 0 or less means that the track has no PosTable value.
    int const posTableIndex = position ? elements_[*position].deltaEntry.posTableIndex() : 0;
    IndexEntry const* const entry = posTableIndex > 0 ? indexEntryOf(editUnit) : nullptr;
    if (!entry || entry->posTableCount() < posTableIndex)
        return 0;
    Segment const& segment = *segmentOf(editUnit);
    Rational<long long> const editRate(editRateOf(segment));
    // A rate of 0 would be a divisor here and in posTableValuesMayBeSeconds.
    if (editRate == 0)
        return 0;

    Element& element = elements_[*position];
    // The decision is made once per element and then holds for all segments. The listener is asked
    // only if the values look like seconds, and without a listener they count as edit units.
    if (!element.posTableIsInSeconds)
        element.posTableIsInSeconds = posTableListener_ && posTableValuesMayBeSeconds(segment) &&
                                      posTableListener_->shouldFixPosTable(element.trackNumber, segment);
    Rational<long long> const value(entry->posTable(static_cast<std::uint8_t>(posTableIndex - 1)));
    // Half an edit unit at a rate of 25 becomes 1/50 of a second.
    return *element.posTableIsInSeconds ? value : value / editRate;
}

} // namespace Quorvel::MXFIO
