#pragma once

#include <Quorvel/MXFIO/BaseRandomPartitionProvider.h>

#include <set>

namespace Quorvel::MXFIO {

/// This provider predicts a partition from the average size of the bodies that it has seen.
class EstimatePartitionProvider : public BaseRandomPartitionProvider {
public:
    /// Throws InvalidFormat when the random index pack has no partition with the BodySID.
    EstimatePartitionProvider(Reader2& reader, Packs::RandomIndexPack const& rip, std::uint32_t bodySID);

    std::uint64_t predictedIndex(std::uint64_t streamOffset, std::uint64_t editUnit) override;
    void adjustPredictionIfRequired(Partition* partition) override;

private:
    void loadAverageBytesPerPartition();

    std::uint64_t averageBytesPerPartition_ = 0;
    std::set<Partition const*> measuredPartitions_;
};

} // namespace Quorvel::MXFIO
