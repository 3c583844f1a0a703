#include "Editing.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/MXFIO/Reader.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/Listeners/GenerationUIDWriterListener.h>
#include <Quorvel/Metadata/Listeners/LastModifiedDateUpdaterListener.h>
#include <Quorvel/Metadata/Listeners/MetadataSetRelationshipManager.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Types/Factories/TimeStamp.h>
#include <Quorvel/Types/Factories/UID.h>
#include <Quorvel/Utils/Padding.h>
#include <Quorvel/Utils/Text.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <map>
#include <stdexcept>
#include <system_error>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
namespace fs = std::filesystem;

// Writing all or nothing

namespace {

/// The header metadata of one partition, as they stand in the file and as they shall stand there.
struct Copy {
    std::uint64_t place;
    std::vector<std::uint8_t> before;
    std::vector<std::uint8_t> after;
};

std::vector<std::uint8_t> readExactly(DataIO::RandomAccessDataSource& source, std::uint64_t size)
{
    if (size > source.remaining())
        throw std::runtime_error("The file is cut short.");
    std::vector<std::uint8_t> bytes(size);
    source.read(bytes.data(), size);
    return bytes;
}

void write(std::wstring const& path, std::vector<Copy> const& copies, std::vector<std::uint8_t> Copy::*bytes)
{
    DataIO::File::FileDataSink sink(path.c_str(), /*append*/ true, -1); // The file keeps its other bytes.
    for (Copy const& copy : copies) {
        sink.seek(copy.place);
        sink.write((copy.*bytes).data(), (copy.*bytes).size());
    }
    if (!sink.flush()) // A file server may tell only now that it is full.
        throw std::system_error(errno, std::generic_category());
}

/// Returns where the old bytes are until all new ones are written.
std::wstring undoFile(std::wstring const& path)
{
    return Utils::stringToWstring(fs::weakly_canonical(Utils::wstringToString(path)).string()) + L".undo";
}

void saveForUndo(std::wstring const& path, std::vector<Copy> const& copies)
{
    OutputFile file(undoFile(path));
    for (Copy const& copy : copies) {
        std::uint64_t const numbers[] = {copy.place, copy.before.size()};
        file.sink().write(reinterpret_cast<std::uint8_t const*>(numbers), sizeof numbers);
        file.sink().write(copy.before.data(), copy.before.size());
        file.sink().write(copy.after.data(), copy.after.size());
    }
    file.finish();
}

std::vector<Copy> loadForUndo(std::wstring const& path)
{
    DataIO::File::FileDataSource file(undoFile(path).c_str(), -1);
    std::vector<Copy> copies;
    while (!file.endOfStream()) {
        std::uint64_t numbers[2];
        file.read(reinterpret_cast<std::uint8_t*>(numbers), sizeof numbers);
        auto before = readExactly(file, numbers[1]);
        copies.push_back({numbers[0], std::move(before), readExactly(file, numbers[1])});
    }
    return copies;
}

/// Tells whether an edit has ended before its end. Otherwise the file is whole, or it is another one by now.
bool isHalfWritten(std::wstring const& path, std::vector<Copy> const& copies)
{
    DataIO::File::FileDataSource file(path.c_str(), -1);
    bool isWhole = true;
    for (auto const& [place, before, after] : copies) {
        if (file.seek(place) != place || file.remaining() < after.size())
            return false;
        auto const bytes = readExactly(file, after.size());
        for (std::size_t i = 0; i < bytes.size(); ++i)
            if (bytes[i] != before[i] && bytes[i] != after[i])
                return false;
        isWhole = isWhole && bytes == after;
    }
    return !isWhole;
}

/// Puts back the old bytes when an edit has been interrupted.
void undoHalfAnEdit(std::wstring const& path)
{
    fs::path const undo = Utils::wstringToString(undoFile(path));
    if (!fs::exists(undo))
        return;
    auto const copies = loadForUndo(path);
    if (isHalfWritten(path, copies))
        write(path, copies, &Copy::before);
    fs::remove(undo);
}

void writeAllOrNone(std::wstring const& path, std::vector<Copy> const& copies)
{
    saveForUndo(path, copies);
    try {
        write(path, copies, &Copy::after);
    } catch (...) {
        try {
            undoHalfAnEdit(path);
        } catch (...) {
            throw std::runtime_error(
                "The disk has failed, and the header metadata are half changed. The next edit puts "
                "back the old ones, which are in " +
                Utils::wstringToString(undoFile(path)) + ".");
        }
        throw;
    }
    fs::remove(Utils::wstringToString(undoFile(path)));
}

} // namespace

// Changing the header metadata

