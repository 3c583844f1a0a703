#include "Editing.h"

#include "parts/EssenceTracks.h"
#include "parts/MetadataBytes.h"
#include "parts/Overwriting.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/MXFIO/Reader.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/Listeners/GenerationUIDWriterListener.h>
#include <Quorvel/Metadata/Listeners/LastModifiedDateUpdaterListener.h>
#include <Quorvel/Metadata/Listeners/MetadataSetRelationshipManager.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Types/Factories/TimeStamp.h>
#include <Quorvel/Types/Factories/UID.h>
#include <Quorvel/Types/OpaqueValues.h>
#include <Quorvel/Utils/Padding.h>
#include <Quorvel/Utils/Text.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <map>
#include <optional>
#include <set>
#include <stdexcept>
#include <string_view>
#include <tuple>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
namespace fs = std::filesystem;

namespace {

/// Returns values that no picture can have.
std::set<std::string> impossibleValues(Metadata::PartitionMetadata const& metadata)
{
    std::set<std::string> values;
    for (auto const& [key, set] : metadata)
        if (auto const* const pictures = dynamic_cast<GenericPictureEssenceDescriptor const*>(set.get())) {
            if (auto const* const ratio = pictures->aspectRatio();
                ratio && (ratio->numerator() <= 0 || ratio->denominator() <= 0))
                values.insert("the aspect ratio " + std::to_string(ratio->numerator()) + "/" +
                              std::to_string(ratio->denominator()));
            if (auto const* const field = pictures->fieldDominance();
                field && field->value() != 1 && field->value() != 2)
                values.insert("the field dominance " + std::to_string(field->value()));
        }
    return values;
}

std::optional<Types::UUID> identityOfPreface(Metadata::PartitionMetadata const& metadata)
{
    Preface const* const preface = findPreface(metadata);
    return preface && preface->instanceUID() ? std::optional(*preface->instanceUID()) : std::nullopt;
}

/// Calls `change`, and throws when it does harm.
void apply(Change const& change, PartitionContents& contents)
{
    Metadata::PartitionMetadata const& metadata = *contents.metadata;
    auto const status = Metadata::verifyPartitionMetadataStatus(metadata, true);
    auto const values = impossibleValues(metadata);
    auto const preface = identityOfPreface(metadata);
    change(contents.metadata);
    if (Metadata::verifyPartitionMetadataStatus(metadata, true) < status)
        throw std::runtime_error("The change leaves a required property without a value.");
    for (std::string const& value : impossibleValues(metadata))
        if (!values.contains(value))
            throw std::runtime_error("The change gives pictures an impossible value: " + value + ".");
    if (identityOfPreface(metadata) != preface) // All has been replaced, as by an import of XML.
        contents.untouched.clear();
}

/// Tells whether the file has been written to its end.
bool hasFooter(MXFIO::Reader& reader)
{
    for (auto* partition = reader.headerPartition(); partition; partition = reader.nextPartition(partition))
        if (partition->partitionPack().partitionKind() == Packs::PartitionPack::FOOTER_PARTITION)
            return true;
    return false;
}

/// What a change writes, and what it leaves out.
struct Edit {
    std::vector<Replacement> copies;
    Notes notes;
};

Edit prepare(DataIO::File::FileDataSource& file, Dictionary const& dictionary, Change const& change)
{
    MXFIO::Reader reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    reader.loadRIP(); // This tells where the partitions are, so that the essence need not be walked through.
    constexpr std::uint64_t LARGEST_METADATA = 1 << 30; // A damaged file may claim that all of it is metadata.
    Edit edit;
    std::uint64_t foreignBytes = 0;
    for (auto* partition = reader.headerPartition(); partition; partition = reader.nextPartition(partition)) {
        std::uint64_t const place = partition->metadataAbsoluteOffset();
        std::uint64_t const room = partition->partitionPack().headerByteCount();
        if (room == 0)
            continue;
        if (file.seek(place) != place || room > std::min(file.remaining(), LARGEST_METADATA))
            throw std::runtime_error("The header metadata are cut short, or damaged.");
        std::vector<std::uint8_t> before(room);
        file.read(before.data(), room);
        PartitionContents contents = readContents(before, dictionary);
        foreignBytes = std::max(foreignBytes, contents.foreignBytes);
        apply(change, contents);
        edit.copies.push_back({place, std::move(before), serialize(contents, room)});
    }
    if (edit.copies.empty())
        throw std::runtime_error("The file has no header metadata.");
    if (foreignBytes > 0)
        edit.notes.push_back(
            "The header metadata had " + std::to_string(foreignBytes) +
            " bytes that are no SMPTE set, such as the object directory of an editor. They were left out.");
    if (!hasFooter(reader))
        edit.notes.push_back("The file has no end yet. If it is still being written, the change will be lost.");
    return edit;
}

} // namespace

