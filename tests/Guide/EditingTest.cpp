// The functions of this file are the code of docs/editing.md, with that of Editing.cpp.

#include "Editing.h"

#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/Exceptions/Exceptions.h>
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
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

namespace {

bool rename(wchar_t const* path, Dictionary const& dictionary, wchar_t const* name)
{
    Types::UTF16String const value(name);
    return edit(path, dictionary, [&](auto const& metadata) { materialPackageOf(metadata.get()).packageName(&value); });
}

// The value must be of the type that the dictionary gives the property.
void set(Metadata::MetadataSet& set, Types::UniversalLabel const& property, Types::SimpleDataType const& value)
{
    dynamic_cast<Metadata::SimpleElement&>(*set.find(property)).set(value.clone());
}

bool setMaximumLuminance(wchar_t const* path, Dictionary const& dictionary, std::uint32_t candelas)
{
    Types::UniversalLabel const maximumLuminance(
        L"06.0e.2b.34.01.01.01.0e.04.20.04.01.01.03.00.00", Types::DOTTED_HEXADECIMAL_REPRESENTATION);
    return edit(path, dictionary, [&](auto const& metadata) {
        for (Metadata::MetadataSet* const descriptor : metadata->find(StructuralMetadataKeys::mpeg2VideoDescriptor()))
            set(*descriptor, maximumLuminance, Types::UInt32(candelas * 10'000)); // in units of 0.0001 cd/m2
    });
}

void remove(Metadata::PartitionMetadata& metadata, Metadata::MetadataSet* set)
{
    using Manager = Metadata::Listeners::MetadataSetRelationshipManager;
    SharedPtr<Manager> const manager(new Manager(&metadata));
    metadata.addMetadataListener(manager, true); // With true it hears of what is there already.
    manager->cascadeDelete(set);
    metadata.removeMetadataListener(manager);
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

        Types::UTF16String const company(L"Company"), product(L"Product"), version(L"1.0");
        Types::UUID const productUID(L"0a1b2c3d-4e5f-4a6b-8c7d-9e0f1a2b3c4d", Types::RFC4122_REPRESENTATION);
        Types::Timestamp const now = TimeStamp::getCurrentDate();
        auto& application =
            dynamic_cast<Identification&>(*metadata->createMetadataSet(StructuralMetadataKeys::identification()));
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

using namespace Metadata::DMS1::DMS1MetadataKeys;
using namespace Metadata::DMS1::DMS1MetadataULs;

// Adds a framework that owns a set with the title.
void describe(Metadata::DescriptiveMetadataHolder& holder, DMSegment* segment, KLV::Key const& framework,
    std::wstring const& title)
{
    Metadata::MetadataSet* const description = holder.createFramework(segment, Types::UniversalLabel(framework));
    Metadata::MetadataSet* const owned = holder.getMetadata()->createMetadataSet(titles());
    dynamic_cast<Metadata::BatchReferenceElement&>(*description->find(titlesSets())).append(owned);
    set(*owned, mainTitle(), Types::UTF16String(title.c_str()));
}

void addTitle(SharedPtr<Metadata::PartitionMetadata> const& metadata, std::wstring const& title)
{
    Metadata::DescriptiveMetadataHolder holder;
    holder.setMetadata(metadata);
    Track* const track = holder.createDescriptiveMetadataTrack(L"Production", Metadata::STATIC_TRACK);
    describe(holder, holder.createSegment(0, 0, track), productionFramework(), title);
}

struct Scene {
    long long start; // in frames from the beginning of the file
    long long duration;
    std::wstring title;
};

void addScenes(SharedPtr<Metadata::PartitionMetadata> const& metadata, std::vector<Scene> const& scenes)
{
    // The timecode track tells the rate of the file and its duration in frames.
    TimelineTrack const* const timecode = getTimecodeTrack(materialPackageOf(metadata.get()));
    if (!timecode || !timecode->sequence()->duration())
        throw std::runtime_error("The file does not tell how long it is.");
    Metadata::DescriptiveMetadataHolder holder;
    holder.setMetadata(metadata);
    auto& track =
        dynamic_cast<TimelineTrack&>(*holder.createDescriptiveMetadataTrack(L"Scenes", Metadata::TIMELINE_TRACK));
    track.editRate(timecode->editRate());
    Sequence& sequence = *track.sequence();
    sequence.duration(timecode->sequence()->duration());

    // What stands on a timeline track follows one another, so fillers take up the time between the scenes.
    long long end = 0;
    auto const fillUpTo = [&](long long start) {
        if (start < end)
            throw std::runtime_error("Scenes overlap, or last longer than the file.");
        if (start == end)
            return;
        Types::Length const gap(start - end);
        auto& filler = dynamic_cast<Filler&>(*metadata->createMetadataSet(StructuralMetadataKeys::fillerObject()));
        filler.dataDefinition(sequence.dataDefinition());
        filler.duration(&gap);
        sequence.addStructuralComponent(sequence.structuralComponentsCount(), &filler);
    };
    for (Scene const& scene : scenes) {
        fillUpTo(scene.start);
        describe(holder, holder.createSegment(scene.start, scene.duration, &track), sceneFramework(), scene.title);
        end = scene.start + scene.duration;
    }
    if (long long const duration = sequence.duration()->value(); duration >= 0) // It is -1 while it is not known.
        fillUpTo(duration);
}

// The tests begin here.

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

SharedPtr<Metadata::PartitionMetadata> headerMetadataOf(wchar_t const* path, Dictionary const& dictionary)
{
    DataIO::File::FileDataSource file(path, -1);
    MXFIO::Reader2 reader(file, dictionary, MAXIMUM_TO_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    return reader.backwardFirstPartitionWithFinalMetadata()->metadata();
}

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
    Change const incomplete = [](auto const& metadata) {
        metadata->createMetadataSet(StructuralMetadataKeys::identification());
    };
    EXPECT_THROW(edit(file_.c_str(), dictionary_, incomplete), std::runtime_error);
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

TEST_F(Editing, ChangesAFileWhoseLengthFieldsAreShort)
{
    auto const before = Tests::readFile(Tests::dataFile(L"opatom-pcm.mxf"));
    Tests::writeFile(file_, before);
    EXPECT_THROW(renameTo(std::wstring(40'000, L'x').c_str()), Exceptions::BaseException);
    EXPECT_TRUE(Tests::readFile(file_) == before);

    std::string const name(61, 'x');
    EXPECT_TRUE(renameTo(std::wstring(61, L'x').c_str()));
    EXPECT_EQ(Tests::ffprobe("-show_entries format_tags=material_package_name", file_), name + "\n");
}

TEST_F(Editing, SetsAPropertyThatHasNoSetter)
{
    EXPECT_TRUE(setMaximumLuminance(file_.c_str(), dictionary_, 1000));
    std::string const item("\0\4\0\x98\x96\x80", 6); // the length and the value
    EXPECT_THAT(Tests::readString(file_), HasSubstr(item));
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
    EXPECT_FALSE(*package.packageModifiedDate() < *application->modifiedDate());
    EXPECT_FALSE(*preface.lastModifiedDate() < *application->modifiedDate());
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
    copyWithRoom(input.c_str(), file_.c_str(), dictionary_, 64 * 1024);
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

} // namespace
