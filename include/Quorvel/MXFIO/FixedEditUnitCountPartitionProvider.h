#pragma once

#include <Quorvel/MXFIO/BaseRandomPartitionProvider.h>
#include <Quorvel/MXFIO/ContentStorageProfile.h>
#include <Quorvel/Templates/SharedPtr.h>

namespace Quorvel::MXFIO {

/// This provider predicts a partition from the number of edit units that a profile says each one holds.
class FixedEditUnitCountPartitionProvider : public BaseRandomPartitionProvider {
public:
    /// Throws InvalidValue when that number is 0.
    FixedEditUnitCountPartitionProvider(Reader2& reader, Packs::RandomIndexPack const& rip, std::uint32_t bodySID,
        Templates::SharedPtr<ContentStorageProfile> const& profile);

    std::uint64_t predictedIndex(std::uint64_t, std::uint64_t editUnit) override
    {
        return editUnit / editUnitsPerPartition_;
    }
    void adjustPredictionIfRequired(Partition*) override {}

private:
    std::uint64_t editUnitsPerPartition_ = 0;
};

} // namespace Quorvel::MXFIO
