// The functions of this file are the code of docs/describing.md.

#include "OldEditing.h"

#include <Quorvel/Metadata/DMS1/DMS1MetadataKeys.h>
#include <Quorvel/Metadata/DMS1/DMS1MetadataULs.h>
#include <Quorvel/Metadata/DescriptiveMetadataHolder.h>
#include <Quorvel/Metadata/Structural/IMFCommonAudioLabels.h>
#include <Quorvel/Metadata/Structural/MCALabels.h>

#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

namespace {

struct Scene {
    long long start; // in frames from the beginning of the file
    long long duration;
    std::wstring title;
};

// These functions work within `edit`. The first takes a language for each sound track, in their order.
void setLanguages(SharedPtr<Metadata::PartitionMetadata> const& metadata, std::vector<std::string> const& languages);
void addTitle(SharedPtr<Metadata::PartitionMetadata> const& metadata, std::wstring const& title);
void addScenes(SharedPtr<Metadata::PartitionMetadata> const& metadata, std::vector<Scene> const& scenes);

void describeClip(wchar_t const* input, wchar_t const* output, Dictionary const& dictionary)
{
    copyWithRoom(input, output, dictionary, 65536); // A title or a scene takes about 400 bytes.
    edit(output, dictionary, [](auto const& metadata) {
        setLanguages(metadata, {"en-GB"});
        addTitle(metadata, L"A day at sea");
        addScenes(metadata, {{10, 5, L"Sunrise"}, {15, 10, L"Noon"}, {30, 10, L"Sunset"}});
    });
}

MCALabelSubDescriptor& labelChannel(
    Metadata::PartitionMetadata& metadata, GenericSoundEssenceDescriptor& sound, unsigned int number)
{
    Types::UniversalLabel const& kind = IMFCommonAudioLabels::AudioChannel::numberedSourceChannel(number);
    Types::UTF16String const symbol = registeredMCATagSymbol(kind);
    Types::UUID const identity = Types::Factories::UID::generateUUID(Types::Factories::UID::TIME_SNAP_VERSION_4);
    Types::UInt32 const channel(number);
    auto& label = dynamic_cast<MCALabelSubDescriptor&>(
        *metadata.createMetadataSet(StructuralMetadataKeys::audioChannelLabelSubDescriptor()));
    label.mcaLabelDictionaryID(&kind);
    label.mcaTagSymbol(&symbol);
    label.mcaLinkID(&identity);
    label.mcaChannelID(&channel);
    sound.addLinkedSubDescriptor(sound.linkedSubDescriptorsCount(), &label);
    return label;
}

// The language stands at the labels of the channels.
void setLanguage(
    Metadata::PartitionMetadata& metadata, GenericSoundEssenceDescriptor& sound, std::string const& language)
{
    std::vector<MCALabelSubDescriptor*> labels;
    for (unsigned int i = 0; i < sound.linkedSubDescriptorsCount(); ++i)
        if (auto* const label = dynamic_cast<MCALabelSubDescriptor*>(sound.linkedSubDescriptor(i)))
            labels.push_back(label);
    if (labels.empty()) { // Then the channels become numbered sources.
        unsigned int const channels = sound.channelCount() ? sound.channelCount()->value() : 1;
        for (unsigned int i = 1; i <= channels; ++i)
            labels.push_back(&labelChannel(metadata, sound, i));
    }
    Types::ISO8String const tag(language.c_str());
    for (MCALabelSubDescriptor* const label : labels)
        label->rfc5646SpokenLanguage(&tag);
}

void setLanguages(SharedPtr<Metadata::PartitionMetadata> const& metadata, std::vector<std::string> const& languages)
{
    std::vector<GenericSoundEssenceDescriptor*> sounds;
    for (auto const& [key, object] : *metadata)
        if (auto const* const source = dynamic_cast<SourcePackage const*>(object.get())) {
            std::list<TimelineTrack*> tracks;
            getAllEssenceTracks(*source, tracks);
            for (TimelineTrack const* const track : tracks) {
                auto* const descriptor = fileDescriptorForTrack(*source, track->trackID()->value());
                if (auto* const sound = dynamic_cast<GenericSoundEssenceDescriptor*>(descriptor))
                    sounds.push_back(sound);
            }
        }
    if (sounds.size() != languages.size())
        throw std::runtime_error("The file has another number of sound tracks.");
    for (std::size_t i = 0; i < sounds.size(); ++i)
        setLanguage(*metadata, *sounds[i], languages[i]);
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
    setProperty(*owned, mainTitle(), Types::UTF16String(title.c_str()));
}

void addTitle(SharedPtr<Metadata::PartitionMetadata> const& metadata, std::wstring const& title)
{
    Metadata::DescriptiveMetadataHolder holder;
    holder.setMetadata(metadata);
    Track* const track = holder.createDescriptiveMetadataTrack(L"Production", Metadata::STATIC_TRACK);
    describe(holder, holder.createSegment(0, 0, track), productionFramework(), title);
}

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

