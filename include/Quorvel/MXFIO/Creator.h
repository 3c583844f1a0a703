#pragma once

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/MXFIO/PullCreator.h>

#include <cstdint>
#include <map>
#include <optional>
#include <set>

namespace Quorvel::MXFIO {

/// Writes an MXF file to a data sink, which must outlive it, and records what must be rewritten to close the file:
///
///     while (creator.status() != Creator::BEFORE_FOOTER)
///         creator.writeUnit(false);
///     builder.update();        // Now the material package gets its durations.
///     creator.writeUnit(true); // This writes the footer.
///     creator.finishWork(sink);
///     for (auto const& [offset, record] : creator.partitionPacks()) {
///         sink.seek(creator.startOffset() + offset);
///         if (!creator.updatePartition(offset, true))
///             ...              // The header metadata has outgrown its spare space.
///     }
///
/// A FileDataSink hands each rewriting to the system at once, so that it throws when the disk is full. A file server is
/// asked whether it keeps all bytes behind the footer, by `finishWork`, and once every partition has been rewritten.
/// **A host that rewrites only some of them ends with `flush()`** and looks at its result.
class Creator : public PullCreator, private CreatorListener {
public:
    /// The record of a partition that has been written.
    struct PackField {
        /// This is the pack that `updatePartition` changes and writes.
        Templates::SharedPtr<Packs::PartitionPack> pack;
        /// This is the size of the pack with the fill item behind it.
        std::uint64_t packByteCount;
    };
    /// The key is the offset of a partition from the first byte of the header partition pack.
    using PartitionPacks = std::map<std::uint64_t, PackField>;

    /// The header partition begins where the sink stands now. The other arguments are those of PullCreator.
    Creator(Templates::SharedPtr<Metadata::PartitionMetadata> metadata, DataIO::DataSink& sink,
        std::uint64_t metadataSpareSpace, std::uint64_t metadataMaximumSpace, OPBuilders::WrappingContext context);
    Creator(bool indexesAfterEssence, Templates::SharedPtr<Metadata::PartitionMetadata> metadata,
        DataIO::DataSink& sink, std::uint64_t metadataSpareSpace, std::uint64_t metadataMaximumSpace,
        OPBuilders::WrappingContext context);

    /// These write what `nextUnit` gives, and return the status behind it. When the sink throws, the status stays as it
    /// was, and the next call writes just the rest of that unit: a host may free space on the disk and go on. On NFS a
    /// FileDataSink throws again, as FileDataSink.h explains.
    Status writeUnit(PartitionStatus status);
    virtual Status writeUnit(bool closed);
    Status status() const override;

    /// Writes the bytes that are known only at the end, such as the length of a clip-wrapped KLV, into the same file.
    /// This is for the time after the footer, as it leaves the sink behind the last of them, amid the essence.
    /// Throws IOError when the sink does not reach their position. A call after a failure writes what is left.
    void finishWork(DataIO::RandomAccessDataSink& sink);

    PartitionPacks& partitionPacks() { return partitionPacks_; }
    PartitionPacks const& partitionPacks() const { return partitionPacks_; }

    /// Rewrites the pack of a partition with the status and the offset of the footer, and its header metadata as that
    /// is now. **The host first moves the sink to `startOffset() + offset`**, and back to the end before another unit.
    /// A partition without header metadata becomes closed and complete, and one of a generic stream keeps its status.
    ///
    /// Returns false, and writes nothing, when the header metadata or the pack has outgrown its space. Throws
    /// InvalidValue for an offset that is not recorded, or when 1 to 19 bytes of the space would be left. Throws
    /// InvalidState when the sink stands at another place among the bytes written, or a unit is not written yet.
    /// When the sink throws, the host may repeat the call.
    bool updatePartition(std::uint64_t offset, PartitionStatus status);
    /// Does the same, but the partition is complete when the header metadata is, and closed when `closed` is true and
    /// no required property is missing.
    bool updatePartition(std::uint64_t offset, bool closed);

private:
    /// An updater gives its bytes only once, so they are kept until they are written.
    struct Patch {
        Templates::SharedPtr<FutureUpdater> updater;
        unsigned long long offset = 0;
        DataIO::Chain bytes = {};
    };

    void handlePartition(
        std::uint64_t offset, Templates::SharedPtr<Packs::PartitionPack> pack, std::uint64_t packByteCount) override;
    void handleFutureUpdater(std::uint64_t offset, Templates::SharedPtr<FutureUpdater> updater) override;

    template <typename StatusOrClosed>
    Status pullAndWriteUnit(StatusOrClosed request);
    PackField const& recordAt(std::uint64_t offset) const;
    void checkSinkStandsAt(std::uint64_t offset) const;
    /// Returns the new bytes of a partition up to the end of its header metadata, or nothing when they do not fit.
    std::optional<DataIO::Chain> compose(PackField const& record, DataIO::Chain const& extraBytes) const;

    Templates::SharedPtr<Metadata::PartitionMetadata> metadata_;
    DataIO::DataSink& sink_;
    std::uint64_t bytesWritten_ = 0;
    DataIO::Chain unwritten_;
    std::optional<Status> statusBeforeUnit_; // This has a value while a unit is not wholly in the sink.
    PartitionPacks partitionPacks_;
    std::uint64_t footerOffset_ = 0;
    std::optional<std::uint64_t> unflushedPartition_; // The last rewriting of this one has not reached the file.
    std::set<std::uint64_t> rewrittenPartitions_;     // Once all are in here, any rewriting may be the host's last.
    std::map<std::uint64_t, Patch> patches_;
};

} // namespace Quorvel::MXFIO
