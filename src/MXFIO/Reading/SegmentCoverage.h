#pragma once

#include <Quorvel/MXFIO/IndexTableProvider.h>

#include <vector>

/// These functions tell which edit units an index table segment covers.
namespace Quorvel::MXFIO {

/// The TemporalOffset and the KeyFrameOffset of an index entry have 8 bits, so they reach no further than this.
inline constexpr int MAX_ENTRY_OFFSET = 128;

inline long long startOf(IndexTables::IndexTableSegment const& segment) { return segment.indexStartPosition().value(); }

/// A segment with neither a duration nor index entries covers every edit unit.
inline bool isEndless(IndexTables::IndexTableSegment const& segment)
{
    return segment.indexDuration().value() < 1 && segment.indexEntryCount() == 0;
}

/// Returns the edit unit behind the last that the segment covers. A segment without a duration, which its writer has
/// not finished, ends with its index entries; so an endless one ends where it starts.
long long endOf(IndexTables::IndexTableSegment const& segment);

inline bool covers(IndexTables::IndexTableSegment const& segment, long long editUnit)
{
    return isEndless(segment) || (startOf(segment) <= editUnit && editUnit < endOf(segment));
}

/// Tells whether a segment goes on where the one before it ends, although it starts no later. Some writers let every
/// segment start at edit unit 0, but the stream offsets rise all the same.
bool continuesInStream(IndexTables::IndexTableSegment const& previous, IndexTables::IndexTableSegment const& segment);

/// Returns the EditUnitByteCount, which is 0 when it is absent.
inline std::uint32_t editUnitByteCountOf(IndexTables::IndexTableSegment const& segment)
{
    return segment.editUnitByteCount() ? segment.editUnitByteCount()->value() : 0;
}

/// Returns the IndexEditRate, or 0/1 when that is not positive.
Templates::Rational<int> editRateOf(IndexTables::IndexTableSegment const& segment);

/// Returns the number of the edit unit's index entry, if the segment has one.
std::optional<std::uint32_t> entryNumberOf(IndexTables::IndexTableSegment const& segment, long long editUnit);

/// This is the run of edit units that the segments of one partition cover. Both numbers are -1 without segments.
struct CoveredRun {
    explicit CoveredRun(std::vector<SharedIndexSegment> const& segments);

    long long first = -1;
    long long count = -1;
};

} // namespace Quorvel::MXFIO
