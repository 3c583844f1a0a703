#include "GenericStreamPartitionWriter.h"

#include "MetadataArea.h"

#include <Quorvel/DataIO/ChainDataSinkAdapter.h>
#include <Quorvel/KLV/Sizes.h>
#include <Quorvel/Utils/Padding.h>

#include <utility>

namespace Quorvel::MXFIO {

using Packs::PartitionPack;

WrittenPartition GenericStreamPartitionWriter::writePartition(
    Metadata::PartitionMetadata& metadata, PartitionRequest const& request, DataIO::Chain& output)
{
    QUORVEL_ENFORCE(InvalidValue, !request.writeMetadata, "(writeMetadata == false)",
        "GenericStreamPartition does not contain metadata.");
    QUORVEL_ENFORCE(
        InvalidValue, request.writeEssence, "(writeEssence == true)", "GenericStreamPartition must contain essence.");
    QUORVEL_ENFORCE(InvalidValue, request.runInSize == 0, "(runInSize == 0)",
        "GenericStreamPartition is a body partition and does not support runIn.");
    QUORVEL_ENFORCE(InvalidValue, request.kind == PartitionPack::BODY_PARTITION,
        "(partitionKind == PartitionPack::BODY_PARTITION)", "GenericStreamPartition must be a body partition.");
    return writePartitionPack(
        createPartitionPack(metadata, request, PartitionPack::GENERIC_STREAM_PARTITION), request, output);
}

void GenericStreamPartitionWriter::writeData(DataIO::Chain& output, EssencePiece& piece)
{
    std::uint64_t const start = output.size();
    exhausted_ = exhausted_ || !source_->next(output, piece.unitBoundary, piece.updater, piece.seconds);
    if (exhausted_)
        return;
    packetByteCount_ += output.size() - start;
    if (piece.unitBoundary) {
        DataIO::ChainDataSinkAdapter sink(output, std::exchange(packetByteCount_, 0), PARTITION_BLOCK_SIZE);
        Utils::kagAlign(sink, source_->kagSize(), KLV::SHORT_BER_SIZE);
    }
    exhausted_ = source_->done();
}

} // namespace Quorvel::MXFIO
