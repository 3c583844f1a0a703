#pragma once

#include <Quorvel/MXFIO/IndexTableProvider.h>

#include <vector>

namespace Quorvel::MXFIO {

class Partition;

/// A cache keeps the segments that the providers of one essence container have parsed.
class IndexTableCache : public IndexTableProvider {
public:
    virtual void cache(SharedIndexSegment segment) = 0;
};

/// Tells whether there is a segment and it has an EditUnitByteCount or index entries.
bool isSegmentUseful(IndexTables::IndexTableSegment const* segment);

/// Parses, caches and returns the useful segments of a partition, which may be null. A damaged segment ends the list;
/// only InvalidFormat and failures of the source or of memory are thrown.
std::vector<SharedIndexSegment> loadPartitionSegments(
    Partition const* partition, std::uint32_t indexSID, IndexTableCache& cache);
/// Returns the next useful segment from where the walk through the partition stands, and fails in the same way.
SharedIndexSegment loadNextSegment(Partition const& partition, std::uint32_t indexSID);

} // namespace Quorvel::MXFIO
