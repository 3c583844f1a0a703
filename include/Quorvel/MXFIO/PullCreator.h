#pragma once

#include <Quorvel/GenericContainer/Source.h>
#include <Quorvel/GenericStream/Source.h>
#include <Quorvel/MXFIO/AbstractSIDGenerator.h>
#include <Quorvel/MXFIO/CreatorListener.h>
#include <Quorvel/MXFIO/PartitionMetadataSerializationListener.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/OPBuilders/WrappingContext.h>

#include <cstdint>
#include <memory>
#include <vector>

namespace Quorvel::MXFIO {

class CreatorStateMachine;
class CreatorStreams;
struct CreatorSettings;

/// Produces an MXF file unit by unit from header metadata and the streams that the host adds, which it owns. A unit is
/// the start of a partition, a piece of essence, or the footer; the host writes its bytes wherever it wants. `Creator`
/// does that for a data sink, and can close the file afterwards.
///
/// Settings and streams are complete before the first unit. The streams are written in the order of their BodySIDs.
class PullCreator {
public:
    QUORVEL_CLASS_ALLOCATION;

    using PartitionStatus = Packs::PartitionPack::PartitionStatus;
    using SerializationOrder = Metadata::PartitionMetadata::SerializationOrder;

    /// Says what the next unit does.
    enum Status : std::uint32_t {
        /// It writes the header partition.
        BEFORE_HEADER,
        /// It pulls a piece of external essence and drops it.
        EXTERNAL_ESSENCE,
        /// It writes a piece of essence or starts a body partition.
        AFTER_HEADER,
        /// It writes the footer and the random index pack. The essence has ended, so now is the time for the builder's
        /// `update()`.
        BEFORE_FOOTER,
        FINISHED,
    };

    /// The two sizes are those of `metadataSpareSpace` and `metadataMaximumSpace`. `startOffset` is the length of the
    /// run-in that the host puts before the header partition.
    PullCreator(Templates::SharedPtr<Metadata::PartitionMetadata> metadata, std::uint64_t metadataSpareSpace,
        std::uint64_t metadataMaximumSpace, std::uint64_t startOffset, OPBuilders::WrappingContext context);
    /// With `indexesAfterEssence`, streams take turns only where a partition is cut anyway, and with separate index
    /// partitions each stream's index follows its essence before the next stream begins.
    PullCreator(bool indexesAfterEssence, Templates::SharedPtr<Metadata::PartitionMetadata> metadata,
        std::uint64_t metadataSpareSpace, std::uint64_t metadataMaximumSpace, std::uint64_t startOffset,
        OPBuilders::WrappingContext context);
    virtual ~PullCreator();

    // Streams. These throw InvalidValue for a BodySID or an IndexSID that is 0 or in use.

    /// Adds an essence container and returns its BodySID. The two generations say which index table segments the header
    /// and body partitions get, and which the footer. External essence is only pulled, so that its descriptors and
    /// durations become known; it has the BodySID 0. Throws InvalidState for a source without an index table generator.
    virtual std::uint32_t addEssenceContainer(std::unique_ptr<GenericContainer::Source> source,
        IndexTableGeneration headerAndBody, IndexTableGeneration footer, bool external,
        IndexTableSegmentType segmentType);
    /// Replaces the stream with that BodySID, or adds the container when there is none, and returns the BodySID. A
    /// substitute that is external keeps its partitions, but its essence is not written.
    std::uint32_t substituteEssenceContainer(std::uint32_t bodySID, std::unique_ptr<GenericContainer::Source> source,
        IndexTableGeneration headerAndBody, IndexTableGeneration footer, bool external,
        IndexTableSegmentType segmentType);
    /// Adds a generic stream (SMPTE ST 410) and returns its BodySID. Its partitions cannot repeat the header metadata:
    /// the unit on which a repetition falls throws InvalidValue, until the host calls `metadataRepetitionPeriod` again
    /// with another number than 1.
    std::uint32_t addGenericStream(std::unique_ptr<GenericStream::Source> source, std::uint32_t kagSize);
    /// Returns the essence containers that have a BodySID, in that order. The creator owns them, and destroys each when
    /// its essence has been written.
    std::vector<GenericContainer::Source*> creatorSources() const;

    /// Replaces the generator of the stream IDs. Throws InvalidType for null.
    void sidGenerator(std::unique_ptr<AbstractSIDGenerator> generator);
    AbstractSIDGenerator* sidGenerator();

    // Header metadata

