#pragma once

#include <Quorvel/MXFIO/AbstractITConvergingProvider.h>

#include <map>
#include <memory>

namespace Quorvel::MXFIO {

class DelayedPartition;

/// This converging provider keeps the segments of each partition that it looks at as bytes, and parses one only when it
/// is needed. That opens a file quickly whose footer holds thousands of segments. It borrows the reader.
class DelayLoadITEstimateProvider : public AbstractITConvergingProvider {
public:
    /// `partition` is the last one that has segments of the IndexSID.
    DelayLoadITEstimateProvider(Templates::SharedPtr<IndexTableCache> cache, Reader2& reader,
        Packs::RandomIndexPack const& rip, std::uint32_t indexSID, std::uint32_t bodySID, Partition* partition);
    ~DelayLoadITEstimateProvider() override;

    SharedIndexSegment lookForSegment(long long editUnit) override;
    SharedIndexSegment loadPartition(PartitionInfo& info, long long editUnit) override;

private:
    DelayedPartition* delayLoadPartition(Partition const& partition);
    SharedIndexSegment findSegmentInDelayLoadedPartitions(long long editUnit);

    Reader2& reader_;
    std::multimap<long long, std::unique_ptr<DelayedPartition>> delayedPartitions_; // The key is the first edit unit.
};

} // namespace Quorvel::MXFIO
