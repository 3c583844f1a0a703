#include <Quorvel/GenericContainer/Wave/WaveMetadataCollector.h>

#include <Quorvel/Essence/AES3/ChannelStatus.h>
#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/GenericContainer/SoundCodings.h>
#include <Quorvel/GenericContainer/SoundDescriptors.h>
#include <Quorvel/GenericContainer/Wave/BroadcastExtension.h>
#include <Quorvel/GenericContainer/Wave/WaveExtendedReader.h>
#include <Quorvel/Metadata/Accessors.h>
#include <Quorvel/Metadata/DMS1/ClipFramework.h>
#include <Quorvel/Metadata/DMS1/DMS1MetadataKeys.h>
#include <Quorvel/Metadata/DMS1/DMS1MetadataULs.h>
#include <Quorvel/Metadata/NewSets.h>
#include <Quorvel/Metadata/Structural/AES3AudioEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/ContentStorage.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/Preface.h>
#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/SourceClip.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>
#include <Quorvel/Metadata/Structural/WAVEAudioPhysicalDescriptor.h>
#include <Quorvel/Types/Factories/TimeStamp.h>
#include <Quorvel/Types/Factories/UID.h>

namespace Quorvel::GenericContainer::Wave {

using namespace Metadata::Structural;
using Metadata::MetadataSet;
using Templates::Rational;
namespace DMS1Keys = Metadata::DMS1::DMS1MetadataKeys;
namespace DMS1ULs = Metadata::DMS1::DMS1MetadataULs;

namespace {

/// An identifier of zeros stands for none.
constexpr std::uint8_t ZEROS[32]{};

constexpr long long UNKNOWN_DURATION = -1;
/// A descriptive track has no essence element, and its TrackID stays clear of those that the container hands out.
constexpr unsigned int DESCRIPTIVE_TRACK_NUMBER = 0;
constexpr unsigned int FIRST_DESCRIPTIVE_TRACK_ID = 0x10001;

unsigned int freeDescriptiveTrackID(GenericPackage const& package)
{
    unsigned int trackID = FIRST_DESCRIPTIVE_TRACK_ID;
    while (package.track(Types::UInt32(trackID)))
        ++trackID;
    return trackID;
}

void setText(MetadataSet& set, Types::UniversalLabel const& label, char const* text)
{
    Types::UTF16String const value(widenedText(text).c_str());
    setValue(set, label, &value);
}

void addAnnotation(Metadata::NewSets& sets, MetadataSet& framework, char const* description)
{
    auto& annotation = sets.create<MetadataSet>(DMS1Keys::annotation());
    setText(annotation, DMS1ULs::annotationDescription(), description);
    appendReference(framework, DMS1ULs::annotationSets(), &annotation);
}

void addOrganisation(Metadata::NewSets& sets, MetadataSet& framework, char const* name)
{
    Types::UUID const noContactUID(ZEROS);
    auto& organisation = sets.create<MetadataSet>(DMS1Keys::organisation());
    setText(organisation, DMS1ULs::organisationMainName(), name);
    setValue(organisation, DMS1ULs::contactUID(), &noContactUID);
    auto& contacts = sets.create<MetadataSet>(DMS1Keys::contactsList());
    appendReference(contacts, DMS1ULs::organisationSets(), &organisation);
    setReference(framework, DMS1ULs::contactsListSet(), &contacts);
}

Types::UMID32 newSoundUMID()
{
    using namespace Types::Factories::UID;
    return generateBasicUMID(MATERIAL_SOUND, MNMI_SMPTE, INSTANCE_RANDOM, TIME_SNAP_VERSION_1, 0);
}

} // namespace

WaveMetadataCollector::WaveMetadataCollector(
    Setup const& setup, Types::UniversalLabel const& essenceContainerLabel, bool wrapInAES3)
    : MetadataBuilder(setup),
      essenceContainerLabel_(essenceContainerLabel),
      wrapInAES3_(wrapInAES3)
{
}

void WaveMetadataCollector::receiveHeaders(
    WaveExtendedReader const& reader, Rational<int> const& editRate, std::uint32_t editUnits)
{
    if (!countUnit(DataDefinitionULs::audio(), editRate, editUnits))
        return;
    if (wrapInAES3_)
        return createAES3Descriptor(reader);
    createDescriptor(reader);
    if (reader.hasBExtInfo())
        parseBExtInfoMetadata(reader);
}

void WaveMetadataCollector::finish()
{
    if (finished_)
        return;
    MetadataBuilder::finish();
    if (physicalTrack_)
        closeTrack(*physicalTrack_, currentSampleCount());
    if (descriptiveTrack_)
        closeDescriptiveTrack();
}

// Descriptors

template <typename Descriptor>
Descriptor& WaveMetadataCollector::createSoundDescriptor(KLV::Key const& key, WaveExtendedReader const& reader)
{
    SoundValues values{.audioSamplingRate = static_cast<int>(reader.samplesPerSecond()),
        .channelCount = reader.numberOfChannels(),
        .quantizationBits = reader.bitsPerSample(),
        .locked = true};
    if (reader.compressionType() == WAVE_FORMAT_ALAW)
        values.soundEssenceCompression = SoundCodings::A_LAW();
    auto& descriptor = MetadataBuilder::createDescriptor<Descriptor>(key, essenceContainerLabel_, editRate_);
    describe(descriptor, values);
    return descriptor;
}

void WaveMetadataCollector::createDescriptor(WaveExtendedReader const& reader)
{
    if (forcedGeneric_) {
        createSoundDescriptor<GenericSoundEssenceDescriptor>(
            StructuralMetadataKeys::genericSoundEssenceDescriptor(), reader);
        return;
    }
    auto& descriptor =
        createSoundDescriptor<WAVEAudioEssenceDescriptor>(StructuralMetadataKeys::waveAudioEssenceDescriptor(), reader);
    describeSampleFrames(descriptor, reader.numberBlockAlign(), reader.avgBytesPerSecond());
}

void WaveMetadataCollector::createAES3Descriptor(WaveExtendedReader const& reader)
{
    Essence::AES3::ChannelStatus status;
    status.professionalUse(true);
    status.audioSignalEmphasis(Essence::AES3::ChannelStatus::EMPHASIS_NONE);
    status.samplingFrequency(static_cast<int>(reader.samplesPerSecond()));

    auto& descriptor =
        createSoundDescriptor<AES3AudioEssenceDescriptor>(StructuralMetadataKeys::aes3AudioEssenceDescriptor(), reader);
    describeSampleFrames(descriptor, reader.numberBlockAlign(), reader.avgBytesPerSecond());
    describeChannelStatus(descriptor, reader.numberOfChannels(), status);
}

// The broadcast extension

void WaveMetadataCollector::parseBExtInfoMetadata(WaveExtendedReader const& reader)
{
    Types::Timestamp const created = updateSourcePackage(reader);
    createClipFramework(reader);
    if (!reader.bextCodingHistory().empty())
        appendCodingHistory(reader, created);
}

/// Returns the creation date that the package has afterwards.
Types::Timestamp WaveMetadataCollector::updateSourcePackage(WaveExtendedReader const& reader)
{
    SourcePackage& package = *sourcePackage();
    Types::Timestamp const* const former = package.packageCreationDate();
    Types::Timestamp const created =
        originationOf(reader).value_or(former ? *former : Types::Factories::TimeStamp::getCurrentDate());
    package.packageCreationDate(&created);

    Types::UMID32 const umid(reader.bextUMID());
    if (umid != Types::UMID32(ZEROS))
        package.packageUID(&umid);
    return created;
}

void WaveMetadataCollector::createClipFramework(WaveExtendedReader const& reader)
{
    descriptiveTrack_ = createTimelineTrack(partitionMetadata(), *sourcePackage(),
        DataDefinitionULs::descriptiveMetadata(), freeDescriptiveTrackID(*sourcePackage()), DESCRIPTIVE_TRACK_NUMBER,
        Types::Position(0), editRate_, UNKNOWN_DURATION);
    MetadataSet& framework = *Metadata::DMS1::createClipFramework(
        partitionMetadata(), descriptiveTrack_, "en", Metadata::DMS1::ClipFrameworkClipKind::Sound);

    Metadata::NewSets sets(partitionMetadata());
    addAnnotation(sets, framework, reader.bextDescription());
    addOrganisation(sets, framework, reader.bextOriginator());
    Types::ISO7String const clipNumber(reader.bextOriginatorReference());
    setValue(framework, DMS1ULs::clipNumber(), &clipNumber);
    sets.keep();
}

void WaveMetadataCollector::appendCodingHistory(WaveExtendedReader const& reader, Types::Timestamp const& created)
{
    ContentStorage* const storage = preface().contentStorage();
    if (!storage)
        QUORVEL_THROW(InvalidStructure, "The header metadata has no ContentStorage.");
    Types::UMID32 const packageUID = newSoundUMID();

    Metadata::NewSets sets(partitionMetadata());
    auto& descriptor = sets.create<WAVEAudioPhysicalDescriptor>(StructuralMetadataKeys::waveAudioPhysicalDescriptor());
    setProperty(descriptor, &WAVEAudioPhysicalDescriptor::codingHistory,
        widenedText(reader.bextCodingHistory().c_str()).c_str());
    auto& package = sets.create<SourcePackage>(StructuralMetadataKeys::sourcePackage());
    package.packageUID(&packageUID);
    package.packageCreationDate(&created);
    package.packageModifiedDate(&created);
    package.descriptor(&descriptor);
    TimelineTrack* const track = createTimelineTrack(partitionMetadata(), package, DataDefinitionULs::audio(),
        nextTrackId(), trackNumber(), Types::Position(0), editRate_, UNKNOWN_DURATION);
    if (!track)
        QUORVEL_THROW(InvalidStructure, "The physical SourcePackage does not take a track.");
    addSourceClip(partitionMetadata(), track->sequence(), DataDefinitionULs::audio(), 0, UNKNOWN_DURATION);
    storage->appendPackage(&package);
    sets.keep();

    physicalTrack_ = track;
    SourceClip& clip = *getLastSourceClip(lastTrack()->sequence());
    clip.sourcePackageUID(&packageUID);
    clip.sourceTrackID(track->trackID());
}

void WaveMetadataCollector::closeDescriptiveTrack()
{
    Sequence& sequence = *descriptiveTrack_->sequence();
    if (!sequence.duration() || sequence.duration()->value() < 0)
        setProperty(sequence, &Sequence::duration, currentSampleCount());
    setProperty(*sequence.structuralComponent(0), &StructuralComponent::duration, currentSampleCount());
}

} // namespace Quorvel::GenericContainer::Wave
