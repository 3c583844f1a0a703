/*
 * Answers a request for an index segment from the shared cache and turns to the derived provider's
 * search when the cache has none.
 */
#include <Quorvel/MXFIO/IndexTableProviderBase.h>

#include "SegmentCoverage.h"

namespace Quorvel::MXFIO {

SharedIndexSegment IndexTableProviderBase::indexSegment(long long editUnit)
{
    SharedIndexSegment const cached = cache_->indexSegment(editUnit);
    return cached ? cached : lookForSegment(editUnit);
}

SharedIndexSegment IndexTableProviderBase::loadPartitionSegments(Partition const* partition, long long editUnit)
{
    for (SharedIndexSegment const& segment : MXFIO::loadPartitionSegments(partition, indexSID_, *cache_)) {
        // With a negative edit unit, the segments are loaded but null is returned.
        if (editUnit >= 0 && covers(*segment, editUnit))
            return segment;
    }
    return nullptr;
}

} // namespace Quorvel::MXFIO
