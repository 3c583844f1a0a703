/*
 * Reads the index table segments of a partition and passes over those that cannot locate an edit
 * unit, having neither a fixed byte count nor entries. One function loads a whole partition into a
 * cache, while the other fetches a single segment from where the partition stands, without
 * rewinding or caching.
 */
#include <Quorvel/MXFIO/IndexTableCache.h>

#include "SegmentCoverage.h"
#include "UntilDamage.h"

#include <Quorvel/MXFIO/Partition.h>

namespace Quorvel::MXFIO {

namespace {

using NewSegment = Templates::SharedPtr<IndexTables::IndexTableSegmentWithGOPInfo>;

NewSegment nextUsefulSegment(Partition const& partition)
{
    while (std::unique_ptr<KLV::Packet> const packet = partition.nextIndexTableSegmentsKLV()) {
        NewSegment segment(new IndexTables::IndexTableSegmentWithGOPInfo(*packet, nullptr));
        if (isSegmentUseful(segment.get()))
            return segment;
    }
    return nullptr;
}

} // namespace

bool isSegmentUseful(IndexTables::IndexTableSegment const* segment)
{
    return segment && (editUnitByteCountOf(*segment) != 0 || segment->indexEntryCount() > 0);
}

std::vector<SharedIndexSegment> loadPartitionSegments(
    Partition const* partition, std::uint32_t indexSID, IndexTableCache& cache)
{
    // The list lives outside the lambda, so segments read before any damage are still returned.
    std::vector<SharedIndexSegment> segments;
    if (!partition || partition->partitionPack().indexSID() != indexSID)
        return segments;
    untilDamage([&] {
        partition->rewind();
        while (NewSegment const segment = nextUsefulSegment(*partition)) {
            // The start is corrected before caching, because a cache may file segments by it.
            // After a segment that ends at 250, a continuing one starts at 250.
            if (!segments.empty() && continuesInStream(*segments.back(), *segment))
                segment->indexStartPosition(Types::Position(endOf(*segments.back())));
            cache.cache(segment);
            segments.push_back(segment);
        }
    });
    return segments;
}

SharedIndexSegment loadNextSegment(Partition const& partition, std::uint32_t indexSID)
{
    SharedIndexSegment segment;
    if (partition.partitionPack().indexSID() == indexSID)
        untilDamage([&] { segment = nextUsefulSegment(partition); });
    return segment;
}

} // namespace Quorvel::MXFIO
