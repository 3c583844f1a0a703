#include "GOPTracker.h"

#include <Quorvel/IndexTables/IndexEntry.h>

#include <limits>

namespace Quorvel::GenericContainer {

using IndexTables::IndexEntry;

namespace {

/// These flags mark a B picture whose earlier reference picture is not in the stream.
constexpr std::uint8_t UNDECODABLE_B_PICTURE = 0x3B;

/// Returns the offset as an index entry holds it, and flags the entry when it does not fit.
signed char saturated(IndexEntry& entry, long long offset)
{
    constexpr signed char LOWEST = std::numeric_limits<signed char>::min();
    if (offset >= LOWEST)
        return static_cast<signed char>(offset);
    entry.flags(entry.flags() | IndexFlags::OFFSETS_OUT_OF_RANGE);
    return LOWEST;
}

} // namespace

void GOPTracker::addPicture(IndexEntry& entry, IndexParameters const& picture, std::optional<int> distanceToNextB)
{
    ++position_;
    if ((picture.flags & IndexFlags::BACKWARD_PREDICTION) == 0)
        anchor_ = position_;
    if (picture.keyFrameOffset) {
        keyFrame_ = position_ + *picture.keyFrameOffset;
        entry.keyFrameOffset(*picture.keyFrameOffset);
    } else {
        entry.keyFrameOffset(saturated(entry, deriveKeyFrameOffset(entry, picture.flags)));
    }
    if (picture.temporalOffset)
        entry.temporalOffset(*picture.temporalOffset);
    else
        entry.temporalOffset(saturated(entry, deriveTemporalOffset(distanceToNextB)));
}

void GOPTracker::addGap(IndexEntry& entry)
{
    if (position_ < 0)
        return;
    ++position_;
    entry.randomAccess(false);
    entry.forwardPrediction(true);
    entry.keyFrameOffset(saturated(entry, keyFrame_ - position_));
}

long long GOPTracker::deriveKeyFrameOffset(IndexEntry& entry, std::uint8_t flags)
{
    if ((flags & IndexFlags::PREDICTION) == 0 || (flags & IndexFlags::SEQUENCE_HEADER) != 0) {
        inOpenGOPStart_ = (flags & IndexFlags::RANDOM_ACCESS) == 0;
        if (sawKeyFrame_)
            earlierKeyFrame_ = keyFrame_;
        sawKeyFrame_ = true;
        keyFrame_ = position_;
        return 0;
    }
    inOpenGOPStart_ &= (flags & IndexFlags::BACKWARD_PREDICTION) != 0;
    if (!inOpenGOPStart_)
        return keyFrame_ - position_;
    if (earlierKeyFrame_)
        return *earlierKeyFrame_ - position_;
    entry.flags(UNDECODABLE_B_PICTURE);
    return keyFrame_ - 1 - position_;
}

long long GOPTracker::deriveTemporalOffset(std::optional<int> distanceToNextB)
{
    // Each B picture is shown in the place of the picture that is stored before it, and their anchor in the last place.
    if (!anchor_)
        return 0;
    return distanceToNextB ? *distanceToNextB : *anchor_ - position_;
}

} // namespace Quorvel::GenericContainer
