#include "PartitionWriter.h"

#include <Quorvel/Metadata/NewSets.h>
#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Metadata/Structural/ContentStorage.h>
#include <Quorvel/Metadata/Structural/EssenceContainerData.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

namespace Quorvel::MXFIO {

using namespace Metadata::Structural;
using Seconds = Templates::Rational<long long>;

namespace {

EssenceContainerData* findListed(
    ContentStorage const& storage, SourcePackage const* package, EssenceContainerDataSets const& taken)
{
    Types::UMID32 const* const packageUID = package ? package->packageUID() : nullptr;
    for (unsigned int i = 0; packageUID && i < storage.essenceContainerDataCount(); ++i) {
        EssenceContainerData* const data = storage.essenceContainerData(i);
        Types::UMID32 const* const linkedUID = data ? data->linkedPackageUID() : nullptr;
        if (linkedUID && *linkedUID == *packageUID && !taken.contains(data))
            return data;
    }
    return nullptr;
}

} // namespace

PartitionWriter::PartitionWriter(ContainerSetup setup, std::uint32_t bodySID, std::uint32_t indexSID,
    OPBuilders::WrappingContext context, MetadataSpace const& space)
    : BasePartitionWriter(context, space),
      setup_(std::move(setup)),
      bodySID_(bodySID),
      indexSID_(indexSID),
      essenceKAGSize_(setup_.source->kagSize())
{
    generator().indexSID(indexSID);
    generator().bodySID(bodySID);
    generator().indexStrategies(setup_.headerAndBody, setup_.footer, setup_.segmentType);
}

IndexTableGenerator& PartitionWriter::generator() const
{
    IndexTableGenerator* const generator = setup_.source->indexTableGenerator();
    QUORVEL_ENFORCE(InvalidState, generator, "indexGenerator_ != 0",
        "GenericContainer::Source does not contain a valid IndexTableGenerator.");
    return *generator;
}

std::uint32_t PartitionWriter::kagSizeOf(PartitionRequest const& request) const
{
    bool const isFooter = request.kind == Packs::PartitionPack::FOOTER_PARTITION;
    return isFooter ? BasePartitionWriter::kagSizeOf(request) : essenceKAGSize_;
}

void PartitionWriter::writeData(DataIO::Chain& output, EssencePiece& piece)
{
    DataIO::Chain essence;
    while (essence.empty() && !exhausted_ && !finalized_) {
        Seconds seconds;
        exhausted_ = !setup_.source->next(essence, piece.unitBoundary, piece.updater, seconds) && essence.empty();
        piece.seconds = piece.seconds + seconds;
    }
    // A piece counts as one edit unit, whatever the source says about it.
    if (auto const& rate = setup_.source->packageRate(); rate.numerator() != 0)
        piece.seconds = Seconds(rate.denominator(), rate.numerator());

    bodyOffset_ += essence.size();
    indexIsWritten_ = indexIsWritten_ && essence.empty();
    if (setup_.external)
        piece.updater.reset(); // The bytes that it would patch are not in the file.
    else
        output.push_back(essence);
}

std::uint64_t PartitionWriter::rawIndexByteCount(IndexSelection selection) const
{
    if (selection == IndexSelection::NONE)
        return 0;
    return generator().rawIndexByteCount(selection == IndexSelection::FOOTER_SEGMENTS);
}

void PartitionWriter::writeIndexSegments(IndexSelection selection, DataIO::DataSink& sink)
{
    generator().writeIndexSegments(selection == IndexSelection::FOOTER_SEGMENTS, sink);
    indexIsWritten_ = true;
}

IndexSelection PartitionWriter::unwrittenIndex() const
{
    auto const selection =
        setup_.headerAndBody == INDEX_NONE ? IndexSelection::FOOTER_SEGMENTS : IndexSelection::BODY_SEGMENTS;
    return !indexIsWritten_ && hasIndexSegments(selection) ? selection : IndexSelection::NONE;
}

void PartitionWriter::updateEssenceContainerData(
    Metadata::PartitionMetadata& metadata, ContentStorage& storage, EssenceContainerDataSets& taken)
{
    if (setup_.external || hasEssenceContainerData_)
        return;
    SourcePackage const* const package = setup_.source->sourcePackage();
    // Without its package, a container cannot be told from those that the host has listed.
    if (!package && storage.essenceContainerDataCount() > taken.size())
        return;
    Metadata::NewSets sets(metadata);
    EssenceContainerData* data = findListed(storage, package, taken);
    if (!data) {
        data = &sets.create<EssenceContainerData>(StructuralMetadataKeys::essenceContainerData());
        data->linkedPackage(package);
        storage.appendEssenceContainerData(data);
    }
    setProperty(*data, &EssenceContainerData::bodySID, bodySID_);
    setProperty(*data, &EssenceContainerData::indexSID, indexSID_);
    sets.keep();
    taken.insert(data);
    hasEssenceContainerData_ = true;
}

void PartitionWriter::finalizeEssenceMetadata()
{
    if (!finalized_)
        setup_.source->finalize();
    finalized_ = true;
}

} // namespace Quorvel::MXFIO
