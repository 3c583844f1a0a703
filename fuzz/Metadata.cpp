/*
 * Loads MXF header metadata and writes it again, and separately loads a binary dictionary. The
 * first target collects metadata sets from the KLV packets, checks the result and serialises it
 * once per key order, comparing the bytes written with the size announced. The dictionary target
 * only loads, and its result is dropped.
 */
#include "Target.h"

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Packs/PrimerPack.h>
#include <Support/StandardDictionary.h>

#include <cstdlib>

namespace Quorvel::Fuzzing {

namespace {

using Metadata::PartitionMetadata;

/// Loads the sets that follow the first primer pack. The result is null when there is none.
std::unique_ptr<PartitionMetadata> loadHeaderMetadata(Input input)
{
    DataIO::BorrowedDataSource source(input);
    KLV::Reader reader(source);
    std::unique_ptr<PartitionMetadata> metadata;
    while (!source.endOfStream()) {
        std::uint64_t skipped = 0;
        auto const packet = reader.nextKLV(skipped, 0);
        // Until a primer pack turns up, other packets are passed over, even partition packs, since
        // one normally stands before the primer. Afterwards the next partition pack ends the loop,
        // so sets of later partitions are not mixed in.
        if (!metadata && Packs::isPrimerPack(packet->key()))
            metadata = std::make_unique<PartitionMetadata>(std::make_unique<Metadata::PartitionDictionary>(
                Tests::standardDictionary(), std::make_unique<Packs::PrimerPack>(*packet)));
        else if (metadata && Packs::isPartitionPack(packet->key()))
            break;
        else if (metadata && KLV::isMetadataSet(packet->key()))
            metadata->load(*packet);
    }
    return metadata;
}

void rewriteHeaderMetadata(Input input)
{
    auto const metadata = loadHeaderMetadata(input);
    if (!metadata)
        return;
    verifyPartitionMetadataStatus(*metadata, true);
    for (auto const order : {PartitionMetadata::KeyOrder, PartitionMetadata::MaterialPackageFirst}) {
        DataIO::Memory::MemoryDataSink sink;
        metadata->serialize(sink, true, order, true);
        // serializedSize takes no order, so both orders must yield the same size. A library
        // exception would pass for a refused input, but abort cannot be caught.
        if (sink.serializedSize() != metadata->serializedSize(true, true))
            std::abort(); // A writer that believed this size would write false offsets.
    }
}

void loadDictionary(Input input)
{
    DataIO::BorrowedDataSource source(input);
    MetaMetadata::Dictionary dictionary;
    MetaMetadata::Loading::BinaryLoader().load(source, dictionary);
}

Target const headerMetadata("header-metadata", "tests/data/opatom-pcm.mxf", rewriteHeaderMetadata);
Target const binaryDictionary("binary-dictionary", "build/dictionary/mxf.bin", loadDictionary);

} // namespace

} // namespace Quorvel::Fuzzing
