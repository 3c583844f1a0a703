/*
 * Predicts which partition holds a stream offset by dividing the offset by an average body size.
 * The constructor takes a first average from the end of the file, and adjustPredictionIfRequired
 * refines it with partitions met later. The set of measured partitions keeps one from counting
 * twice and also serves as the weight of the old average.
 */
#include <Quorvel/MXFIO/EstimatePartitionProvider.h>

#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Templates/Int128.h>

namespace Quorvel::MXFIO {

EstimatePartitionProvider::EstimatePartitionProvider(
    Reader2& reader, Packs::RandomIndexPack const& rip, std::uint32_t bodySID)
    : BaseRandomPartitionProvider(reader, rip, bodySID)
{
    loadAverageBytesPerPartition();
}

// The last body is usually shorter than the others, so it counts only when they are all empty.
void EstimatePartitionProvider::loadAverageBytesPerPartition()
{
    QUORVEL_ENFORCE(InvalidFormat, partitionCount() > 0, "partitionOffsets_.size () > 1",
        "No partition for this bodySID was found in RIP.");
    auto const measure = [this](std::size_t index) {
        Partition* const partition = partitionAt(index);
        measuredPartitions_.insert(partition);
        return partitionBodySize(partition);
    };
    // The last partition enters the measured set here, so later adjustments leave it out.
    std::uint64_t const lastSize = measure(partitionCount() - 1);
    for (std::size_t index = partitionCount() - 1; index > 0 && averageBytesPerPartition_ == 0; --index)
        averageBytesPerPartition_ = measure(index - 1);
    if (averageBytesPerPartition_ == 0)
        averageBytesPerPartition_ = lastSize;
}

std::uint64_t EstimatePartitionProvider::predictedIndex(std::uint64_t streamOffset, std::uint64_t)
{
    QUORVEL_ENFORCE(InvalidFormat, averageBytesPerPartition_ > 0, "averageBytesPerPartition_ > 0",
        "No average bytes per partition found to predict Index.");
    // With an average of 1000, offset 2500 gives index 2. The result is not limited to the number
    // of partitions.
    return streamOffset / averageBytesPerPartition_;
}

void EstimatePartitionProvider::adjustPredictionIfRequired(Partition* partition)
{
    // An empty body is not recorded, so it is measured again the next time.
    std::uint64_t const size = measuredPartitions_.contains(partition) ? 0 : partitionBodySize(partition);
    if (size == 0)
        return;
    // With two partitions measured and an average of 1000, a new size of 1300 gives (1300 + 2000)
    // / 3 = 1100. The wide type keeps the product from overflowing.
    Templates::Int128 const count = measuredPartitions_.size();
    averageBytesPerPartition_ = static_cast<std::uint64_t>((size + averageBytesPerPartition_ * count) / (count + 1));
    measuredPartitions_.insert(partition);
}

} // namespace Quorvel::MXFIO
