#pragma once

#include <Quorvel/MXFIO/IndexTableProviderBase.h>

namespace Quorvel::Packs {
class RandomIndexPack;
}

namespace Quorvel::MXFIO {

class Reader2;

/// This is the base of the providers that jump through a file by its random index pack. It guesses the partition of an
/// edit unit from the average number of edit units in a partition, and bisects when the guess is wrong.
class AbstractITConvergingProvider : public IndexTableProviderBase {
public:
    /// This is what is known of one partition of the random index pack.
    struct PartitionInfo {
        /// This is null until the partition has been read.
        Partition* partition = nullptr;
        std::uint64_t byteOffset = 0;
        /// The partition's segments cover these edit units. Both numbers are -1 while no segment is known.
        long long firstEditUnit = -1;
        long long editUnitCount = -1;
    };

    /// `partition` is the last one that has segments, which the caller has read. They cover `editUnitCount` edit units
    /// from `firstEditUnit` on; both are -1 when the caller does not know. The BodySID is not used.
    AbstractITConvergingProvider(Templates::SharedPtr<IndexTableCache> cache, Reader2& reader,
        Packs::RandomIndexPack const& rip, std::uint32_t indexSID, std::uint32_t bodySID, Partition* partition,
        long long firstEditUnit, long long editUnitCount);

    SharedIndexSegment lookForSegment(long long editUnit) override;
    /// Reads the partition, fills in the record, caches the segments, and returns the one that covers the edit unit.
    virtual SharedIndexSegment loadPartition(PartitionInfo& info, long long editUnit) = 0;

    /// Searches the partitions from `low` to `high`, both included. The last argument is not used.
    SharedIndexSegment converge(long long editUnit, std::size_t low, std::size_t high, int);
    /// Builds the table of partitions anew, from the same arguments as the constructor.
    void loadRIPInfo(
        Packs::RandomIndexPack const& rip, Partition* partition, long long firstEditUnit, long long editUnitCount);
    /// Works out and returns the average number of edit units in a partition, which is 0 when there is no telling.
    std::uint64_t calculateAverage();
    std::uint64_t runInSize() const { return runInSize_; }

private:
    std::uint64_t runInSize_;
    std::vector<PartitionInfo> partitions_;
    std::uint64_t average_ = 0;
    bool completeIndex_ = false; // The last partition with segments has them all.
    std::optional<long long> endOfIndex_;
};

} // namespace Quorvel::MXFIO