    /// Reserves bytes behind the header metadata, so that it may grow before it is rewritten. The spare space ends
    /// where the header metadata reaches the maximum, unless that is 0. Both apply to the containers added afterwards.
    /// A gap of 1 to 19 bytes cannot hold a fill item, so its partition throws InvalidValue.
    void metadataSpareSpace(std::uint64_t bytes);
    void metadataMaximumSpace(std::uint64_t bytes);
    /// Lets every n-th partition behind the header repeat the header metadata. The default is 0, for none.
    void metadataRepetitionPeriod(std::uint32_t partitions);
    /// The default is true.
    void footerHasMetadata(bool has);
    void serializationOrder(SerializationOrder order);
    SerializationOrder serializationOrder() const;
    void setPartitionMetadataSerializationListener(
        Templates::SharedPtr<PartitionMetadataSerializationListener> listener);
    Templates::SharedPtr<PartitionMetadataSerializationListener> getPartitionMetadataSerializationListener() const;

    // Partitions. They are cut whatever the GOP structure, but never inside a KLV.

    /// Lets the essence of the first stream begin in the header partition, which is the default.
    void headerPartitionHasEssence(bool has);
    /// These start a new body partition after so many edit units or seconds. The default is 0, for no limit.
    void masterEditUnitsPerPartition(std::uint32_t editUnits);
    void masterSecondsPerPartition(Templates::Rational<long long> const& seconds);
    /// Lets the streams take turns of so many seconds. The default is 0, for one stream after the other.
    void partitionMultiplexPeriod(Templates::Rational<long long> const& seconds);
    /// Lets a random index pack end the file, which is the default.
    void writeRIP(bool write);

    // The KLV alignment grid. A partition of an essence container has the grid of its source.

    /// Sets the grid of the footer, and of a header partition that belongs to no container. The default is 1.
    void nonEssenceKAGSize(std::uint32_t kagSize);
    /// Sets the grid of the footer alone.
    void footerKagAlignSize(std::uint32_t kagSize);
    /// Lets the grid of the header partition begin with the run-in. Its pack then has the KAGSize 0.
    void runInKagAligned(bool aligned);
    bool runInKagAligned() const;
    /// Returns the length of the run-in, which a position in the file has in addition to an offset.
    std::uint64_t startOffset() const;

    // Index tables. Only `headerPartitionHasIndex` is on by default.

    /// Lets the header partition have the segments that are known by then, unless they have partitions of their own.
    void headerPartitionHasIndex(bool has);
    bool headerPartitionHasIndex() const;
    /// Lets the header partition have the first container's index and grid even when it has no essence.
    void useFirstContainerForIndexTableGenerationOnHeader(bool use);
    bool useFirstContainerForIndexTableGenerationOnHeader() const;
    /// Puts pending segments into a partition of their own, before the next body partition.
    void createSeparatePartitionsForIndex(bool separate);
    bool createSeparatePartitionsForIndex() const;
    /// Lets each body partition but the first, and an index partition before the footer, have the pending segments.
    void indexTableIsOnNextBodyPartition(bool onNext);
    bool indexTableIsOnNextBodyPartition() const;
    /// Gives a stream whose index goes into the footer an index partition behind the essence too, when a partition was
    /// cut during its last turn.
    void indexSerializedBeforeFooter(bool before);
    bool indexSerializedBeforeFooter() const;
    /// Gives it that partition in any case.
    void forceIndexSerializedBeforeFooter(bool force);

    // Writing

    /// The creator does not own a listener, and tells it of each event once, however often it is added.
    void addListener(CreatorListener* listener);
    void removeListener(CreatorListener* listener);

    /// Appends the next unit, which may have no bytes, and returns the status behind it. A partition with header
    /// metadata gets the status given, and any other is closed and complete.
    ///
    /// Throws Assertion when the file is finished. When header metadata cannot be written, such as a text of more than
    /// 32,766 letters, the host may mend them and repeat the call. After a failure that has appended bytes the file
    /// cannot go on, and every further call throws InvalidState.
    Status nextUnit(PartitionStatus status, DataIO::Chain& output);
    /// Does the same, but the header and the footer are complete when the header metadata is, and closed when `closed`
    /// is true and no required property is missing. Repeated header metadata counts as incomplete.
    Status nextUnit(bool closed, DataIO::Chain& output);
    virtual Status status() const;

protected:
    /// Returns the offset at which the next unit begins.
    std::uint64_t nextUnitOffset() const;

private:
    std::unique_ptr<CreatorSettings> settings_;
    std::unique_ptr<CreatorStreams> streams_;
    std::unique_ptr<CreatorStateMachine> stateMachine_;
};

} // namespace Quorvel::MXFIO