namespace {

/// What has been read of the header metadata of a partition.
struct Contents {
    HeaderMetadata metadata;
    DataIO::Memory::MemoryDataSink damagedSets; // They stay as they are.
    std::uint64_t foreignBytes = 0;             // that are no SMPTE packet
};

Contents read(std::vector<std::uint8_t> const& bytes, Dictionary const& dictionary)
{
    Contents contents;
    DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
    KLV::Reader packets(source);
    std::uint64_t skipped = 0;
    contents.metadata = HeaderMetadata(new Metadata::PartitionMetadata(std::make_unique<Metadata::PartitionDictionary>(
        dictionary, std::make_unique<Packs::PrimerPack>(*packets.nextKLV(skipped, 0)))));
    while (!source.endOfStream()) {
        auto const packet = packets.nextKLV(skipped, bytes.size());
        contents.foreignBytes += skipped;
        std::uint64_t const start = packet->keyAbsoluteOffset(), size = packet->klvLength();
        KLV::Key const& key = packet->key();
        if (size > bytes.size() - start || KLV::isEssence(key) || Packs::isPartitionPack(key))
            throw std::runtime_error("The partition does not tell rightly where its header metadata end.");
        if (KLV::isFillItem(key))
            continue;
        try {
            contents.metadata->load(*packet);
        } catch (Exceptions::InvalidLength const&) {
            contents.damagedSets.write(bytes.data() + start, size);
        } catch (Exceptions::InvalidMetadataSet const&) {
            contents.damagedSets.write(bytes.data() + start, size);
        }
    }
    return contents;
}

std::vector<std::uint8_t> serialize(Contents const& contents, std::uint64_t room)
{
    // The primer pack gets the properties that the sets have. By itself `serialize` would add all that they may have,
    // for which other programs leave no room.
    Metadata::PartitionMetadata& metadata = *contents.metadata;
    Metadata::PartitionDictionary& tags = *metadata.partitionDictionary();
    for (auto const& [key, set] : metadata)
        for (auto const& [label, element] : *set)
            if (!element->empty())
                tags.findOrGenerate(label);

    constexpr std::uint64_t SMALLEST_FILL = 20;
    DataIO::Memory::MemoryDataSink sink(room);
    tags.primer()->serialize(sink);
    metadata.serialize(sink, /*withDark*/ true, Metadata::PartitionMetadata::ForwardReferencesDepthFirst,
        /*withPrimer*/ false);
    sink.write(contents.damagedSets.rawBuffer(), contents.damagedSets.serializedSize());
    if (sink.serializedSize() + SMALLEST_FILL > room)
        throw std::length_error("The file has too little room for this change.");
    Utils::writeFillKLV(sink, room - sink.serializedSize(), 4);
    return {sink.rawBuffer(), sink.rawBuffer() + sink.serializedSize()};
}

} // namespace

Notes edit(wchar_t const* path, Dictionary const& dictionary, Change const& change)
{
    undoHalfAnEdit(path);
    DataIO::File::FileDataSource file(path, -1);
    MXFIO::Reader reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    reader.loadRIP(); // This tells where the partitions are, so that the essence need not be walked through.
    std::vector<Copy> copies;
    std::uint64_t foreignBytes = 0;
    for (auto* partition = reader.headerPartition(); partition; partition = reader.nextPartition(partition)) {
        std::uint64_t const room = partition->partitionPack().headerByteCount();
        if (room == 0)
            continue;
        file.seek(partition->metadataAbsoluteOffset());
        auto before = readExactly(file, room);
        Contents const contents = read(before, dictionary);
        foreignBytes = std::max(foreignBytes, contents.foreignBytes);
        auto const status = Metadata::verifyPartitionMetadataStatus(*contents.metadata, true);
        change(contents.metadata);
        if (Metadata::verifyPartitionMetadataStatus(*contents.metadata, true) < status)
            throw std::runtime_error("The change leaves a required property without a value.");
        copies.push_back({partition->metadataAbsoluteOffset(), std::move(before), serialize(contents, room)});
    }
    if (copies.empty())
        throw std::runtime_error("The file has no header metadata.");
    writeAllOrNone(path, copies);
    if (foreignBytes == 0)
        return {};
    return {"The header metadata had " + std::to_string(foreignBytes) +
            " bytes that are no SMPTE set, such as the object directory of an editor. They were left out."};
}