Notes edit(wchar_t const* path, Dictionary const& dictionary, Change const& change)
{
    DataIO::File::FileDataSource file = openWhole(path);
    auto const [copies, notes] = prepare(file, dictionary, change);
    overwrite(path, copies);
    return notes;
}

// Making room

namespace {

/// Moves the partitions of a file apart, so that those with header metadata get more room.
class Spread {
public:
    /// `room` keeps the partitions on the KLV alignment grid.
    Spread(MXFIO::Reader& reader, std::uint64_t room) : reader_(reader), room_(room)
    {
        std::uint64_t added = 0;
        for (auto* partition = reader.headerPartition(); partition; partition = reader.nextPartition(partition)) {
            Packs::PartitionPack const& pack = partition->partitionPack();
            places_[pack.thisPartition()] = pack.thisPartition() + added;
            added += roomFor(pack);
        }
        if (added == 0)
            throw std::runtime_error("The file has no header metadata.");
    }

    std::uint64_t roomFor(Packs::PartitionPack const& pack) const { return pack.headerByteCount() > 0 ? room_ : 0; }

    Packs::PartitionPack moved(Packs::PartitionPack pack) const
    {
        pack.headerByteCount(pack.headerByteCount() + roomFor(pack));
        pack.thisPartition(newPlace(pack.thisPartition()));
        pack.previousPartition(newPlace(pack.previousPartition()));
        pack.footerPartition(newPlace(pack.footerPartition()));
        return pack;
    }

private:
    std::uint64_t newPlace(std::uint64_t place) const
    {
        if (auto const found = places_.find(place); found != places_.end())
            return found->second;
        DataIO::RandomAccessDataSource const& source = reader_.source();
        if (place >= source.absoluteOffset() + source.remaining())
            return 0; // The file was cut short, and has lost that partition.
        throw std::runtime_error("The file is damaged between its partitions.");
    }

    MXFIO::Reader& reader_;
    std::uint64_t room_;
    std::map<std::uint64_t, std::uint64_t> places_; // the new ones by the old ones
};

void copyUpTo(std::uint64_t end, DataIO::DataSource& source, DataIO::DataSink& sink)
{
    std::vector<std::uint8_t> buffer(1024 * 1024);
    while (source.absoluteOffset() < end) {
        std::uint64_t const size = std::min<std::uint64_t>(buffer.size(), end - source.absoluteOffset());
        if (source.read(buffer.data(), size) < size)
            throw std::runtime_error("The file is cut short.");
        sink.write(buffer.data(), size);
    }
}

/// Changes a file that nobody has seen yet, and so needs no way back.
Notes changeUnfinished(OutputFile& output, Dictionary const& dictionary, Change const& change)
{
    flush(output.sink());
    DataIO::File::FileDataSource file(output.unfinishedPath().c_str(), -1);
    auto const [copies, notes] = prepare(file, dictionary, change);
    for (Replacement const& copy : copies) {
        output.sink().seek(copy.place);
        output.sink().write(copy.after.data(), copy.after.size());
    }
    return notes;
}

} // namespace

void copyWithRoom(wchar_t const* input, wchar_t const* output, Dictionary const& dictionary, std::uint64_t room)
{
    std::ignore = copyWithRoom(input, output, dictionary, room, nullptr);
}

