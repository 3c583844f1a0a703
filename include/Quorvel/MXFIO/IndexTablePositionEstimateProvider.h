#pragma once

#include <Quorvel/MXFIO/AbstractITConvergingProvider.h>

namespace Quorvel::MXFIO {

/// This converging provider parses all segments of each partition that it looks at. It borrows the reader.
class IndexTablePositionEstimateProvider : public AbstractITConvergingProvider {
public:
    IndexTablePositionEstimateProvider(Templates::SharedPtr<IndexTableCache> cache, Reader2& reader,
        Packs::RandomIndexPack const& rip, std::uint32_t indexSID, std::uint32_t bodySID, std::uint64_t firstEditUnit,
        std::uint64_t editUnitCount, Partition* partition);

    SharedIndexSegment loadPartition(PartitionInfo& info, long long editUnit) override;

private:
    Reader2& reader_;
};

} // namespace Quorvel::MXFIO
