/*
 * Finds index segments by reading partitions no further than a request needs. Partitions with the
 * IndexSID are collected in file order, and their segments are loaded from the front until the
 * wanted edit unit turns up. A request for the last segment collects what there is and then loads
 * from the back.
 */
#include <Quorvel/MXFIO/IndexTableParseOnRequestProvider.h>

#include "FileLayout.h"
#include "Lookup.h"

namespace Quorvel::MXFIO {

IndexTableParseOnRequestProvider::IndexTableParseOnRequestProvider(
    Templates::SharedPtr<IndexTableCache> cache, Reader& reader, std::uint32_t indexSID)
    : IndexTableProviderBase(std::move(cache), indexSID),
      reader_(reader)
{
}

SharedIndexSegment IndexTableParseOnRequestProvider::lookForSegment(long long editUnit)
{
    Lookup const lookup(reader_);
    while (parsedFromStart_ < indexPartitions_.size() || findNextIndexPartition()) {
        MXFIO::loadPartitionSegments(indexPartitions_[parsedFromStart_], indexSID(), segmentCache());
        // The count goes up after the loading, so a partition whose loading throws is tried again.
        ++parsedFromStart_;
        if (SharedIndexSegment segment = segmentCache().indexSegment(editUnit))
            return segment;
    }
    return nullptr;
}

SharedIndexSegment IndexTableParseOnRequestProvider::lastAvailableSegment()
{
    Lookup const lookup(reader_);
    while (findNextIndexPartition()) {
    }
    std::size_t const known = std::max(parsedFromStart_, lookedAtForLastSegment_);
    // With 5 partitions known and 2 parsed, this tries indexes 4, 3 and 2 and stops at the first
    // that has segments.
    for (std::size_t i = indexPartitions_.size(); i > known; --i) {
        if (!MXFIO::loadPartitionSegments(indexPartitions_[i - 1], indexSID(), segmentCache()).empty())
            break;
    }
    lookedAtForLastSegment_ = indexPartitions_.size();
    return segmentCache().lastAvailableSegment();
}

// Walks on to the next partition with the IndexSID. In a file that grows, it stops before one that is not all there.
bool IndexTableParseOnRequestProvider::findNextIndexPartition()
{
    while (!exhausted_) {
        // This is asked before the step, so that a file completed in between is not marked
        // exhausted too early.
        bool const isGrowing = mayGrow(reader_);
        Partition* const next = lastVisited_ ? reader_.nextPartition(lastVisited_) : reader_.headerPartition();
        if (!next || (isGrowing && !hasArrivedUpToBody(reader_, *next))) {
            exhausted_ = !isGrowing;
            break;
        }
        lastVisited_ = next;
        if (next->partitionPack().indexSID() == indexSID()) {
            indexPartitions_.push_back(next);
            return true;
        }
    }
    return false;
}

} // namespace Quorvel::MXFIO
