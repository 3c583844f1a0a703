#pragma once

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/MXFIO/FutureUpdater.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/OPBuilders/WrappingContext.h>
#include <Quorvel/Packs/PartitionPack.h>
#include <Quorvel/Templates/Rational.h>

#include <cstdint>
#include <set>

namespace Quorvel::Metadata::Structural {
class ContentStorage;
class EssenceContainerData;
} // namespace Quorvel::Metadata::Structural

namespace Quorvel::MXFIO {

/// Says which of a stream's index table segments a partition gets: none, those that its setting for the header and the
/// body gives, or those that its setting for the footer gives.
enum class IndexSelection { NONE, BODY_SEGMENTS, FOOTER_SEGMENTS };

/// Says what a partition is to hold.
struct PartitionRequest {
    Packs::PartitionPack::PartitionKind kind = Packs::PartitionPack::BODY_PARTITION;
    /// The partition gets this status only when it has header metadata.
    Packs::PartitionPack::PartitionStatus status = Packs::PartitionPack::OPEN_INCOMPLETE;
    bool writeMetadata = false;
    IndexSelection index = IndexSelection::NONE;
    bool writeEssence = false;
    /// So many bytes stand before the partition on its grid.
    std::uint64_t runInSize = 0;
    std::uint64_t thisPartition = 0;
    std::uint64_t previousPartition = 0;
    Metadata::PartitionMetadata::SerializationOrder order = Metadata::PartitionMetadata::KeyOrder;
    /// The host wants these bytes behind the sets of the header metadata.
    DataIO::Chain extraBytes = {};
};

struct WrittenPartition {
    Templates::SharedPtr<Packs::PartitionPack> pack;
    /// This is the size of the pack with the fill item behind it.
    std::uint64_t packByteCount;
};

/// What a stream says about a piece of its essence.
struct EssencePiece {
    /// A partition may end behind the piece.
    bool unitBoundary = true;
    Templates::SharedPtr<FutureUpdater> updater = {};
    Templates::Rational<long long> seconds = {};
};

using EssenceContainerDataSets = std::set<Metadata::Structural::EssenceContainerData const*>;

/// Turns the partitions and the essence of one stream into bytes. This class writes the partition packs, and answers
/// for a stream without essence or an index.
class AbstractPartitionWriter {
public:
    QUORVEL_CLASS_ALLOCATION;

    explicit AbstractPartitionWriter(OPBuilders::WrappingContext context) : context_(context) {}
    AbstractPartitionWriter(AbstractPartitionWriter const&) = delete;
    AbstractPartitionWriter& operator=(AbstractPartitionWriter const&) = delete;
    virtual ~AbstractPartitionWriter() = default;

    virtual std::uint32_t bodySID() const { return 0; }
    virtual std::uint32_t indexSID() const { return 0; }
    /// Sets the grid of the partitions that do not take theirs from an essence container.
    void kagSize(std::uint32_t size) { kagSize_ = size; }

    /// Appends a partition up to where its essence begins.
    virtual WrittenPartition writePartition(
        Metadata::PartitionMetadata& metadata, PartitionRequest const& request, DataIO::Chain& output) = 0;
    /// Appends the next piece of essence, if there is one.
    virtual void writeData(DataIO::Chain&, EssencePiece&) {}
    /// Tells whether the stream has had a partition and its essence has ended.
    bool isComplete() const { return hasPartition_ && essenceHasEnded(); }

    virtual bool hasIndexSegments(IndexSelection) const { return false; }
    /// Tells whether the stream's index is meant for the footer.
    virtual bool indexesAfterEndOfEssence() const { return false; }
    /// Returns the selection that has the segments which stand in no partition yet.
    virtual IndexSelection unwrittenIndex() const { return IndexSelection::NONE; }

    /// Lets the content storage list where the stream's essence is. A set that it has for the package is used, unless
    /// another stream has taken that.
    virtual void updateEssenceContainerData(
        Metadata::PartitionMetadata&, Metadata::Structural::ContentStorage&, EssenceContainerDataSets& /*taken*/)
    {
    }
    /// Lets the source complete its descriptors and durations, unless it has done so.
    virtual void finalizeEssenceMetadata() {}

protected:
    virtual bool essenceHasEnded() const { return true; }
    /// Returns the number of essence bytes so far.
    virtual std::uint64_t bodyOffset() const { return 0; }
    virtual std::uint32_t kagSizeOf(PartitionRequest const&) const { return kagSize_; }

    /// Makes a pack that announces neither header metadata nor an index. Throws InvalidFormat when the Preface has no
    /// operational pattern.
    Templates::SharedPtr<Packs::PartitionPack> createPartitionPack(Metadata::PartitionMetadata const& metadata,
        PartitionRequest const& request, Packs::PartitionPack::PartitionStatus status) const;
    /// Appends the pack and the fill item up to the grid.
    WrittenPartition writePartitionPack(
        Templates::SharedPtr<Packs::PartitionPack> pack, PartitionRequest const& request, DataIO::Chain& output);

private:
    OPBuilders::WrappingContext context_;
    std::uint32_t kagSize_ = 1;
    bool hasPartition_ = false;
};

} // namespace Quorvel::MXFIO
