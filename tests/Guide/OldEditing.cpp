#include "OldEditing.h"

// Sets a property that has no setter. The value must have the type of the property.
void setProperty(Metadata::MetadataSet& set, Types::UniversalLabel const& property, Types::SimpleDataType const& value)
{
    dynamic_cast<Metadata::SimpleElement&>(*set.find(property)).set(value.clone());
}

void edit(wchar_t const* path, Dictionary const& dictionary, Change const& change)
{
    DataIO::File::FileDataSource file(path, -1);
    MXFIO::Reader reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    reader.loadRIP(); // This tells where the partitions are, so that the essence need not be walked through.

    // Every copy is made in memory first, so that nothing is written unless all fit.
    constexpr std::uint64_t SMALLEST_FILL = 20;
    std::map<std::uint64_t, DataIO::Memory::MemoryDataSink> copies; // by their places in the file
    for (auto* partition = reader.headerPartition(); partition; partition = reader.nextPartition(partition)) {
        auto const metadata = partition->metadata();
        if (!metadata)
            continue;
        auto const status = Metadata::verifyPartitionMetadataStatus(*metadata, true);
        change(metadata);
        if (Metadata::verifyPartitionMetadataStatus(*metadata, true) < status)
            throw std::runtime_error("The change leaves a required property without a value.");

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
            throw std::length_error("The file has too little room for this change.");
        Utils::writeFillKLV(copy, room - copy.serializedSize(), 4);
    }
    if (copies.empty())
        throw std::runtime_error("The file has no header metadata.");

    DataIO::File::FileDataSink sink(path, true, -1); // With true the file keeps its bytes.
    for (auto const& [start, copy] : copies) {
        sink.seek(start);
        sink.write(copy.rawBuffer(), copy.serializedSize());
    }
    if (!sink.flush())
        throw std::runtime_error("The file cannot be written.");
}

// Copies a file and gives its header metadata more room. `room` counts bytes, and must be a multiple of 65536, so that
// the partitions stay on their grid.
void copyWithRoom(wchar_t const* input, wchar_t const* output, Dictionary const& dictionary, std::uint64_t room)
{
    std::error_code none;
    if (std::filesystem::equivalent(Utils::wstringToString(input), Utils::wstringToString(output), none))
        throw std::runtime_error("The copy must be another file.");
    DataIO::File::FileDataSource file(input, -1);
    DataIO::File::FileDataSource bytes(input, 0); // The reader moves `file`, so the copy has a source of its own.
    MXFIO::Reader reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    std::uint64_t const indexPackSize = reader.loadRIP() ? reader.rip()->serializedSize() : 0;

    // Partitions tell where others start, so the new places must be known before one is written.
    std::map<std::uint64_t, std::uint64_t> places;
    std::uint64_t added = 0;
    for (auto* partition = reader.headerPartition(); partition; partition = reader.nextPartition(partition)) {
        Packs::PartitionPack const& pack = partition->partitionPack();
        places[pack.thisPartition()] = pack.thisPartition() + added;
        added += pack.headerByteCount() > 0 ? room : 0;
    }

    DataIO::File::FileDataSink copy(output, false, 128 * 1024);
    std::vector<std::uint8_t> buffer(1024 * 1024);
    auto const copyUpTo = [&](std::uint64_t place) {
        while (bytes.absoluteOffset() < place) {
            std::uint64_t const size = std::min<std::uint64_t>(buffer.size(), place - bytes.absoluteOffset());
            if (bytes.read(buffer.data(), size) < size)
                throw std::runtime_error("The file is cut short.");
            copy.write(buffer.data(), size);
        }
    };
    Packs::RandomIndexPack indexPack;
    for (auto* partition = reader.headerPartition(); partition; partition = reader.nextPartition(partition)) {
        Packs::PartitionPack pack = partition->partitionPack();
        bool const hasMetadata = pack.headerByteCount() > 0;
        copyUpTo(partition->partitionAbsoluteOffset());
        bytes.skip(pack.serializedSize());
        pack.thisPartition(places[pack.thisPartition()]);
        pack.previousPartition(places[pack.previousPartition()]);
        pack.footerPartition(places[pack.footerPartition()]);
        pack.headerByteCount(pack.headerByteCount() + (hasMetadata ? room : 0));
        pack.serialize(copy);
        indexPack.add(pack.bodySID(), pack.thisPartition());
        if (hasMetadata) {
            copyUpTo(partition->indexTableAbsoluteOffset());
            Utils::writeFillKLV(copy, room, 4);
        }
    }
    copyUpTo(bytes.absoluteOffset() + bytes.remaining() - indexPackSize);
    if (indexPackSize > 0)
        indexPack.serialize(copy);
    if (!copy.flush())
        throw std::runtime_error("The copy cannot be written.");
}

// Removes a set with all that it owns, and the references to it.
void remove(Metadata::PartitionMetadata& metadata, Metadata::MetadataSet* set)
{
    using Manager = Metadata::Listeners::MetadataSetRelationshipManager;
    SharedPtr<Manager> const manager(new Manager(&metadata));
    metadata.addMetadataListener(manager, true); // With true it hears of what is there already.
    manager->cascadeDelete(set);
    metadata.removeMetadataListener(manager);
}
