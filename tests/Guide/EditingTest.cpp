// The functions of this file are the code of docs/editing.md, with that of Editing.cpp.

#include "Editing.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/MXFIO/Reader2.h>
#include <Quorvel/Metadata/DMS1/DMS1MetadataKeys.h>
#include <Quorvel/Metadata/DMS1/DMS1MetadataULs.h>
#include <Quorvel/Metadata/DescriptiveMetadataHolder.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/Listeners/GenerationUIDWriterListener.h>
#include <Quorvel/Metadata/Listeners/LastModifiedDateUpdaterListener.h>
#include <Quorvel/Metadata/Listeners/MetadataSetRelationshipManager.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Types/Factories/TimeStamp.h>
#include <Quorvel/Types/Factories/UID.h>
#include <Quorvel/XML/RegXMLSerializer.h>
#include <Quorvel/XML2Partition/XML2Partition.h>
#include <Quorvel/XMLBuilder/Partition2XML.h>
#include <Quorvel/XMLUtils/Documents.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/StandardDictionary.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

namespace {

bool rename(wchar_t const* path, Dictionary const& dictionary, wchar_t const* name)
{
    return edit(path, dictionary, [&](auto const& metadata) {
        Types::UTF16String const value(name);
        materialPackageOf(metadata.get()).packageName(&value);
    });
}

Change recorded(Change const& change)
{
    using namespace Metadata::Listeners;
    using namespace Types::Factories;
    Types::UUID const generation = UID::generateUUID(UID::TIME_SNAP_VERSION_4); // the same in every copy
    return [=](SharedPtr<Metadata::PartitionMetadata> const& metadata) {
        SharedPtr<GenerationUIDWriterListener> const author(new GenerationUIDWriterListener);
        SharedPtr<LastModifiedDateUpdaterListener> const date(new LastModifiedDateUpdaterListener);
        metadata->addMetadataListener(author, false);
        metadata->addMetadataListener(date, false);

        auto& application =
            dynamic_cast<Identification&>(*metadata->createMetadataSet(StructuralMetadataKeys::identification()));
        Types::UTF16String const company(L"Company"), product(L"Product"), version(L"1.0");
        Types::UUID const productUID(L"0a1b2c3d-4e5f-4a6b-8c7d-9e0f1a2b3c4d", Types::RFC4122_REPRESENTATION);
        Types::Timestamp const now = TimeStamp::getCurrentDate();
        application.thisGenerationUID(&generation);
        application.companyName(&company);
        application.productName(&product);
        application.versionString(&version);
        application.productUID(&productUID);
        application.modifiedDate(&now);
        Preface& preface = *findPreface(*metadata);
        preface.addIdentification(preface.identificationsCount(), &application);
        author->setIdentification(&application);

        change(metadata);
        author->commit();
        date->commit();
    };
}

void remove(Metadata::PartitionMetadata& metadata, Metadata::MetadataSet* set)
{
    using Manager = Metadata::Listeners::MetadataSetRelationshipManager;
    SharedPtr<Manager> const manager(new Manager(&metadata));
    metadata.addMetadataListener(manager, true); // With true it hears of what is there already.
    manager->cascadeDelete(set);
    metadata.removeMetadataListener(manager);
}

void addTitle(SharedPtr<Metadata::PartitionMetadata> const& metadata, wchar_t const* title)
{
    using namespace Metadata::DMS1;
    Metadata::DescriptiveMetadataHolder holder;
    holder.setMetadata(metadata);
    Track* const track = holder.createDescriptiveMetadataTrack(L"Production", Metadata::STATIC_TRACK);
    Types::UniversalLabel const kind(DMS1MetadataKeys::productionFramework());
    Metadata::MetadataSet* const framework = holder.createFramework(holder.createSegment(0, 0, track), kind);
    holder.addValueToFramework(framework, title, DMS1MetadataULs::frameworkTitle());
}

struct Scene {
    long long start; // Both count frames from the beginning of the file.
    long long duration;
    std::wstring title;
};

void addScenes(SharedPtr<Metadata::PartitionMetadata> const& metadata, std::vector<Scene> const& scenes)
{
    using namespace Metadata::DMS1;
    TimelineTrack const* const timecode = getTimecodeTrack(materialPackageOf(metadata.get()));
    if (!timecode)
        throw std::runtime_error("The file has no timecode, which tells the rate of the frames.");

    Metadata::DescriptiveMetadataHolder holder;
    holder.setMetadata(metadata);
    auto& track =
        dynamic_cast<TimelineTrack&>(*holder.createDescriptiveMetadataTrack(L"Scenes", Metadata::TIMELINE_TRACK));
    track.editRate(timecode->editRate());
    Sequence& sequence = *track.sequence();
    sequence.duration(timecode->sequence()->duration());

    // What stands on the track follows one another, so fillers take up the time between the scenes.
    long long end = 0;
    auto const fillUpTo = [&](long long start) {
        if (start == end)
            return;
        auto& filler = dynamic_cast<Filler&>(*metadata->createMetadataSet(StructuralMetadataKeys::fillerObject()));
        Types::Length const gap(start - end);
        filler.dataDefinition(sequence.dataDefinition());
        filler.duration(&gap);
        sequence.addStructuralComponent(sequence.structuralComponentsCount(), &filler);
    };
    for (Scene const& scene : scenes) {
        fillUpTo(scene.start);
        Types::UniversalLabel const kind(DMS1MetadataKeys::sceneFramework());
        DMSegment* const segment = holder.createSegment(scene.start, scene.duration, &track);
        Metadata::MetadataSet* const framework = holder.createFramework(segment, kind);
        holder.addValueToFramework(framework, scene.title.c_str(), DMS1MetadataULs::frameworkTitle());
        end = scene.start + scene.duration;
    }
    fillUpTo(sequence.duration()->value());
}

SharedPtr<Metadata::PartitionMetadata> headerMetadataOf(wchar_t const* path, Dictionary const& dictionary)
{
    DataIO::File::FileDataSource file(path, -1);
    MXFIO::Reader reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    return reader.firstPartitionWithFinalMetadata()->metadata();
}

void saveXML(Metadata::PartitionMetadata& metadata, wchar_t const* path)
{
    XMLBuilder::OwnedDocument const document = XMLBuilder::partition2XML(&metadata, false, false);
    XMLUtils::domToFile(document.get(), path, XMLUtils::EncodingType::UTF8);
}

std::unique_ptr<Metadata::PartitionMetadata> loadXML(wchar_t const* path, Dictionary const& dictionary)
{
    auto metadata = std::make_unique<Metadata::PartitionMetadata>(
        std::make_unique<Metadata::PartitionDictionary>(dictionary, nullptr));
    XML2Partition::getPartitionMetadataFromFile(path, metadata.get());
    return metadata;
}

void saveRegXML(Metadata::PartitionMetadata const& metadata, wchar_t const* path)
{
    auto const text = XML::RegXMLSerializer().serialize(metadata);
    DataIO::File::FileDataSink sink(path, false, -1);
    sink.write(text->data(), text->size());
    if (!sink.flush())
        throw std::runtime_error("The file cannot be written.");
}

// The tests begin here.

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

class Editing : public testing::Test {
protected:
    Editing() { Tests::writeFile(file_, Tests::readFile(Tests::dataFile(L"small-two-tracks.mxf"))); }