Notes copyWithRoom(
    wchar_t const* input, wchar_t const* output, Dictionary const& dictionary, std::uint64_t room, Change const& change)
{
    constexpr std::uint64_t LARGEST_GRID = 65536;
    DataIO::File::FileDataSource file = openWhole(input);
    DataIO::File::FileDataSource bytes(input, 0); // The reader moves `file`, so the copy has a source of its own.
    MXFIO::Reader reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    std::uint64_t const end = bytes.remaining() - (reader.loadRIP() ? reader.rip()->serializedSize() : 0);
    std::error_code ignored;
    if (fs::equivalent(Utils::wstringToString(input), Utils::wstringToString(output), ignored) && !hasFooter(reader))
        throw std::runtime_error("The file has no end yet, and may still be written, so its copy needs another name.");
    Spread const spread(reader, (room + LARGEST_GRID - 1) / LARGEST_GRID * LARGEST_GRID);

    OutputFile copy(output);
    Packs::RandomIndexPack indexPack;
    for (auto* partition = reader.headerPartition(); partition; partition = reader.nextPartition(partition)) {
        Packs::PartitionPack const& old = partition->partitionPack();
        Packs::PartitionPack const pack = spread.moved(old);
        copyUpTo(partition->partitionAbsoluteOffset(), bytes, copy.sink());
        if (copy.sink().absoluteOffset() != reader.runInLength() + pack.thisPartition())
            throw std::runtime_error("The partitions do not lie where the file says.");
        pack.serialize(copy.sink());
        bytes.skip(old.serializedSize());
        indexPack.add(pack.bodySID(), pack.thisPartition());
        if (spread.roomFor(old) > 0) {
            copyUpTo(partition->indexTableAbsoluteOffset(), bytes, copy.sink());
            Utils::writeFillKLV(copy.sink(), spread.roomFor(old), 4);
        }
    }
    copyUpTo(end, bytes, copy.sink());
    if (reader.rip())
        indexPack.serialize(copy.sink());
    Notes const notes = change ? changeUnfinished(copy, dictionary, change) : Notes();
    copy.finish();
    return notes;
}

// Who has changed what

namespace {

bool isText(Types::SimpleDataType const& value)
{
    return dynamic_cast<Types::UTF16String const*>(&value) || dynamic_cast<Types::UTF8String const*>(&value) ||
           dynamic_cast<Types::ISO7String const*>(&value) || dynamic_cast<Types::ISO8String const*>(&value);
}

/// Returns the bytes of a value. Of references only their number counts, since an import of XML gives all sets new
/// identities. It also ends texts with a zero, which those of some programs do not have.
std::string bytesOf(Metadata::Element const& element)
{
    std::string bytes;
    auto const append = [&](Types::SimpleDataType const& value) {
        bytes.append(reinterpret_cast<char const*>(value.rawBuffer()), value.serializedSize());
    };
    if (auto const* const simple = dynamic_cast<Metadata::SimpleElement const*>(&element)) {
        append(*simple->value());
        if (isText(*simple->value()))
            bytes.erase(bytes.find_last_not_of('\0') + 1);
    } else if (auto const* const list = dynamic_cast<Metadata::CollectionElement const*>(&element))
        for (unsigned int i = 0; i < list->size(); ++i)
            append(list->at(i));
    else if (auto const* const sets = dynamic_cast<Metadata::CollectionReferenceElement const*>(&element))
        bytes.resize(sets->size());
    return bytes;
}

/// Returns what a set says itself.
std::map<Types::UniversalLabel, std::string> contentOf(Metadata::MetadataSet const& set)
{
    std::map<Types::UniversalLabel, std::string> content;
    for (auto const& [label, element] : set)
        if (!element->empty() && label != Metadata::MetadataULs::instanceUID())
            if (std::string bytes = bytesOf(*element); !bytes.empty())
                content.emplace(label, std::move(bytes));
    return content;
}

Identification& addIdentification(
    Metadata::PartitionMetadata& metadata, Application const& application, Types::UUID const& generation)
{
    Types::UTF16String const company(application.company.c_str());
    Types::UTF16String const product(application.product.c_str());
    Types::UTF16String const version(application.version.c_str());
    Types::Timestamp const now = Types::Factories::TimeStamp::getCurrentDate();
    auto& identification =
        dynamic_cast<Identification&>(*metadata.createMetadataSet(StructuralMetadataKeys::identification()));
    identification.thisGenerationUID(&generation);
    identification.companyName(&company);
    identification.productName(&product);
    identification.versionString(&version);
    identification.productUID(&application.productUID);
    identification.modifiedDate(&now);
    Preface& preface = *findPreface(metadata);
    preface.addIdentification(preface.identificationsCount(), &identification);
    return identification;
}

} // namespace