    // The components of a timeline track follow one another, so fillers take up the time between the scenes.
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

class Describing : public testing::Test {
protected:
    Describing()
    {
        copyWithRoom(Tests::dataFile(L"op1a-mpeg2-pcm.mxf").c_str(), file_.c_str(), dictionary_, 64 * 1024);
    }

    void change(Change const& change) { edit(file_.c_str(), dictionary_, change); }
    std::string text() const { return Tests::readString(file_); }

    Dictionary dictionary_ = loadDictionary(Tests::dictionaryFile().c_str());
    Tests::TemporaryFolder folder_;
    std::wstring file_ = folder_ / L"file.mxf";
};

TEST_F(Describing, NamesLanguages)
{
    for (char const* const language : {"de", "en-GB"}) // The second one replaces the first.
        change([&](auto const& metadata) { setLanguages(metadata, {language}); });
    EXPECT_EQ(Tests::outputOf("mediainfo --Inform='Audio;%Language%' " + Tests::shellWord(file_)), "en-GB\n");
    EXPECT_EQ(Tests::ffprobe("-select_streams a -show_entries stream_tags=language", file_), "eng\n");
    EXPECT_THROW(change([](auto const& metadata) { setLanguages(metadata, {"de", "en"}); }), std::runtime_error);
}

TEST_F(Describing, AddsATitleThatCanBeRemovedAgain)
{
    std::string const title("\0T\0w\0i\0l\0i\0g\0h\0t", 16);
    change([](auto const& metadata) { addTitle(metadata, L"Twilight"); });
    EXPECT_THAT(text(), testing::HasSubstr(title));
    change([](auto const& metadata) {
        MaterialPackage const& package = materialPackageOf(metadata.get());
        remove(*metadata, package.track(package.tracksCount() - 1));
    });
    EXPECT_THAT(text(), testing::Not(testing::HasSubstr(title)));
    EXPECT_EQ(Tests::OpenFile(file_).materialPackage().tracksCount(), 3);
}

TEST_F(Describing, PutsScenesWhereTheyPlay)
{
    describeClip(Tests::dataFile(L"op1a-mpeg2-pcm.mxf").c_str(), file_.c_str(), dictionary_);
    Tests::OpenFile const file(file_);
    MaterialPackage const& package = file.materialPackage();
    auto const& track = dynamic_cast<TimelineTrack&>(*package.track(package.tracksCount() - 1));
    std::vector<long long> starts;
    long long end = 0;
    for (unsigned int i = 0; i < track.sequence()->structuralComponentsCount(); ++i) {
        StructuralComponent const& component = *track.sequence()->structuralComponent(i);
        if (dynamic_cast<DMSegment const*>(&component))
            starts.push_back(end);
        end += component.duration()->value();
    }
    EXPECT_THAT(starts, testing::ElementsAre(10, 15, 30));
    EXPECT_EQ(end, 50);
    EXPECT_EQ(*track.editRate(), Types::Rational(25, 1));
}

} // namespace
