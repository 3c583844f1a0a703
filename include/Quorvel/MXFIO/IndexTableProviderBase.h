#pragma once

#include <Quorvel/MXFIO/IndexTableCache.h>

#include <utility>

namespace Quorvel::MXFIO {

/// This is the base of all providers. It asks the cache first, and searches the file only when that has no answer.
class IndexTableProviderBase : public IndexTableProvider {
public:
    IndexTableProviderBase(Templates::SharedPtr<IndexTableCache> cache, std::uint32_t indexSID)
        : cache_(std::move(cache)),
          indexSID_(indexSID)
    {
    }

    SharedIndexSegment indexSegment(long long editUnit) override;
    SharedIndexSegment lastAvailableSegment() override { return cache_->lastAvailableSegment(); }
    /// Searches the file for a segment that is not in the cache, and caches whatever it parses on the way.
    virtual SharedIndexSegment lookForSegment(long long editUnit) = 0;

    /// Caches the segments of a partition, and returns the first of them that covers the edit unit.
    SharedIndexSegment loadPartitionSegments(Partition const* partition, long long editUnit);

protected:
    IndexTableCache& segmentCache() const { return *cache_; }
    std::uint32_t indexSID() const { return indexSID_; }

private:
    Templates::SharedPtr<IndexTableCache> cache_;
    std::uint32_t indexSID_;
};

} // namespace Quorvel::MXFIO