Change recorded(Change const& change, Application const& application)
{
    using namespace Metadata::Listeners;
    using namespace Types::Factories;
    Types::UUID const generation = UID::generateUUID(UID::TIME_SNAP_VERSION_4); // the same in every copy
    return [=](HeaderMetadata const& metadata) {
        std::multiset<std::map<Types::UniversalLabel, std::string>> before;
        for (auto const& [key, set] : *metadata)
            before.insert(contentOf(*set));
        change(metadata);
        Templates::SharedPtr<GenerationUIDWriterListener> const author(new GenerationUIDWriterListener);
        author->setIdentification(&addIdentification(*metadata, application, generation));
        for (auto const& [key, set] : *metadata)
            if (auto const same = before.find(contentOf(*set)); same != before.end())
                before.erase(same);
            else
                author->createdMetadataSet(set.get()); // or changed

        // The date follows the author, whose marks it hears of.
        Templates::SharedPtr<LastModifiedDateUpdaterListener> const date(new LastModifiedDateUpdaterListener);
        metadata->addMetadataListener(date, false);
        author->commit();
        date->commit();
        metadata->removeMetadataListener(date);
    };
}

// Changes

Notes rename(wchar_t const* path, Dictionary const& dictionary, wchar_t const* name)
{
    Types::UTF16String const value(name);
    return edit(path, dictionary, [&](auto const& metadata) { materialPackageOf(metadata.get()).packageName(&value); });
}

namespace {

/// Tells whether the content packages have system items, as MXF files of most programs do.
bool hasSystemItems(wchar_t const* path, Dictionary const& dictionary)
{
    DataIO::File::FileDataSource file = openWhole(path);
    MXFIO::Reader reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    reader.loadRIP();
    for (auto* partition = reader.headerPartition(); partition; partition = reader.nextPartition(partition))
        while (auto const header = partition->nextBodyHeader(MAXIMUM_TO_SKIP)) {
            if (KLV::isEssence(header->key))
                return KLV::isFixedPack(header->key) || KLV::isLocalSet(header->key);
            reader.klvReader().skipValue(*header);
        }
    return false;
}

/// Returns a timecode as a count of frames. It has the rate and the way of counting of the old one.
long long parseTimecode(char const* text, Utils::TimeCode const& old)
{
    unsigned char hours = 0, minutes = 0, seconds = 0, frames = 0;
    char excess = 0;
    if (std::sscanf(text, "%2hhu:%2hhu:%2hhu%*1[:;]%2hhu%c", &hours, &minutes, &seconds, &frames, &excess) != 4)
        throw std::runtime_error("The text is no timecode.");
    if (!old.isDefined())
        throw std::runtime_error("The file has no timecode.");
    Utils::TimeCode const midnight(old.frameRate(), 0, 0, 0, 0, old.dropFrame(), false);
    return frameAt(midnight, hours, minutes, seconds, frames);
}

} // namespace

Notes setStartTimecode(wchar_t const* path, Dictionary const& dictionary, char const* text)
{
    bool const keepsOldOnes = hasSystemItems(path, dictionary);
    Notes notes = edit(path, dictionary, [&](auto const& metadata) {
        MaterialPackage const& package = materialPackageOf(metadata.get());
        Utils::TimeCode const oldStart = startTimecodeOf(package);
        Types::Position const start(parseTimecode(text, oldStart)), old(oldStart.toFrameCounter());
        for (auto const& [key, set] : *metadata) {
            auto* const timecode = dynamic_cast<TimecodeComponent*>(set.get());
            if (timecode && timecode->startTimecode() && *timecode->startTimecode() == old)
                timecode->startTimecode(&start);
        }
        if (startTimecodeOf(package).toFrameCounter() != start.value())
            throw std::runtime_error("The start timecode of the file lies behind a day.");
    });
    if (keepsOldOnes)
        notes.push_back("The essence has system items, whose timecodes stay as they are.");
    return notes;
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
    auto* const element = dynamic_cast<Metadata::SimpleElement*>(set.find(property));
    if (!element)
        throw std::runtime_error("The property is a list or a reference, which Elements.h has other classes for.");
    element->set(value.clone());
}

void remove(Metadata::PartitionMetadata& metadata, Metadata::MetadataSet* set)
{
    using Manager = Metadata::Listeners::MetadataSetRelationshipManager;
    Templates::SharedPtr<Manager> const manager(new Manager(&metadata));
    metadata.addMetadataListener(manager, true); // With true it hears of what is there already.
    manager->cascadeDelete(set);
    metadata.removeMetadataListener(manager);
}

// Comments

