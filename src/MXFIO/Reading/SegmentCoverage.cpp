/*
 * Works out which edit units index table segments cover, where an edit unit's entry is, and how
 * far a group of segments reaches, with care for missing durations and numbers near the limits.
 */
#include "SegmentCoverage.h"

#include <algorithm>
#include <limits>

namespace Quorvel::MXFIO {

long long endOf(IndexTables::IndexTableSegment const& segment)
{
    constexpr long long LARGEST = std::numeric_limits<long long>::max();
    long long const duration = segment.indexDuration().value();
    long long const length = duration > 0 ? duration : segment.indexEntryCount();
    // Comparing before adding avoids overflow. A start of 100 ends at 150 with a duration of 50,
    // or at 130 with no duration and 30 entries.
    return startOf(segment) > LARGEST - length ? LARGEST : startOf(segment) + length;
}

bool continuesInStream(IndexTables::IndexTableSegment const& previous, IndexTables::IndexTableSegment const& segment)
{
    std::uint32_t const entries = previous.indexEntryCount();
    // Both segments need entries, as their stream offsets are the only evidence.
    return startOf(segment) <= startOf(previous) && entries > 0 && segment.indexEntryCount() > 0 &&
           segment.indexEntry(0).streamOffset() > previous.indexEntry(entries - 1).streamOffset();
}

Templates::Rational<int> editRateOf(IndexTables::IndexTableSegment const& segment)
{
    Types::Rational const& rate = segment.indexEditRate();
    // The value is read only when the rate is defined, and a negative one becomes 0.
    return rate.isUndefined() ? 0 : std::max<Templates::Rational<int>>(rate.value(), 0);
}

std::optional<std::uint32_t> entryNumberOf(IndexTables::IndexTableSegment const& segment, long long editUnit)
{
    // Edit unit 107 in a segment starting at 100 has number 7. The wide type keeps extreme starts
    // from overflowing.
    Templates::Int128 const number = Templates::Int128{editUnit} - startOf(segment);
    if (number < 0 || number >= segment.indexEntryCount())
        return std::nullopt;
    return static_cast<std::uint32_t>(number);
}

CoveredRun::CoveredRun(std::vector<SharedIndexSegment> const& segments)
{
    if (segments.empty())
        return;
    first = std::numeric_limits<long long>::max();
    long long end = 0;
    for (SharedIndexSegment const& segment : segments) {
        // Negative starts count as 0.
        first = std::min(first, std::max(startOf(*segment), 0LL));
        end = std::max(end, endOf(*segment));
    }
    // Gaps are included, so segments over 0 to 50 and 80 to 100 give a count of 100.
    count = end - first;
}

} // namespace Quorvel::MXFIO
