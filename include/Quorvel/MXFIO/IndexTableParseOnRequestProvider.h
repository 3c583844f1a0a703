#pragma once

#include <Quorvel/MXFIO/IndexTableProviderBase.h>

namespace Quorvel::MXFIO {

class Reader;

/// This provider walks forwards through the partitions of a reader, which it borrows, as far as each search needs.
class IndexTableParseOnRequestProvider : public IndexTableProviderBase {
public:
    IndexTableParseOnRequestProvider(
        Templates::SharedPtr<IndexTableCache> cache, Reader& reader, std::uint32_t indexSID);

    SharedIndexSegment lookForSegment(long long editUnit) override;
    /// Finds the last segment of the file or, while that grows, of what has arrived.
    SharedIndexSegment lastAvailableSegment() override;

private:
    bool findNextIndexPartition();

    Reader& reader_;
    Partition* lastVisited_ = nullptr;
    bool exhausted_ = false;
    std::vector<Partition*> indexPartitions_;
    std::size_t parsedFromStart_ = 0;        // The searches have parsed this many of those partitions.
    std::size_t lookedAtForLastSegment_ = 0; // The last segment of this many is in the cache.
};

} // namespace Quorvel::MXFIO
