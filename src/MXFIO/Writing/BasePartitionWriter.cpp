/*
 * Composes one partition into the output chain: the pack, then the header metadata, then the index
 * table segments. The pack goes out first but states the byte counts of the two parts behind it,
 * so both are sized before it is written, and the metadata is serialized into a chain of its own.
 */
#include "BasePartitionWriter.h"

#include "MetadataArea.h"

#include <Quorvel/DataIO/ChainDataSinkAdapter.h>
#include <Quorvel/KLV/Sizes.h>
#include <Quorvel/Utils/Padding.h>

#include <algorithm>

namespace Quorvel::MXFIO {

using Packs::PartitionPack;

WrittenPartition BasePartitionWriter::writePartition(
    Metadata::PartitionMetadata& metadata, PartitionRequest const& request, DataIO::Chain& output)
{
    bool const isGenericStream = request.status == PartitionPack::GENERIC_STREAM_PARTITION;
    // A partition without header metadata is marked closed and complete whatever was asked, as it
    // holds no metadata that could be open or incomplete. Creator keeps the same rule when it
    // rewrites a pack.
    auto const status = request.writeMetadata || isGenericStream ? request.status : PartitionPack::CLOSED_COMPLETE;
    auto const pack = createPartitionPack(metadata, request, status);
    std::uint32_t const kagSize = kagSizeOf(request);

    // This comes first, so that a text which cannot be written leaves no lone pack behind. The host may shorten it and
    // repeat the unit.
    DataIO::Chain headerMetadata;
    if (request.writeMetadata && !isGenericStream) {
        MetadataArea const area(metadata, request.order, request.extraBytes, pack->kagSize());
        pack->headerByteCount(alignedSize(withSpareSpace(area.contentSize()), kagSize));
        area.write(pack->headerByteCount(), headerMetadata);
    }
    // This may end a segment and so change the index size, so it must run before that size is
    // taken.
    updateIndex();
    pack->indexByteCount(alignedSize(rawIndexByteCount(request.index), kagSize));
    pack->indexSID(pack->indexByteCount() != 0 ? indexSID() : 0);

    WrittenPartition written = writePartitionPack(pack, request, output);
    output.push_back(headerMetadata);
    if (pack->indexByteCount() != 0)
        writeIndex(request, pack->indexByteCount(), output);
    return written;
}

std::uint64_t BasePartitionWriter::withSpareSpace(std::uint64_t contentSize) const
{
    if (space_.maximum == 0)
        return contentSize + space_.spare;
    // With spare 8192 and maximum 10000, content of 5000 gets 5000 spare bytes and ends at 10000.
    // Content of 12000 gets none: the inner min makes the difference 0, where a plain unsigned
    // subtraction would wrap.
    return contentSize + std::min(space_.spare, space_.maximum - std::min(space_.maximum, contentSize));
}

void BasePartitionWriter::writeIndex(
    PartitionRequest const& request, std::uint64_t indexByteCount, DataIO::Chain& output)
{
    // The index begins on a grid line, so the grid may count from here.
    DataIO::ChainDataSinkAdapter sink(output, 0, PARTITION_BLOCK_SIZE);
    writeIndexSegments(request.index, sink);
    Utils::kagAlign(sink, kagSizeOf(request), KLV::SHORT_BER_SIZE);
    // The pack is already in the output with this count, so segments of another size would make it
    // false.
    if (sink.absoluteOffset() != indexByteCount)
        QUORVEL_THROW(Assertion, "The index table segments do not have the size that their generator has given.");
}

} // namespace Quorvel::MXFIO
