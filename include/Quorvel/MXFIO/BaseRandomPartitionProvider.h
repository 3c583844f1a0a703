#pragma once

#include <Quorvel/MXFIO/PartitionProvider.h>

#include <vector>

namespace Quorvel::Packs {
class RandomIndexPack;
}

namespace Quorvel::MXFIO {

class Reader2;

/// This is the base of the providers that jump through a file by its random index pack. It tries the partition that the
/// derived class predicts, and bisects when that is wrong. InvalidFormat is thrown where pack and file disagree.
class BaseRandomPartitionProvider : public PartitionProvider {
public:
    BaseRandomPartitionProvider(Reader2& reader, Packs::RandomIndexPack const& rip, std::uint32_t bodySID);

    Partition* partition(std::uint64_t streamOffset, std::uint64_t editUnit) override;
    /// Returns which of the container's partitions, counted from 0, is to be tried first.
    virtual std::uint64_t predictedIndex(std::uint64_t streamOffset, std::uint64_t editUnit) = 0;
    /// The search calls this with every partition that it reads.
    virtual void adjustPredictionIfRequired(Partition* partition) = 0;
    /// Returns the size of the body in bytes, which is 0 for null and for a partition of another container.
    std::uint64_t partitionBodySize(Partition* partition) const;

protected:
    std::size_t partitionCount() const { return partitionOffsets_.size(); }
    /// Returns the partition that the random index pack names as this one of the container, or null.
    Partition* partitionAt(std::size_t index) const;

private:
    bool belongsToContainer(Partition const& partition, std::size_t index) const;

    Reader2& reader_;
    std::uint32_t bodySID_;
    std::vector<std::uint64_t> partitionOffsets_;
};

} // namespace Quorvel::MXFIO
