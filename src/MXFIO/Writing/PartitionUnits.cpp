#include "PartitionUnits.h"

#include "MetadataArea.h"

#include <Quorvel/DataIO/ChainDataSinkAdapter.h>

namespace Quorvel::MXFIO {

using Packs::PartitionPack;

void PartitionUnits::writeHeaderPartition(AbstractPartitionWriter& writer, bool withEssence, CreatorUnit const& unit)
{
    bool const withIndex = settings_.headerPartitionHasIndex && !settings_.createSeparatePartitionsForIndex;
    writePartition(writer,
        {.kind = PartitionPack::HEADER_PARTITION,
            .writeMetadata = true,
            .index = withIndex ? IndexSelection::BODY_SEGMENTS : IndexSelection::NONE,
            .writeEssence = withEssence,
            .runInSize = settings_.runInKagAligned ? settings_.startOffset : 0},
        withEssence ? writer.bodySID() : 0, unit);
}

void PartitionUnits::writeBodyPartition(AbstractPartitionWriter& writer, bool withEssence, CreatorUnit const& unit)
{
    bool const withIndex =
        settings_.indexTableIsOnNextBodyPartition ? bodyPartitionWritten_ : !settings_.createSeparatePartitionsForIndex;
    writePartition(writer,
        {.writeMetadata = isRepetitionDue(),
            .index = withIndex ? IndexSelection::BODY_SEGMENTS : IndexSelection::NONE,
            .writeEssence = withEssence},
        writer.bodySID(), unit);
    bodyPartitionWritten_ = true;
}

void PartitionUnits::writeIndexPartition(AbstractPartitionWriter& writer, IndexSelection index, CreatorUnit const& unit)
{
    writePartition(writer, {.writeMetadata = isRepetitionDue(), .index = index}, 0, unit);
}

void PartitionUnits::writeFooterPartition(AbstractPartitionWriter& writer, CreatorUnit const& unit)
{
    writer.kagSize(settings_.footerKAGSize);
    writePartition(writer,
        {.kind = PartitionPack::FOOTER_PARTITION,
            .writeMetadata = settings_.footerHasMetadata,
            .index = IndexSelection::FOOTER_SEGMENTS},
        0, unit);
}

void PartitionUnits::writeRIP(CreatorUnit const& unit) const
{
    if (!settings_.writeRIP)
        return;
    DataIO::ChainDataSinkAdapter sink(unit.output(), 0, randomIndexPack_.serializedSize());
    randomIndexPack_.serialize(sink);
}

void PartitionUnits::writePartition(
    AbstractPartitionWriter& writer, PartitionRequest request, std::uint32_t listedSID, CreatorUnit const& unit)
{
    std::uint64_t const offset = unit.offset();
    request.status = unit.status();
    request.thisPartition = offset;
    request.previousPartition = previousPartition_;
    request.order = settings_.serializationOrder;
    request.extraBytes =
        askForExtraBytes(settings_.serializationListener.get(), offset, request.kind, *settings_.metadata);
    WrittenPartition const written = writer.writePartition(*settings_.metadata, request, unit.output());

    randomIndexPack_.add(listedSID, offset);
    previousPartition_ = offset;
    sinceRepetition_ = request.writeMetadata ? 0 : sinceRepetition_ + 1;
    // The set is copied, since a listener may remove itself.
    for (CreatorListener* const listener : std::set(settings_.listeners))
        listener->handlePartition(offset, written.pack, written.packByteCount);
}

bool PartitionUnits::isRepetitionDue() const
{
    std::uint32_t const period = settings_.metadataRepetitionPeriod;
    return period != 0 && sinceRepetition_ + 1 >= period;
}

} // namespace Quorvel::MXFIO
