/*
 * Works out for each index entry its GOP, its place there and the place at which it is displayed.
 * The constructor uses the segment's own entries alone, which leaves gaps where a GOP crosses into
 * a neighbour. updateMissingInfo() closes them: completeBorderTo() passes places forward with
 * carryLastGOPInto(), then the later segment writes back with continueLastGOPOf(). These methods
 * are const and yet change the records of both segments.
 */
#include <Quorvel/IndexTables/IndexTableSegmentWithGOPInfo.h>

#include <limits>

namespace Quorvel::IndexTables {

namespace {

constexpr char NOT_CONSECUTIVE[] = "Trying to update non-consecutive IndexTableSegmentWithGOPInfo's.";

} // namespace

IndexTableSegmentWithGOPInfo::IndexTableSegmentWithGOPInfo(KLV::Packet& packet, IndexTableSegmentListener* listener)
    : IndexTableSegment(packet, listener),
      gopInfoVector_(indexEntryCount())
{
    buildGOPInfo();
}

void IndexTableSegmentWithGOPInfo::buildGOPInfo()
{
    int keyFrame = -1; // This is the entry with which the current GOP starts.
    for (int i = 0; i < entryCount(); ++i) {
        IndexEntry const& entry = indexEntry(i);
        if (entry.isKeyFrame()) {
            keyFrame = i;
            if (firstKeyFrameIndex_ < 0)
                firstKeyFrameIndex_ = i;
        }
        // Entry 0 opens a GOP even if it is no key frame, so that rbegin() below has an element to
        // give. With key frames at 2 and 5, entries 0 and 1 form the first GOP and 2 to 4 the
        // second.
        if (entry.isKeyFrame() || i == 0)
            gops_.emplace_hint(gops_.end(), gopCount_++, GOPStructuralInfo{});

        auto& [gopIndex, gop] = *gops_.rbegin();
        ++gop.size;
        // An offset reaching back beyond the key frame makes the GOP open: with the key frame at
        // 10, entry 12 may go back by 2, but -3 leads to entry 9 of the GOP before.
        if (!entry.isKeyFrame() && entry.keyFrameOffset() < keyFrame - i)
            gop.closed = false;
        gopInfoVector_[i].gopIndex = gopIndex;
        // The distance to the GOP's start is not known yet, so the places stay unset until
        // continueLastGOPOf() fills them in.
        if (keyFrame < 0)
            continue;

        gopInfoVector_[i].gopPosition = static_cast<signed char>(i - keyFrame);
        // If the key frame is 0 and storedIndex(1) is 3, entry 3 gets display position 1. Targets
        // outside this segment are left to the border methods.
        if (int const stored = storedIndex(i); stored >= 0 && stored < entryCount()) {
            gopInfoVector_[stored].displayGopPosition = gopInfoVector_[i].gopPosition;
            gopInfoVector_[stored].displayGopIndex = gopIndex;
        }
    }
}

GOPInfo& IndexTableSegmentWithGOPInfo::record(std::uint32_t index) const
{
    QUORVEL_ENFORCE(IndexOutOfBounds, index < gopInfoVector_.size(), "index < gopInfoVector_.size ()",
        "The IndexTableSegment is smaller than the given index.");
    return gopInfoVector_[index];
}

bool IndexTableSegmentWithGOPInfo::hasEntryForEachEditUnit() const
{
    return indexEntryArray() && indexDuration().value() == indexEntryCount();
}

bool IndexTableSegmentWithGOPInfo::isFollowedBy(IndexTableSegmentWithGOPInfo const& next) const
{
    // The sum is taken in Int128, so that a large start plus a large duration cannot overflow.
    return Templates::Int128{indexStartPosition().value()} + indexDuration().value() ==
           next.indexStartPosition().value();
}

void IndexTableSegmentWithGOPInfo::updateMissingInfo(
    IndexTableSegmentWithGOPInfo const* previous, IndexTableSegmentWithGOPInfo const* next) const
{
    if (!indexEntryArray())
        return;
    // This border comes first, because it gives places to the entries ahead of the first key
    // frame. In a segment without key frames the last entry has no place before that, and
    // completeBorderTo(*next) demands one.
    if (previous && previous->hasEntryForEachEditUnit()) {
        QUORVEL_ENFORCE(InvalidIndexSegment, previous->isFollowedBy(*this),
            "previous -> indexStartPosition ().value () + previous -> indexDuration ().value () == "
            "this -> indexStartPosition ().value ()",
            NOT_CONSECUTIVE);
        previous->completeBorderTo(*this);
    }
    if (next && next->hasEntryForEachEditUnit()) {
        QUORVEL_ENFORCE(InvalidIndexSegment, isFollowedBy(*next),
            "this -> indexStartPosition ().value () + this -> indexDuration ().value () == "
            "next -> indexStartPosition ().value ()",
            NOT_CONSECUTIVE);
        completeBorderTo(*next);
    }
}

void IndexTableSegmentWithGOPInfo::completeBorderTo(IndexTableSegmentWithGOPInfo const& next) const
{
    // For an empty segment the index -1 turns into the largest std::uint32_t, which record()
    // refuses.
    int const lastPosition = record(entryCount() - 1).gopPosition;
    QUORVEL_ENFORCE(NotImplemented, lastPosition >= 0, "lastInfoFromPrevious.gopPosition >= 0",
        "Not supported: IndexTableSegment duration is smaller than GOP length.");
    carryLastGOPInto(next, lastPosition);
    next.continueLastGOPOf(*this, lastPosition);
}

// Tells the entries of the next segment which of them are displayed in the last GOP of this one.
void IndexTableSegmentWithGOPInfo::carryLastGOPInto(IndexTableSegmentWithGOPInfo const& next, int lastPosition) const
{
    // With 30 entries and a last position of 5, the last GOP starts at entry 24. A negative result
    // means that it began in an earlier segment.
    int const keyFrame = entryCount() - 1 - lastPosition;
    if (keyFrame < 0)
        return;
    for (int i = keyFrame; i < entryCount(); ++i) {
        int const stored = storedIndex(i) - entryCount();
        if (stored < 0 || stored >= next.entryCount())
            continue;
        GOPInfo const& displayed = gopInfoVector_[i];
        GOPInfo& target = next.gopInfoVector_[stored];
        target.displayGopPosition = displayed.gopPosition;
        if (displayed.gopIndex == gopCount_ - 1 && next.firstKeyFrameIndex_ != 0) {
            target.displayGopIndex = 0; // The GOP goes on in the next segment, as the first there.
        } else {
            // GOPs of the previous segment get negative indices: of 3 GOPs there, index 2 becomes
            // -1. emplace() keeps an existing entry, so several pictures of one GOP add it once.
            target.displayGopIndex = displayed.gopIndex - gopCount_;
            next.gops_.emplace(target.displayGopIndex, gops_.at(displayed.gopIndex));
        }
    }
}

// Gives the entries before the first key frame their places in the last GOP of the previous segment.
void IndexTableSegmentWithGOPInfo::continueLastGOPOf(
    IndexTableSegmentWithGOPInfo const& previous, int lastPosition) const
{
    // Without a key frame firstKeyFrameIndex_ is negative and the loop covers the whole segment.
    // After a last position of 11, entries 0 and 1 get 12 and 13.
    for (int i = 0; i < entryCount() && i != firstKeyFrameIndex_; ++i) {
        auto const position = static_cast<signed char>(lastPosition + 1 + i);
        gopInfoVector_[i].gopPosition = position;
        int const stored = storedIndex(i);
        if (stored >= 0 && stored < entryCount()) {
            gopInfoVector_[stored].displayGopPosition = position;
        } else if (stored < 0 && previous.entryCount() + stored >= 0) {
            GOPInfo& target = previous.gopInfoVector_[previous.entryCount() + stored];
            target.displayGopPosition = position;
            target.displayGopIndex = previous.gopCount_ - 1;
        }
    }
}

// Sets the display position to the entry's own position plus its distance to the end of the given
// segment: position 10 at index 10 with duration 12 gives 12. If the sum does not fit in a signed
// char, the old value stays. The segment must not be null.
void IndexTableSegmentWithGOPInfo::updateMissingIndex(
    std::uint32_t index, IndexTableSegmentWithGOPInfo const* segment) const
{
    long long const duration = segment->indexDuration().value();
    if (duration <= index || (index == 0 && segment->indexStartPosition().value() == 0))
        return;
    GOPInfo& info = record(index);
    long long const distanceToEnd = duration - index;
    if (distanceToEnd <= std::numeric_limits<signed char>::max() - info.gopPosition)
        info.displayGopPosition = static_cast<signed char>(info.gopPosition + distanceToEnd);
}

} // namespace Quorvel::IndexTables