    bool renameTo(wchar_t const* name) { return rename(file_.c_str(), dictionary_, name); }
    static std::string essenceOf(std::wstring const& file)
    {
        return Tests::outputOf("ffmpeg -v error -i " + Tests::shellWord(file) + " -map 0 -c copy -f streamhash -");
    }

    Dictionary dictionary_ = loadDictionary(Tests::dictionaryFile().c_str());
    Tests::TemporaryFolder folder_;
    std::wstring file_ = folder_ / L"file.mxf";
};

TEST_F(Editing, ChangesEveryCopyOrNone)
{
    auto const before = Tests::readFile(file_);
    EXPECT_FALSE(renameTo(std::wstring(4096, L'x').c_str()));
    EXPECT_TRUE(Tests::readFile(file_) == before);

    EXPECT_TRUE(renameTo(L"Sunrise"));
    EXPECT_EQ(Tests::readFile(file_).size(), before.size());
    EXPECT_EQ(Tests::ffprobe("-show_entries format_tags=material_package_name", file_), "Sunrise\n");
    int copies = 0;
    edit(file_.c_str(), dictionary_, [&](auto const& metadata) {
        EXPECT_STREQ(materialPackageOf(metadata.get()).packageName()->value(), L"Sunrise");
        ++copies;
    });
    EXPECT_EQ(copies, 2);

    Tests::writeFile(file_, {});
    EXPECT_FALSE(renameTo(L"Sunrise")) << "The file has no header metadata.";
}

TEST_F(Editing, RecordsWhoHasChangedWhat)
{
    EXPECT_TRUE(
        edit(file_.c_str(), dictionary_, recorded([](auto const& metadata) { addTitle(metadata, L"Sunrise"); })));
    EXPECT_EQ(Tests::outputOf("mediainfo --Inform='General;%Encoded_Application/String%' " + Tests::shellWord(file_)),
        "Company Product 1.0\n");
    auto const metadata = headerMetadataOf(file_.c_str(), dictionary_);
    Preface const& preface = *findPreface(*metadata);
    MaterialPackage const& package = materialPackageOf(metadata.get());
    Identification const* const application = preface.identification(preface.identificationsCount() - 1);
    EXPECT_EQ(package.generation(), application);
    EXPECT_EQ(*package.packageModifiedDate(), *application->modifiedDate());
    EXPECT_EQ(*preface.lastModifiedDate(), *application->modifiedDate());
    EXPECT_EQ(Metadata::verifyPartitionMetadataStatus(*metadata, true), Packs::PartitionPack::CLOSED_COMPLETE);
}

TEST_F(Editing, RemovesATrackWithAllThatItOwns)
{
    std::string const title("\0T\0w\0i\0l\0i\0g\0h\0t", 16);
    edit(file_.c_str(), dictionary_, [](auto const& metadata) { addTitle(metadata, L"Twilight"); });
    EXPECT_THAT(Tests::readString(file_), HasSubstr(title));
    std::uint32_t const tracks = materialPackageOf(headerMetadataOf(file_.c_str(), dictionary_).get()).tracksCount();
    edit(file_.c_str(), dictionary_,
        [&](auto const& metadata) { remove(*metadata, materialPackageOf(metadata.get()).track(tracks - 1)); });
    EXPECT_THAT(Tests::readString(file_), Not(HasSubstr(title)));
    EXPECT_EQ(materialPackageOf(headerMetadataOf(file_.c_str(), dictionary_).get()).tracksCount(), tracks - 1);
}

TEST_F(Editing, DescribesScenesOfAFileWithoutRoom)
{
    std::wstring const input = Tests::dataFile(L"op1a-mpeg2-pcm.mxf");
    Change const change = [](auto const& metadata) {
        addScenes(metadata, {{10, 5, L"Morning"}, {15, 10, L"Noon"}, {30, 10, L"Evening"}});
    };
    Tests::writeFile(file_, Tests::readFile(input));
    EXPECT_FALSE(edit(file_.c_str(), dictionary_, change));
    copyWithRoom(input.c_str(), file_.c_str(), dictionary_);
    EXPECT_TRUE(edit(file_.c_str(), dictionary_, change));
    EXPECT_EQ(essenceOf(file_), essenceOf(input));
    EXPECT_TRUE(Tests::OpenFile(file_).essence()->seek(1));

    auto const metadata = headerMetadataOf(file_.c_str(), dictionary_);
    MaterialPackage const& package = materialPackageOf(metadata.get());
    auto const& track = dynamic_cast<TimelineTrack&>(*package.track(package.tracksCount() - 1));
    std::vector<long long> starts;
    long long end = 0;
    for (unsigned int i = 0; i < track.sequence()->structuralComponentsCount(); ++i) {
        StructuralComponent const& component = *track.sequence()->structuralComponent(i);
        if (dynamic_cast<DMSegment const*>(&component))
            starts.push_back(end);
        end += component.duration()->value();
    }
    EXPECT_THAT(starts, ElementsAre(10, 15, 30));
    EXPECT_EQ(end, 50);
    EXPECT_EQ(*track.editRate(), Types::Rational(25, 1));
    EXPECT_EQ(Metadata::verifyPartitionMetadataStatus(*metadata, true), Packs::PartitionPack::CLOSED_COMPLETE);
}

TEST_F(Editing, SavesXMLThatParsersRead)
{
    auto const metadata = headerMetadataOf(file_.c_str(), dictionary_);
    std::wstring const xml = folder_ / L"own.xml", regXML = folder_ / L"reg.xml";
    saveXML(*metadata, xml.c_str());
    saveRegXML(*headerMetadataOf(file_.c_str(), Tests::regXMLDictionary()), regXML.c_str());
    Tests::outputOf("xmllint --noout " + Tests::shellWord(xml) + " " + Tests::shellWord(regXML));

    auto const copy = loadXML(xml.c_str(), dictionary_);
    EXPECT_EQ(copy->size(), metadata->size());
    EXPECT_EQ(materialPackageOf(copy.get()).tracksCount(), materialPackageOf(metadata.get()).tracksCount());
}

} // namespace
