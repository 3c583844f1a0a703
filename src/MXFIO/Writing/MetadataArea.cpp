#include "MetadataArea.h"

#include <Quorvel/DataIO/ChainDataSinkAdapter.h>
#include <Quorvel/DataIO/ChainSinkDataAdapter.h>
#include <Quorvel/KLV/Sizes.h>
#include <Quorvel/MXFIO/PartitionMetadataSerializationListener.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Padding.h>

namespace Quorvel::MXFIO {

namespace {

constexpr bool WITH_DARK_SETS = true;
constexpr bool WITH_PRIMER = true;

} // namespace

std::uint64_t alignedSize(std::uint64_t size, std::uint32_t kagSize)
{
    return size + Utils::alignBytes(kagSize, size, KLV::SMALLEST_FILL_ITEM);
}

DataIO::Chain askForExtraBytes(PartitionMetadataSerializationListener* listener, std::uint64_t offset,
    Packs::PartitionPack::PartitionKind kind, Metadata::PartitionMetadata& metadata)
{
    DataIO::Chain bytes;
    if (listener) {
        listener->beforeSerialization(offset, kind, metadata);
        listener->appendExtraBytes(bytes);
    }
    return bytes;
}

MetadataArea::MetadataArea(Metadata::PartitionMetadata& metadata, Metadata::PartitionMetadata::SerializationOrder order,
    DataIO::Chain const& extraBytes, std::uint32_t kagSize)
    : metadata_(metadata),
      order_(order),
      extraBytes_(extraBytes)
{
    metadata.prefaceKAGSize(kagSize);
    metadata.generateLocalTags(); // so that neither the size nor the writing has to
    contentSize_ = metadata.serializedSize(WITH_DARK_SETS, WITH_PRIMER) + extraBytes.size();
}

void MetadataArea::write(std::uint64_t headerByteCount, DataIO::Chain& output) const
{
    // The area begins on a grid line, so the grid may count from here.
    DataIO::ChainDataSinkAdapter sink(output, 0, PARTITION_BLOCK_SIZE);
    metadata_.serialize(sink, WITH_DARK_SETS, order_, WITH_PRIMER);
    DataIO::ChainSinkDataAdapter(sink).write(extraBytes_);
    if (sink.absoluteOffset() != contentSize_)
        QUORVEL_THROW(Assertion, "The header metadata has changed its size while it was written.");
    if (headerByteCount > contentSize_)
        Utils::writeFillKLV(sink, headerByteCount - contentSize_, KLV::SHORT_BER_SIZE);
}

} // namespace Quorvel::MXFIO
