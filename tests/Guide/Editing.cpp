#include "Editing.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/MXFIO/Reader.h>
#include <Quorvel/Utils/Padding.h>

#include <algorithm>
#include <map>

bool edit(wchar_t const* path, Dictionary const& dictionary, Change const& change)
{
    DataIO::File::FileDataSource file(path, -1);
    MXFIO::Reader reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    reader.loadRIP(); // This tells where the partitions are, so that the essence need not be walked through.
    constexpr std::uint64_t SMALLEST_FILL = 20;

    // Every copy is made in memory first, so that nothing is written unless all fit.
    std::map<std::uint64_t, DataIO::Memory::MemoryDataSink> copies; // by their places in the file
    for (auto* partition = reader.headerPartition(); partition; partition = reader.nextPartition(partition)) {
        auto const metadata = partition->metadata();
        if (!metadata)
            continue;
        change(metadata);

        // The primer pack gets the properties that the sets have. With `true`, `serialize` would add all that they may
        // have, for which other programs leave no room.
        Metadata::PartitionDictionary& tags = *metadata->partitionDictionary();
        for (auto const& [key, set] : *metadata)
            for (auto const& [label, element] : *set)
                if (!element->empty())
                    tags.findOrGenerate(label);

        std::uint64_t const start = partition->metadataAbsoluteOffset();
        std::uint64_t const room = partition->indexTableAbsoluteOffset() - start;
        auto& copy = copies[start];
        tags.primer()->serialize(copy);
        metadata->serialize(copy, true, Metadata::PartitionMetadata::ForwardReferencesDepthFirst, false);
        if (copy.serializedSize() + SMALLEST_FILL > room)
            return false;
        Utils::writeFillKLV(copy, room - copy.serializedSize(), 4);
    }

    DataIO::File::FileDataSink sink(path, true, -1); // With true the file keeps its bytes.
    for (auto const& [start, copy] : copies) {
        sink.seek(start);
        sink.write(copy.rawBuffer(), copy.serializedSize());
    }
    if (!sink.flush())
        throw std::runtime_error("The file cannot be written.");
    return !copies.empty();
}

void copyWithRoom(wchar_t const* input, wchar_t const* output, Dictionary const& dictionary)
{
    constexpr std::uint64_t ROOM = 64 * 1024; // for each copy of the header metadata
    DataIO::File::FileDataSource file(input, -1);
    MXFIO::Reader reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    std::uint64_t const end = file.remaining() - (reader.loadRIP() ? reader.rip()->serializedSize() : 0);

    // The partitions tell each other's places, which are other ones in the copy.
    std::vector<MXFIO::Partition const*> partitions;
    std::map<std::uint64_t, std::uint64_t> places;
    std::uint64_t added = 0;
    for (auto* partition = reader.headerPartition(); partition; partition = reader.nextPartition(partition)) {
        Packs::PartitionPack const& pack = partition->partitionPack();
        partitions.push_back(partition);
        places[pack.thisPartition()] = pack.thisPartition() + added;
        added += pack.headerByteCount() > 0 ? ROOM : 0;
    }

    DataIO::File::FileDataSink copy(output, false, 128 * 1024);
    std::vector<std::uint8_t> buffer(1024 * 1024);
    auto const copyUpTo = [&](std::uint64_t place) {
        while (file.absoluteOffset() < place) {
            std::uint64_t const size = std::min<std::uint64_t>(buffer.size(), place - file.absoluteOffset());
            if (file.read(buffer.data(), size) < size)
                throw std::runtime_error("The file is cut short.");
            copy.write(buffer.data(), size);
        }
    };
    Packs::RandomIndexPack index;
    file.seek(0);
    for (MXFIO::Partition const* const partition : partitions) {
        Packs::PartitionPack pack = partition->partitionPack();
        std::uint64_t const metadataEnd = partition->indexTableAbsoluteOffset();
        copyUpTo(partition->partitionAbsoluteOffset());
        file.skip(pack.serializedSize());
        pack.thisPartition(places[pack.thisPartition()]);
        pack.previousPartition(places[pack.previousPartition()]);
        pack.footerPartition(places[pack.footerPartition()]);
        index.add(pack.bodySID(), pack.thisPartition());
        if (pack.headerByteCount() > 0) {
            pack.headerByteCount(pack.headerByteCount() + ROOM);
            pack.serialize(copy);
            copyUpTo(metadataEnd);
            Utils::writeFillKLV(copy, ROOM, 4);
        } else {
            pack.serialize(copy);
        }
    }
    copyUpTo(end);
    index.serialize(copy);
    if (!copy.flush())
        throw std::runtime_error("The copy cannot be written.");
}
