#pragma once

#include <Quorvel/MXFIO/IndexTableProviderBase.h>
#include <Quorvel/Platform/Synchronization.h>

#include <chrono>

namespace Quorvel::MXFIO {

class ContentStorageProfile;
class Reader2;

/// This provider serves a file without a footer, which may still be written. From time to time it looks for a new last
/// partition and walks back from there to those it knows. It borrows the reader, and never waits for the source.
class IndexTableStreamingProvider : public IndexTableProviderBase {
public:
    /// The last partition is looked for in this many bytes unless a profile says otherwise.
    static constexpr std::uint64_t DEFAULT_SEARCH_WINDOW = 0x50000000;

    /// The profile may be null. Throws InvalidFormat when there is no header partition.
    IndexTableStreamingProvider(Templates::SharedPtr<IndexTableCache> cache, Reader2& reader, std::uint32_t indexSID,
        ContentStorageProfile const* profile);

    SharedIndexSegment lookForSegment(long long editUnit) override;
    SharedIndexSegment lastAvailableSegment() override;

    /// Takes the search window and the search interval from the profile.
    void setProfile(ContentStorageProfile const& profile);
    /// Returns the reader through which the provider learns of partitions.
    Reader2& streamingReader() const { return reader_; }
    /// Adds the partitions that have arrived. While the source grows, its bytes are searched once in each interval.
    void searchForLastPartition();

private:
    using Clock = std::chrono::steady_clock;

    struct PartitionInfo {
        Partition* partition;
        /// The data ended here when the segments were last read.
        std::uint64_t loadedUpTo = 0;
        /// This is -1 while no segment of the partition is known.
        long long firstEditUnit = -1;
    };

    bool isSearchDue() const;
    void addPartitionsUpTo(Partition* last);
    void loadPartitionIndexes(PartitionInfo& info);

    Reader2& reader_;
    Platform::Synchronization::Mutex mutex_;
    std::uint64_t searchWindow_ = DEFAULT_SEARCH_WINDOW;
    std::chrono::milliseconds minimumSearchInterval_{5000};
    std::optional<Clock::time_point> lastSearchTime_;
    Partition* lastPartition_;
    std::vector<PartitionInfo> partitions_;   // These have the IndexSID, and stand in the order of the file.
    std::uint64_t editUnitsPerPartition_ = 0; // The partition that was read last indexes this many.
    bool completeIndex_ = false;              // The header has a segment that covers every edit unit.
};

} // namespace Quorvel::MXFIO
