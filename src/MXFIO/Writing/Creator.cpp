/*
 * Writes the units that PullCreator composes to a sink, and later rewrites what could not be known
 * at the time. While units are pulled, the creator listens to itself and records the pack of each
 * partition and the updaters of essence values. updatePartition then composes a partition anew in
 * exactly its old room, and finishWork seeks to the places that updaters fill in. Both writing and
 * rewriting keep enough state for the host to repeat a call that has thrown.
 */
#include <Quorvel/MXFIO/Creator.h>

#include "MetadataArea.h"

#include <Quorvel/DataIO/ChainDataSinkAdapter.h>
#include <Quorvel/DataIO/ChainSinkDataAdapter.h>
#include <Quorvel/DataIO/File/FlushOrThrow.h>
#include <Quorvel/DataIO/SeekOrThrow.h>
#include <Quorvel/KLV/Sizes.h>
#include <Quorvel/Utils/Padding.h>

#include <string>

namespace Quorvel::MXFIO {

using Metadata::PartitionMetadata;
using Packs::PartitionPack;
using Templates::SharedPtr;

namespace {

// Keeps the kind of a partition when its status changes: a generic stream partition stays one
// whatever is asked, and a pack without header metadata is closed and complete.
PartitionPack::PartitionStatus effectiveStatus(PartitionPack const& pack, PartitionPack::PartitionStatus asked)
{
    if (asked == PartitionPack::GENERIC_STREAM_PARTITION || pack.isGenericStreamsPartition())
        return PartitionPack::GENERIC_STREAM_PARTITION;
    return pack.headerByteCount() == 0 ? PartitionPack::CLOSED_COMPLETE : asked;
}

} // namespace

Creator::Creator(SharedPtr<PartitionMetadata> metadata, DataIO::DataSink& sink, std::uint64_t metadataSpareSpace,
    std::uint64_t metadataMaximumSpace, OPBuilders::WrappingContext context)
    : Creator(false, std::move(metadata), sink, metadataSpareSpace, metadataMaximumSpace, context)
{
}

Creator::Creator(bool indexesAfterEssence, SharedPtr<PartitionMetadata> metadata, DataIO::DataSink& sink,
    std::uint64_t metadataSpareSpace, std::uint64_t metadataMaximumSpace, OPBuilders::WrappingContext context)
    : PullCreator(
          indexesAfterEssence, metadata, metadataSpareSpace, metadataMaximumSpace, sink.absoluteOffset(), context),
      metadata_(std::move(metadata)),
      sink_(sink)
{
    // From here on the creator hears of its own partitions and updaters, which fills
    // partitionPacks_ and patches_.
    addListener(this);
}

// Writing

template <typename StatusOrClosed>
Creator::Status Creator::pullAndWriteUnit(StatusOrClosed request)
{
    // A set statusBeforeUnit_ means that an earlier call has composed a unit but not finished
    // writing it. The repeated call then skips nextUnit, ignores its new argument and goes on with
    // the slices that are left.
    if (!statusBeforeUnit_) {
        Status const before = PullCreator::status();
        DataIO::Chain unit;
        nextUnit(request, unit);
        unwritten_ = std::move(unit);
        statusBeforeUnit_ = before;
    }
    while (!unwritten_.empty()) {
        DataIO::Slice const& slice = **unwritten_.begin();
        sink_.write(slice.data(), slice.size());
        bytesWritten_ += slice.size();
        // A slice leaves the chain after its write has returned, so a write that throws finds the
        // same slice at the front next time.
        unwritten_.pop_front();
    }
    if (PullCreator::status() == FINISHED)
        DataIO::File::flushIfFile(sink_);
    // This stays set until the flush has succeeded. If the last flush throws, the repeated call
    // finds no slices and only flushes again.
    statusBeforeUnit_.reset();
    return PullCreator::status();
}

Creator::Status Creator::writeUnit(PartitionStatus status) { return pullAndWriteUnit(status); }

Creator::Status Creator::writeUnit(bool closed) { return pullAndWriteUnit(closed); }

// While a unit is partly written, PullCreator is already one unit ahead, so the status from before
// that unit is given.
Creator::Status Creator::status() const { return statusBeforeUnit_.value_or(PullCreator::status()); }

void Creator::handlePartition(std::uint64_t offset, SharedPtr<PartitionPack> pack, std::uint64_t packByteCount)
{
    // This is read before the pack is moved away below. Each new pack overwrites the value, so the
    // latest one counts, and updatePartition puts it into every pack that it rewrites.
    footerOffset_ = pack->footerPartition();
    partitionPacks_.try_emplace(offset, PackField{std::move(pack), packByteCount});
}

void Creator::handleFutureUpdater(std::uint64_t offset, SharedPtr<FutureUpdater> updater)
{
    patches_.try_emplace(offset, Patch{std::move(updater)});
}

// Rewriting

void Creator::finishWork(DataIO::RandomAccessDataSink& sink)
{
    for (auto& [unitOffset, patch] : patches_) {
        // Bytes left over from a call that failed are written as they are, without asking the
        // updater again. An updater that is not ready is passed over and stays for a later call.
        if (patch.bytes.empty() && patch.updater->ready())
            patch.updater->update(unitOffset, patch.offset, patch.bytes);
        if (patch.bytes.empty())
            continue;
        DataIO::seekOrThrow(sink, startOffset() + patch.offset);
        DataIO::ChainSinkDataAdapter(sink).write(patch.bytes);
        DataIO::File::writeOutIfFile(sink);
        patch.bytes.clear();
    }
    DataIO::File::flushIfFile(sink);
}

bool Creator::updatePartition(std::uint64_t offset, bool closed)
{
    // The verification walks all sets, and most partitions of a long file have none.
    if (recordAt(offset).pack->headerByteCount() == 0)
        return updatePartition(offset, PartitionPack::CLOSED_COMPLETE);
    return updatePartition(offset, Metadata::verifyPartitionMetadataStatus(*metadata_, closed));
}

// Rewrites the partition where the sink stands and returns false, with nothing written, when the
// new content does not fit into the old room. The pack object in memory has its new key and footer
// offset even then.
bool Creator::updatePartition(std::uint64_t offset, PartitionStatus status)
{
    PackField const& record = recordAt(offset);
    // A file sink whose flush has failed stands behind the rewritten bytes, and the host repeats only this call.
    if (unflushedPartition_ == offset)
        dynamic_cast<DataIO::RandomAccessDataSink&>(sink_).seek(startOffset() + offset);
    checkSinkStandsAt(offset);
    PartitionPack& pack = *record.pack;
    pack.key(Packs::buildPartitionPackKey(pack.partitionKind(), effectiveStatus(pack, status)));
    pack.footerPartition(footerOffset_);

    auto const listener = getPartitionMetadataSerializationListener();
    auto const bytes = compose(record, askForExtraBytes(listener.get(), offset, pack.partitionKind(), *metadata_));
    if (!bytes)
        return false;
    // A sink that refuses this single write still stands at the partition, so the host can repeat the call.
    auto const whole = bytes->makeSlice(0, bytes->size());
    sink_.write(whole->data(), whole->size());
    unflushedPartition_ = offset;
    // A set is used so that rewriting the same partition twice counts once. With three partitions,
    // the first two rewrites only write out and the third flushes, which spares a flush for each
    // partition.
    if (PullCreator::status() == FINISHED)
        rewrittenPartitions_.insert(offset);
    if (rewrittenPartitions_.size() < partitionPacks_.size())
        DataIO::File::writeOutIfFile(sink_);
    else
        DataIO::File::flushIfFile(sink_);
    unflushedPartition_.reset();
    return true;
}

Creator::PackField const& Creator::recordAt(std::uint64_t offset) const
{
    auto const found = partitionPacks_.find(offset);
    QUORVEL_ENFORCE(InvalidValue, found != partitionPacks_.end(), "it != impl_ -> offsetPartitionPacksMap_.end ()",
        "Invalid partition offset");
    return found->second;
}

void Creator::checkSinkStandsAt(std::uint64_t offset) const
{
    // Slices of an unfinished unit still have to follow each other in the sink, and a rewrite in
    // between would tear that unit apart. An offset at or behind the next unit has not been
    // written yet.
    if (statusBeforeUnit_ || offset >= nextUnitOffset())
        QUORVEL_THROW(InvalidState, "A partition cannot be rewritten while a unit is not wholly written.");
    std::uint64_t const expected = startOffset() + offset;
    std::uint64_t const position = sink_.absoluteOffset();
    if (position != expected && position < startOffset() + bytesWritten_)
        QUORVEL_THROW(InvalidState, L"The sink stands at " + std::to_wstring(position) +
                                        L", but the partition begins at " + std::to_wstring(expected) + L".");
}

std::optional<DataIO::Chain> Creator::compose(PackField const& record, DataIO::Chain const& extraBytes) const
{
    PartitionPack const& pack = *record.pack;
    std::uint64_t const packSize = pack.serializedSize();
    // The pack must fill its old room exactly or leave a gap that a fill item can cover. If 512
    // bytes were written and the pack now takes 500, the 12 bytes left cannot hold even the
    // 16-byte key of a fill item, so nothing is composed.
    if (packSize > record.packByteCount || !KLV::canBeFilled(record.packByteCount - packSize))
        return std::nullopt;

    DataIO::Chain bytes;
    DataIO::ChainDataSinkAdapter sink(bytes, 0, record.packByteCount);
    pack.serialize(sink);
    if (packSize != record.packByteCount)
        Utils::writeFillKLV(sink, record.packByteCount - packSize, KLV::SHORT_BER_SIZE);

    if (pack.headerByteCount() != 0) {
        MetadataArea const area(*metadata_, serializationOrder(), extraBytes, pack.kagSize());
        // headerByteCount is the room reserved when the partition was first written and must not
        // grow, since the index and essence follow directly. With a KAG of 512 and room for 8192,
        // content of 5000 takes 5120 and fits, while 10000 takes 10240 and does not.
        if (alignedSize(area.contentSize(), pack.kagSize()) > pack.headerByteCount())
            return std::nullopt;
        area.write(pack.headerByteCount(), bytes);
    }
    return bytes;
}

} // namespace Quorvel::MXFIO
