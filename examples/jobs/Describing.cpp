#include "Describing.h"

#include "parts/EssenceTracks.h"

#include <Quorvel/Metadata/DMS1/DMS1MetadataKeys.h>
#include <Quorvel/Metadata/DMS1/DMS1MetadataULs.h>
#include <Quorvel/Metadata/DescriptiveMetadataHolder.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Metadata/Structural/IMFCommonAudioLabels.h>
#include <Quorvel/Metadata/Structural/MCALabels.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Types/Factories/UID.h>

#include <algorithm>
#include <stdexcept>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using namespace Quorvel::Metadata::DMS1::DMS1MetadataKeys;
using namespace Quorvel::Metadata::DMS1::DMS1MetadataULs;

Notes describeClip(
    wchar_t const* input, wchar_t const* output, Dictionary const& dictionary, Description const& description)
{
    std::uint64_t room = 4096 + 2 * description.title.size();
    for (Scene const& scene : description.scenes)
        room += 512 + 2 * scene.title.size(); // A scene takes about 400 bytes, and its title two for each letter.
    bool hadScenes = false;
    Notes notes = copyWithRoom(input, output, dictionary, room, [&](HeaderMetadata const& metadata) {
        hadScenes |= !metadata->find(sceneFramework()).empty();
        if (!description.languages.empty())
            setLanguages(metadata, description.languages);
        if (!description.title.empty())
            addTitle(metadata, description.title);
        if (!description.scenes.empty())
            addScenes(metadata, description.scenes);
    });
    if (hadScenes && !description.scenes.empty())
        notes.push_back("The file had scenes already. They stay, beside the new ones.");
    return notes;
}

// Sound

std::vector<GenericSoundEssenceDescriptor*> soundDescriptorsOf(HeaderMetadata const& metadata)
{
    std::vector<GenericSoundEssenceDescriptor*> sounds;
    for (auto const& [key, set] : *metadata)
        if (auto const* const source = dynamic_cast<SourcePackage const*>(set.get()))
            for (TimelineTrack const* const track : essenceTracksOf(*source)) {
                auto* const descriptor =
                    track->trackID() ? fileDescriptorForTrack(*source, track->trackID()->value()) : nullptr;
                if (auto* const sound = dynamic_cast<GenericSoundEssenceDescriptor*>(descriptor))
                    sounds.push_back(sound);
            }
    return sounds;
}

namespace {

/// Returns the labels of all channels, or of one of them.
std::vector<AudioChannelLabelSubDescriptor*> labelsOf(
    GenericSoundEssenceDescriptor const& sound, unsigned int number = 0)
{
    std::vector<AudioChannelLabelSubDescriptor*> labels;
    for (unsigned int i = 0; i < sound.linkedSubDescriptorsCount(); ++i)
        if (auto* const label = dynamic_cast<AudioChannelLabelSubDescriptor*>(sound.linkedSubDescriptor(i)))
            if (number == 0 || (label->mcaChannelID() ? label->mcaChannelID()->value() : 1) == number)
                labels.push_back(label);
    return labels;
}

unsigned int channelsOf(GenericSoundEssenceDescriptor const& sound)
{
    return sound.channelCount() ? sound.channelCount()->value() : 1;
}

} // namespace

MCALabelSubDescriptor& labelChannel(Metadata::PartitionMetadata& metadata, GenericSoundEssenceDescriptor& sound,
    unsigned int number, Types::UniversalLabel const* kind)
{
    if (number == 0 || number > channelsOf(sound))
        throw std::runtime_error("The sound has no channel " + std::to_string(number) + ".");
    auto labels = labelsOf(sound, number);
    if (labels.empty()) {
        Types::UUID const identity = Types::Factories::UID::generateUUID(Types::Factories::UID::TIME_SNAP_VERSION_4);
        Types::UInt32 const channel(number);
        labels.push_back(dynamic_cast<AudioChannelLabelSubDescriptor*>(
            metadata.createMetadataSet(StructuralMetadataKeys::audioChannelLabelSubDescriptor())));
        labels[0]->mcaLinkID(&identity);
        labels[0]->mcaChannelID(&channel);
        sound.addLinkedSubDescriptor(sound.linkedSubDescriptorsCount(), labels[0]);
    }
    for (std::size_t i = 1; i < labels.size(); ++i)
        remove(metadata, labels[i]);

    if (!kind) // There are 127 of these, and other numbers throw.
        kind = &IMFCommonAudioLabels::AudioChannel::numberedSourceChannel(
            static_cast<unsigned char>(std::min(number, 255U)));
    Types::UTF16String const symbol = registeredMCATagSymbol(*kind), name = registeredMCATagName(*kind);
    labels[0]->mcaLabelDictionaryID(kind);
    labels[0]->mcaTagSymbol(&symbol);
    if (labels[0]->mcaTagName())
        labels[0]->mcaTagName(&name);
    return *labels[0];
}

