/*
 * Builds the partition pack of a stream and writes it with the fill item that takes it to the
 * grid. Derived writers supply the stream's numbers, offset and grid, and can complete the pack
 * between the two steps, because nothing is serialized before writePartitionPack.
 */
#include "AbstractPartitionWriter.h"

#include "MetadataArea.h"

#include <Quorvel/DataIO/ChainDataSinkAdapter.h>
#include <Quorvel/KLV/Sizes.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Types/Collection.h>
#include <Quorvel/Utils/Padding.h>

namespace Quorvel::MXFIO {

using Packs::PartitionPack;
using Templates::SharedPtr;

SharedPtr<PartitionPack> AbstractPartitionWriter::createPartitionPack(Metadata::PartitionMetadata const& metadata,
    PartitionRequest const& request, PartitionPack::PartitionStatus status) const
{
    Types::UniversalLabel const* const pattern = Metadata::Structural::operationalPattern(metadata);
    if (!pattern)
        QUORVEL_THROW(InvalidFormat, "The Preface has no OperationalPattern.");

    // A KAGSize counts from the partition, so it cannot describe a grid that begins with the run-in.
    std::uint32_t const kagSize = request.runInSize == 0 ? kagSizeOf(request) : 0;
    SharedPtr<PartitionPack> pack(
        new PartitionPack(Packs::buildPartitionPackKey(request.kind, status), kagSize, request.thisPartition,
            request.writeEssence ? bodyOffset() : 0, *pattern, Metadata::Structural::essenceContainers(metadata)));
    pack->majorVersion(context_.majorVersion);
    pack->minorVersion(context_.minorVersion);
    pack->previousPartition(request.previousPartition);
    // Only a footer knows its own place at this point, and any other partition gets 0.
    pack->footerPartition(request.kind == PartitionPack::FOOTER_PARTITION ? request.thisPartition : 0);
    pack->bodySID(request.writeEssence ? bodySID() : 0);
    return pack;
}

WrittenPartition AbstractPartitionWriter::writePartitionPack(
    SharedPtr<PartitionPack> pack, PartitionRequest const& request, DataIO::Chain& output)
{
    // The sink starts counting at the run-in, so the fill is measured on a grid that includes it.
    DataIO::ChainDataSinkAdapter sink(output, request.runInSize, PARTITION_BLOCK_SIZE);
    pack->serialize(sink);
    Utils::kagAlign(sink, kagSizeOf(request), KLV::SHORT_BER_SIZE);
    // Without this isComplete would stay false, even for a stream that has no essence.
    hasPartition_ = true;
    // The run-in is taken off again: with 100 bytes of it and the sink at 612, the pack and its
    // fill have 512.
    return {std::move(pack), sink.absoluteOffset() - request.runInSize};
}

} // namespace Quorvel::MXFIO