Change recorded(Change const& change, Application const& application)
{
    using namespace Metadata::Listeners;
    using namespace Types::Factories;
    Types::UUID const generation = UID::generateUUID(UID::TIME_SNAP_VERSION_4); // the same in every copy
    return [=](HeaderMetadata const& metadata) {
        Templates::SharedPtr<GenerationUIDWriterListener> const author(new GenerationUIDWriterListener);
        Templates::SharedPtr<LastModifiedDateUpdaterListener> const date(new LastModifiedDateUpdaterListener);
        metadata->addMetadataListener(author, false);
        metadata->addMetadataListener(date, false);
        change(metadata);

        Types::UTF16String const company(application.company.c_str()), product(application.product.c_str()),
            version(application.version.c_str());
        Types::Timestamp const now = TimeStamp::getCurrentDate();
        auto& identification =
            dynamic_cast<Identification&>(*metadata->createMetadataSet(StructuralMetadataKeys::identification()));
        identification.thisGenerationUID(&generation);
        identification.companyName(&company);
        identification.productName(&product);
        identification.versionString(&version);
        identification.productUID(&application.productUID);
        identification.modifiedDate(&now);
        Preface& preface = *findPreface(*metadata);
        preface.addIdentification(preface.identificationsCount(), &identification);
        author->setIdentification(&identification);
        author->commit();
        date->commit();
    };
}

void copyWithRoom(wchar_t const* input, wchar_t const* output, Dictionary const& dictionary, std::uint64_t room)
{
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

    OutputFile copy(output);
    std::vector<std::uint8_t> buffer(1024 * 1024);
    auto const copyUpTo = [&](std::uint64_t place) {
        while (bytes.absoluteOffset() < place) {
            std::uint64_t const size = std::min<std::uint64_t>(buffer.size(), place - bytes.absoluteOffset());
            if (bytes.read(buffer.data(), size) < size)
                throw std::runtime_error("The file is cut short.");
            copy.sink().write(buffer.data(), size);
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
        pack.serialize(copy.sink());
        indexPack.add(pack.bodySID(), pack.thisPartition());
        if (hasMetadata) {
            copyUpTo(partition->indexTableAbsoluteOffset());
            Utils::writeFillKLV(copy.sink(), room, 4);
        }
    }
    copyUpTo(bytes.absoluteOffset() + bytes.remaining() - indexPackSize);
    if (indexPackSize > 0)
        indexPack.serialize(copy.sink());
    copy.finish();
}

// Changes

Notes rename(wchar_t const* path, Dictionary const& dictionary, wchar_t const* name)
{
    Types::UTF16String const value(name);
    return edit(path, dictionary, [&](auto const& metadata) { materialPackageOf(metadata.get()).packageName(&value); });
}

Notes setStartTimecode(wchar_t const* path, Dictionary const& dictionary, char const* text)
{
    unsigned char hours = 0, minutes = 0, seconds = 0, frames = 0;
    if (std::sscanf(text, "%2hhu:%2hhu:%2hhu%*1[:;]%2hhu", &hours, &minutes, &seconds, &frames) != 4)
        throw std::runtime_error("The text is no timecode.");
    return edit(path, dictionary, [&](auto const& metadata) {
        MaterialPackage const& package = materialPackageOf(metadata.get());
        Utils::TimeCode const old = startTimecode(package);
        if (!old.isDefined())
            throw std::runtime_error("The file has no timecode.");
        int const unit = old.frameRate() < 48 ? 1 : 2; // From 48 frames per second on, `TimeCode` counts pairs.
        Utils::TimeCode const start(
            old.frameRate(), hours, minutes, seconds, frames / unit, old.dropFrame(), frames % unit);
        Types::Position const position(start.toFrameCounter());
        auto& component = *getTimecodeTrack(package)->sequence()->structuralComponent(0);
        dynamic_cast<TimecodeComponent&>(component).startTimecode(&position);
    });
}

Notes correctPictures(wchar_t const* path, Dictionary const& dictionary,
    std::function<void(GenericPictureEssenceDescriptor& pictures)> const& correct)
{
    return edit(path, dictionary, [&](auto const& metadata) {
        for (auto const& [key, set] : *metadata)
            if (auto* const pictures = dynamic_cast<GenericPictureEssenceDescriptor*>(set.get()))
                correct(*pictures);
    });
}

void setProperty(Metadata::MetadataSet& set, Types::UniversalLabel const& property, Types::SimpleDataType const& value)
{
    dynamic_cast<Metadata::SimpleElement&>(*set.find(property)).set(value.clone());
}

void remove(Metadata::PartitionMetadata& metadata, Metadata::MetadataSet* set)
{
    using Manager = Metadata::Listeners::MetadataSetRelationshipManager;
    Templates::SharedPtr<Manager> const manager(new Manager(&metadata));
    metadata.addMetadataListener(manager, true); // With true it hears of what is there already.
    manager->cascadeDelete(set);
    metadata.removeMetadataListener(manager);
}

} // namespace Jobs