void setLanguages(HeaderMetadata const& metadata, std::vector<std::string> const& languages)
{
    auto const sounds = soundDescriptorsOf(metadata);
    if (sounds.size() != languages.size())
        throw std::runtime_error("Each sound track needs a language, and the file has " +
                                 std::to_string(sounds.size()) + " of these tracks.");
    for (std::size_t i = 0; i < sounds.size(); ++i) {
        if (labelsOf(*sounds[i]).empty())
            for (unsigned int number = 1; number <= channelsOf(*sounds[i]); ++number)
                labelChannel(*metadata, *sounds[i], number);
        // The language stands at the labels of the channels and of their groups.
        Types::ISO8String const language(languages[i].c_str());
        for (unsigned int j = 0; j < sounds[i]->linkedSubDescriptorsCount(); ++j)
            if (auto* const label = dynamic_cast<MCALabelSubDescriptor*>(sounds[i]->linkedSubDescriptor(j)))
                label->rfc5646SpokenLanguage(&language);
    }
}

// Titles and scenes

namespace {

/// Sets the main title of a production or a scene.
void setTitle(Metadata::PartitionMetadata& metadata, Metadata::MetadataSet& framework, std::wstring const& title)
{
    auto& list = dynamic_cast<Metadata::BatchReferenceElement&>(*framework.find(titlesSets()));
    Metadata::MetadataSet* owned = nullptr;
    if (list.size() > 0)
        owned = metadata.findFirst(
            Metadata::MetadataULs::instanceUID(), dynamic_cast<Types::Reference const&>(list.at(0)).uuid());
    if (!owned) {
        owned = metadata.createMetadataSet(titles());
        list.append(owned);
    }
    setProperty(*owned, mainTitle(), Types::UTF16String(title.c_str()));
}

/// Adds a filler to the end of a sequence.
void addGap(Metadata::PartitionMetadata& metadata, Sequence& sequence, long long duration)
{
    Types::Length const length(duration);
    auto& filler = dynamic_cast<Filler&>(*metadata.createMetadataSet(StructuralMetadataKeys::fillerObject()));
    filler.dataDefinition(sequence.dataDefinition());
    filler.duration(&length);
    sequence.addStructuralComponent(sequence.structuralComponentsCount(), &filler);
}

} // namespace

void addTitle(HeaderMetadata const& metadata, std::wstring const& title)
{
    auto const productions = metadata->find(productionFramework());
    if (!productions.empty())
        return setTitle(*metadata, *productions[0], title);
    Metadata::DescriptiveMetadataHolder holder;
    holder.setMetadata(metadata);
    Track* const track = holder.createDescriptiveMetadataTrack(L"Production", Metadata::STATIC_TRACK);
    setTitle(*metadata,
        *holder.createFramework(holder.createSegment(0, 0, track), Types::UniversalLabel(productionFramework())),
        title);
}

void addScenes(HeaderMetadata const& metadata, std::vector<Scene> const& scenes)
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
        if (start > end)
            addGap(*metadata, sequence, start - end);
    };
    for (Scene const& scene : scenes) {
        if (scene.duration < 1)
            throw std::runtime_error("A scene has no duration.");
        fillUpTo(scene.start);
        auto* const segment = holder.createSegment(scene.start, scene.duration, &track);
        setTitle(*metadata, *holder.createFramework(segment, Types::UniversalLabel(sceneFramework())), scene.title);
        end = scene.start + scene.duration;
    }
    if (long long const duration = sequence.duration()->value(); duration >= 0) // It is -1 while it is not known.
        fillUpTo(duration);
}

} // namespace Jobs
