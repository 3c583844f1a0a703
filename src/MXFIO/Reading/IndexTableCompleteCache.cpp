#include <Quorvel/MXFIO/IndexTableCompleteCache.h>

#include "SegmentCoverage.h"

#include <algorithm>
#include <iterator>

namespace Quorvel::MXFIO {

namespace {

using Templates::Int128;

/// An endless segment is sure of its first edit unit only, so one that gives its length counts for more.
Int128 certainEndOf(IndexTables::IndexTableSegment const& segment)
{
    return Int128{endOf(segment)} + (isEndless(segment) ? 1 : 0);
}

/// Tells whether two segments with the same start put it at different places, so that one of them is numbered wrongly.
bool contradicts(IndexTables::IndexTableSegment const& segment, IndexTables::IndexTableSegment const& other)
{
    return segment.indexEntryCount() > 0 && other.indexEntryCount() > 0 &&
           segment.indexEntry(0).streamOffset() != other.indexEntry(0).streamOffset();
}

} // namespace

SharedIndexSegment IndexTableCompleteCache::indexSegment(long long editUnit)
{
    SharedIndexSegment const bounded = findBounded(editUnit);
    SharedIndexSegment const endless = findEndless(editUnit);
    if (!bounded || !endless)
        return bounded ? bounded : endless;
    return startOf(*bounded) < startOf(*endless) && startOf(*endless) <= editUnit ? endless : bounded;
}

SharedIndexSegment IndexTableCompleteCache::findBounded(long long editUnit) const
{
    auto held = std::make_reverse_iterator(bounded_.upper_bound(editUnit));
    for (; held != bounded_.rend() && held->first + longestBounded_ > editUnit; ++held) {
        if (covers(*held->second, editUnit))
            return held->second;
    }
    return nullptr;
}

SharedIndexSegment IndexTableCompleteCache::findEndless(long long editUnit) const
{
    auto const later = endless_.upper_bound(editUnit);
    if (later != endless_.begin())
        return std::prev(later)->second;
    // The first segment of all also answers for the edit units before it.
    bool const isFirst = later != endless_.end() && (bounded_.empty() || later->first < bounded_.begin()->first);
    return isFirst ? later->second : nullptr;
}

void IndexTableCompleteCache::cache(SharedIndexSegment segment)
{
    if (!segment)
        return;
    if (segment->bodySID().value() != bodySID_)
        QUORVEL_THROW(InvalidID, "Trying to cache an IndexTableSegment with different bodySID");
    if (segment->indexSID() && segment->indexSID()->value() != indexSID_)
        QUORVEL_THROW(InvalidID, "Trying to cache an IndexTableSegment with different indexSID");

    long long const start = startOf(*segment);
    if (isEndless(*segment)) {
        if (!endless_.emplace(start, segment).second)
            return;
    } else {
        auto const [first, last] = bounded_.equal_range(start);
        if (std::any_of(first, last, [&](auto const& held) {
                return endOf(*held.second) == endOf(*segment) || contradicts(*held.second, *segment);
            }))
            return;
        bounded_.emplace(start, segment);
        longestBounded_ = std::max(longestBounded_, Int128{endOf(*segment)} - start);
    }
    if (!last_ || certainEndOf(*segment) >= certainEndOf(*last_))
        last_ = std::move(segment);
}

} // namespace Quorvel::MXFIO
