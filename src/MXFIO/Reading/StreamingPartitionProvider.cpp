/*
 * Finds the partition whose body holds a given offset of one essence stream, while the reader may
 * still be discovering partitions. A map from body offset to partition gives the nearest known
 * start, and a walk along the following partitions does the rest. The map is brought up to date at
 * each search.
 */
#include <Quorvel/MXFIO/StreamingPartitionProvider.h>

#include "FileLayout.h"
#include "Lookup.h"

#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/Templates/Enforcement.h>

#include <iterator>

namespace Quorvel::MXFIO {

Partition* StreamingPartitionProvider::partition(std::uint64_t streamOffset, std::uint64_t)
{
    Lookup const lookup(reader_);
    QUORVEL_ENFORCE(InvalidElement, reader_.headerPartition(), "header != nullptr", "No header partition found");
    refreshPartitionMap();

    // The walk from the nearest known partition passes over empty bodies, and finds partitions that nobody has seen.
    auto const later = partitions_.upper_bound(streamOffset);
    // With known body offsets 0 and 100, a search for 150 starts at the partition with 100.
    Partition* partition =
        later == partitions_.begin() ? firstPartitionOf(reader_, bodySID_) : std::prev(later)->second;
    for (; partition; partition = reader_.nextPartition(partition, bodySID_)) {
        // A body that begins behind the offset ends the walk, since the ones after it begin no
        // earlier.
        if (partition->partitionPack().bodyOffset() > streamOffset)
            break;
        if (Body(reader_, *partition).holds(streamOffset))
            return partition;
    }
    return nullptr;
}

void StreamingPartitionProvider::refreshPartitionMap()
{
    Partition* const last = reader_.lastLoadedPartition();
    // Only partitions behind lastSeen_ are visited. Where several share a body offset because some
    // are empty, emplace keeps the first, and the walk in partition passes on from there.
    for (Partition* const partition : partitionsBehind(reader_, lastSeen_, last)) {
        if (partition->partitionPack().bodySID() == bodySID_)
            partitions_.emplace(partition->partitionPack().bodyOffset(), partition);
    }
    lastSeen_ = last;
}

Partition* StreamingPartitionProvider::lastStoredPartition() const
{
    return partitions_.empty() ? nullptr : partitions_.rbegin()->second;
}

} // namespace Quorvel::MXFIO
