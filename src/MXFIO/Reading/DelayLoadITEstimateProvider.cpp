/*
 * Finds index segments by edit unit in partitions that are kept, once loaded, in a map ordered by
 * their first edit unit. A lookup asks these partitions first and falls back on the converging
 * search of the base class. Loading a partition adds it to the map, so that later lookups can be
 * answered from there.
 */
#include <Quorvel/MXFIO/DelayLoadITEstimateProvider.h>

#include "DelayedPartition.h"
#include "SegmentCoverage.h"

#include <Quorvel/MXFIO/Reader2.h>

#include <iterator>

namespace Quorvel::MXFIO {

DelayLoadITEstimateProvider::DelayLoadITEstimateProvider(Templates::SharedPtr<IndexTableCache> cache, Reader2& reader,
    Packs::RandomIndexPack const& rip, std::uint32_t indexSID, std::uint32_t bodySID, Partition* partition)
    : AbstractITConvergingProvider(std::move(cache), reader, rip, indexSID, bodySID, partition, -1, -1),
      reader_(reader)
{
    // Without a useful segment in the given partition, neither the range nor the average is set
    // here.
    if (DelayedPartition* const delayed = delayLoadPartition(*partition)) {
        CoveredRun const run({delayed->firstSegment(), delayed->lastSegment()});
        loadRIPInfo(rip, partition, run.first, run.count);
        calculateAverage();
    }
}

// The map owns its partitions through unique_ptr, so DelayedPartition must be complete where they
// are destroyed.
DelayLoadITEstimateProvider::~DelayLoadITEstimateProvider() = default;

SharedIndexSegment DelayLoadITEstimateProvider::lookForSegment(long long editUnit)
{
    SharedIndexSegment const segment = findSegmentInDelayLoadedPartitions(editUnit);
    return segment ? segment : AbstractITConvergingProvider::lookForSegment(editUnit);
}

SharedIndexSegment DelayLoadITEstimateProvider::loadPartition(PartitionInfo& info, long long editUnit)
{
    Partition* const partition = reader_.partitionAtOffset(info.byteOffset);
    bool const hasIndex = partition && partition->partitionPack().indexSID() == indexSID();
    DelayedPartition* const delayed = hasIndex ? delayLoadPartition(*partition) : nullptr;
    // Recorded even if the partition has no usable index. The first edit unit is then left as it
    // was.
    info.partition = partition;
    if (!delayed)
        return nullptr;
    // The real start is stored even if the segment asked for turns out not to be in this
    // partition.
    info.firstEditUnit = CoveredRun({delayed->firstSegment()}).first;
    return delayed->findSegment(editUnit);
}

// Returns null for a partition without a useful segment.
DelayedPartition* DelayLoadITEstimateProvider::delayLoadPartition(Partition const& partition)
{
    auto delayed = std::make_unique<DelayedPartition>(partition, segmentCache());
    if (!delayed->firstSegment())
        return nullptr;
    long long const firstEditUnit = startOf(*delayed->firstSegment());
    // Equal keys are all kept. The returned pointer stays valid when more partitions are added, as
    // the map holds only pointers to them.
    return delayedPartitions_.emplace(firstEditUnit, std::move(delayed))->second.get();
}

// Partitions that repeat the index so far all start with the same edit unit, so each of them is asked.
SharedIndexSegment DelayLoadITEstimateProvider::findSegmentInDelayLoadedPartitions(long long editUnit)
{
    auto const later = delayedPartitions_.upper_bound(editUnit);
    if (later == delayedPartitions_.begin())
        return nullptr;
    // Only partitions with the nearest start at or before the edit unit are asked. With starts 0,
    // 0 and 250, edit unit 100 leads to both that start at 0.
    for (auto delayed = delayedPartitions_.lower_bound(std::prev(later)->first); delayed != later; ++delayed) {
        if (SharedIndexSegment segment = delayed->second->findSegment(editUnit))
            return segment;
    }
    return nullptr;
}

} // namespace Quorvel::MXFIO