namespace {

constexpr KLV::SetKey<"53.01.01.0d.01.01.01.01.01.3f.00"> TAGGED_VALUE;
constexpr KLV::PropertyLabel<"02.03.02.01.02.0c.00.00.00"> PACKAGE_USER_COMMENTS;
constexpr KLV::PropertyLabel<"02.03.02.01.02.09.01.00.00"> TAG;
constexpr KLV::PropertyLabel<"02.03.02.01.02.0a.01.00.00"> INDIRECT_VALUE;

// An indirect value begins with its byte order and its type, which is text here.
constexpr std::string_view BIG_ENDIAN_TEXT("\x42\x01\x10\x02\0\0\0\0\0\x06\x0e\x2b\x34\x01\x04\x01\x01", 17);
constexpr std::string_view LITTLE_ENDIAN_TEXT("\x4c\0\x02\x10\x01\0\0\0\0\x06\x0e\x2b\x34\x01\x04\x01\x01", 17);

/// Returns the text of a comment. One that is a number, for instance, has none.
std::optional<std::wstring> textOf(Metadata::MetadataSet const& comment)
{
    auto const* const element = dynamic_cast<Metadata::SimpleElement const*>(comment.find(INDIRECT_VALUE()));
    if (!element || element->empty())
        return std::nullopt;
    std::string_view const bytes(
        reinterpret_cast<char const*>(element->value()->rawBuffer()), element->value()->serializedSize());
    bool const isLittleEndian = bytes.starts_with(LITTLE_ENDIAN_TEXT);
    if (!isLittleEndian && !bytes.starts_with(BIG_ENDIAN_TEXT))
        return std::nullopt;
    std::wstring text;
    for (std::size_t i = BIG_ENDIAN_TEXT.size(); i + 1 < bytes.size(); i += 2) {
        auto const low = static_cast<std::uint8_t>(bytes[isLittleEndian ? i : i + 1]);
        auto const high = static_cast<std::uint8_t>(bytes[isLittleEndian ? i + 1 : i]);
        if (low == 0 && high == 0)
            break;
        text += static_cast<wchar_t>(high << 8 | low);
    }
    return text;
}

/// Returns the comments on the programme by their names.
std::map<std::wstring, Metadata::MetadataSet*> findComments(HeaderMetadata const& metadata)
{
    std::map<std::wstring, Metadata::MetadataSet*> comments;
    auto const* const list = dynamic_cast<Metadata::ArrayReferenceElement const*>(
        materialPackageOf(metadata.get()).find(PACKAGE_USER_COMMENTS()));
    for (unsigned int i = 0; list && i < list->size(); ++i) {
        auto const& reference = dynamic_cast<Types::Reference const&>(list->at(i));
        Metadata::MetadataSet* const comment =
            metadata->findFirst(Metadata::MetadataULs::instanceUID(), reference.uuid());
        auto const* const name =
            comment ? dynamic_cast<Metadata::SimpleElement const*>(comment->findOrNull(TAG())) : nullptr;
        if (auto const* const text = name ? dynamic_cast<Types::UTF16String const*>(name->value()) : nullptr)
            comments.emplace(text->value(), comment);
    }
    return comments;
}

} // namespace

std::map<std::wstring, std::wstring> commentsOf(HeaderMetadata const& metadata)
{
    std::map<std::wstring, std::wstring> comments;
    for (auto const& [name, comment] : findComments(metadata))
        if (auto const text = textOf(*comment))
            comments.emplace(name, *text);
    return comments;
}

void setComment(HeaderMetadata const& metadata, std::wstring const& name, std::wstring const& text)
{
    Metadata::MetadataSet* comment = findComments(metadata)[name];
    if (!comment) {
        comment = metadata->createMetadataSet(TAGGED_VALUE());
        setProperty(*comment, TAG(), Types::UTF16String(name.c_str()));
        dynamic_cast<Metadata::ArrayReferenceElement&>(*materialPackageOf(metadata.get()).find(PACKAGE_USER_COMMENTS()))
            .append(comment);
    }
    Types::UTF16String const characters(text.c_str());
    std::string bytes(BIG_ENDIAN_TEXT);
    bytes.append(reinterpret_cast<char const*>(characters.rawBuffer()), characters.serializedSize());
    setProperty(*comment, INDIRECT_VALUE(),
        Types::DataStream(reinterpret_cast<std::uint8_t const*>(bytes.data()), bytes.size()));
}

} // namespace Jobs
