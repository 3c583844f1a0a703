#pragma once

#include <Quorvel/MXFIO/PartitionProvider.h>

#include <map>

namespace Quorvel::MXFIO {

class Reader2;

/// This provider serves a file without a footer, whose last body grows with the data. It never waits for the source.
class StreamingPartitionProvider : public PartitionProvider {
public:
    StreamingPartitionProvider(Reader2& reader, std::uint32_t bodySID) : reader_(reader), bodySID_(bodySID) {}

    Partition* partition(std::uint64_t streamOffset, std::uint64_t editUnit) override;
    /// Stores the partitions of the container that the reader has loaded since the last call.
    void refreshPartitionMap();
    /// Returns the stored partition with the greatest BodyOffset, or null.
    Partition* lastStoredPartition() const;

private:
    Reader2& reader_;
    std::uint32_t bodySID_;
    Partition* lastSeen_ = nullptr;
    std::map<std::uint64_t, Partition*> partitions_; // This has the first partition with each BodyOffset.
};

} // namespace Quorvel::MXFIO
