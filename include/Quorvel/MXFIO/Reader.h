#pragma once

#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/MXFIO/Partition.h>
#include <Quorvel/Packs/RandomIndexPack.h>

#include <map>
#include <memory>
#include <vector>

namespace Quorvel::MetaMetadata {
class Dictionary;
}

namespace Quorvel::MXFIO {

class AvailabilityBoundedDataSource;

/// A reader opens an MXF file and walks through its partitions. It borrows the source, whose position every function
/// may move, and reads nothing before it is asked. It owns the partitions, which stay valid as long as it lives.
///
/// On a source that still grows, walks wait for the bytes that they need. A reader and all that stands on it are used
/// by one thread at a time; another thread takes a copy with a source of its own.
class Reader {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// At most `maximumToSkip` bytes are passed over in search of a partition pack, which also limits the run-in.
    Reader(DataIO::RandomAccessDataSource& source, Templates::SharedPtr<MetaMetadata::Dictionary> dictionary,
        std::uint64_t maximumToSkip, Partition::Flags flags);
    /// Reads the same file from another source, and knows from the start the partitions that `other` has found.
    Reader(Reader const& other, DataIO::RandomAccessDataSource& source);
    Reader(Reader const&) = delete;
    Reader& operator=(Reader const&) = delete;

    /// Builds the pack of each partition that is found. An override must not return null.
    virtual std::unique_ptr<Packs::PartitionPack> loadPartitionPack(KLV::Packet& packet);
    /// An override hears of each wrong IndexByteCount that a partition tolerates.
    virtual void indexByteCountErrorConcealed(Partition const* partition) const;
    virtual ~Reader();

    DataIO::RandomAccessDataSource& source() const { return source_; }
    KLV::Reader& klvReader() const { return *activeKLVReader_; }
    Templates::SharedPtr<MetaMetadata::Dictionary> dictionary() const { return dictionary_; }
    std::uint64_t maximumToSkip() const { return maximumToSkip_; }
    Partition::Flags partitionFlags() const { return flags_; }
    std::uint32_t toleratedWrongIbcCount() const { return toleratedWrongIbcCount_; }

    /// Returns the first partition, or null when there is none within `maximumToSkip` bytes.
    Partition* headerPartition();
    /// Returns the bytes before the header partition. That is null when there are none or the header is still unread.
    KLV::Value* runIn() const;
    std::uint64_t runInLength() const { return runInBytes_.size(); }

    /// The walks return null behind the last partition and before the first. They throw InvalidFormat where the
    /// offsets in the partition packs contradict each other.
    Partition* nextPartition(Partition* current);
    Partition* nextPartition(Partition* current, std::uint32_t bodySID);
    Partition* nextIndexPartition(Partition* current, std::uint32_t indexSID);
    Partition* nextCompletePartition(Partition* current);
    Partition* nextClosedPartition(Partition* current);
    Partition* previousPartition(Partition* current);
    Partition* previousPartition(Partition* current, std::uint32_t bodySID);
    Partition* previousIndexPartition(Partition* current, std::uint32_t indexSID);
    /// Returns the first closed partition with header metadata, else the last one that has any, else the header.
    /// Throws InvalidFormat when there is no header partition.
    Partition* firstPartitionWithFinalMetadata();

    /// Of the partitions found so far, this returns the last, or null.
    Partition* lastLoadedPartition();
    /// Of the partitions found so far, this returns the last that starts at or before the offset, or null.
    Partition* find(std::uint64_t absoluteOffset) const;

    /// Reads on from the position of the source to the next partition, and returns null when there is none within
    /// `maximumToSkip` bytes. With `klvLengthsFree` whole packets do not count against that limit. `skipped` receives
    /// the number of all bytes passed, and `essenceFound` is set, but never cleared, when essence was among them.
    Partition* readPartition(
        std::uint64_t maximumToSkip, bool klvLengthsFree, std::uint64_t& skipped, bool& essenceFound);
    /// Moves the source to where `readPartition` finds the partition that follows this one.
    void positionSource(Partition* partition);

    /// Reads the random index pack from the end of the file, and tells whether there is one. From then on the walks
    /// jump from partition to partition.
    bool loadRIP();
    /// Adopts a pack that was built elsewhere, or returns false when there is one already.
    bool loadRIP(std::unique_ptr<Packs::RandomIndexPack> rip);
    /// Returns the random index pack, which is null until one has been loaded.
    Templates::SharedPtr<Packs::RandomIndexPack const> rip() const { return rip_; }

protected:
    /// Returns the partition at or behind an absolute offset, with nothing but whole packets before it, or null.
    Partition* readPartitionAt(std::uint64_t absoluteOffset);
    /// Returns the header partition, and throws InvalidFormat when there is none.
    Partition& requiredHeaderPartition();
    static bool hasFinalMetadata(Partition const& partition);
    /// Tells whether the partition has header metadata, and the file is not cut short before its end.
    bool hasWholeMetadata(Partition const& partition) const;

private:
    friend class Lookup;
    class IbcListener;

    /// This is the state of one search for a partition pack.
    struct Search {
        long long budget;
        bool klvLengthsFree;
        std::uint64_t skipped = 0;
        bool essenceFound = false;
        std::uint64_t lastPacketOffset = 0;
    };

    bool isLookingUp() const { return activeKLVReader_ == &availableDataReader_; }
    Partition* runSearch(Search& search);
    Partition* loadPartition(KLV::PacketHeader const& header, std::uint64_t budget);
    std::optional<std::uint64_t> skipFillBehind(Packs::PartitionPack const& pack, std::uint64_t budget);
    Partition* addPartition(std::unique_ptr<Packs::PartitionPack> pack, std::uint64_t offset,
        std::uint64_t metadataOffset, std::uint64_t maximumToSkip);
    Partition* cachedAt(std::uint64_t absoluteOffset) const;
    Partition* cachedSuccessor(Partition const& current) const;
    std::optional<std::uint64_t> knownSuccessorOffset(Partition const& partition) const;
    Partition* searchSuccessorFrom(std::uint64_t offset, Search& search);
    Partition* walkBodyToSuccessor(Partition& current);

    DataIO::RandomAccessDataSource& source_;
    Templates::SharedPtr<MetaMetadata::Dictionary> dictionary_;
    std::uint64_t maximumToSkip_;
    Partition::Flags flags_;

    KLV::Reader klvReader_;
    // During a Lookup, a source that grows is read through a view that does not wait for it.
    std::unique_ptr<AvailabilityBoundedDataSource> availableData_;
    KLV::Reader availableDataReader_;
    KLV::Reader* activeKLVReader_ = &klvReader_;

    std::vector<std::uint8_t> runInBytes_;
    mutable std::unique_ptr<DataIO::DataSource> runInSource_;
    mutable std::unique_ptr<KLV::Value> runIn_;
    std::map<std::uint64_t, std::unique_ptr<Partition>> partitions_; // The key is the absolute offset.
    Templates::SharedPtr<Packs::RandomIndexPack const> rip_;
    std::uint32_t toleratedWrongIbcCount_ = 0;
};

} // namespace Quorvel::MXFIO
