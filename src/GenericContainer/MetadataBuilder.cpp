/*
 * Describes essence in the header metadata while its units are being counted. The first counted
 * unit fixes the edit rate and creates the track, and later ones only advance sampleIndex_. Tracks
 * and descriptors are remembered as plain pointers in tracks_ and descriptors_, so the sets must
 * stay alive until finish() has written the final durations into them. After finish() no unit is
 * counted any more.
 */
#include <Quorvel/GenericContainer/MetadataBuilder.h>

#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/Metadata/NewSets.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/MultipleDescriptor.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/PrefaceFunctions.h>
#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/SourceClip.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>
#include <Quorvel/Templates/Fractions.h>
#include <Quorvel/Utils/Time.h>

#include <utility>

namespace Quorvel::GenericContainer {

using namespace Metadata::Structural;
using Templates::Rational;

namespace {

Preface& prefaceOf(Metadata::PartitionMetadata const& metadata)
{
    Preface* const preface = findPreface(metadata);
    if (!preface)
        QUORVEL_THROW(InvalidStructure, "The header metadata has no Preface.");
    return *preface;
}

} // namespace

MetadataBuilder::MetadataBuilder(Setup const& setup) : setup_(setup), preface_(prefaceOf(setup.metadata))
{
    if (!setup.package)
        QUORVEL_THROW(InvalidStructure, "There is no SourcePackage to describe the essence in.");
}

MetadataBuilder::MetadataBuilder(Metadata::PartitionMetadata& metadata, SourcePackage* package,
    MultipleDescriptor* multipleDescriptor, unsigned int trackNumber, unsigned int trackId,
    Rational<int> const& preChargeDuration, Rational<int> const& duration)
    : MetadataBuilder(Setup{metadata, package, multipleDescriptor, trackNumber, trackId, preChargeDuration, duration})
{
}

MetadataBuilder::~MetadataBuilder() = default;

bool MetadataBuilder::countUnit(
    Types::UniversalLabel const& dataDefinition, Rational<int> const& editRate, long long samples)
{
    if (finished_)
        return false;
    if (!noEssenceTracks()) {
        sampleIndex_ += samples;
        return false;
    }
    // The rate must be set before the track is created, since createEssenceTrack converts the
    // duration with it.
    editRate_ = editRate;
    createEssenceTrack(dataDefinition, trackNumber());
    // One sample less is added for the first unit, so that the index stands on its last sample and
    // not behind it: a unit of 1920 samples moves it by 1919.
    sampleIndex_ += samples - 1;
    return true;
}

Track* MetadataBuilder::createEssenceTrack(Types::UniversalLabel const& dataDefinition, unsigned int trackNumber)
{
    long long const duration = toEditUnits(setup_.duration);
    TimelineTrack* const track = createTimelineTrack(setup_.metadata, *setup_.package, dataDefinition, nextTrackId(),
        trackNumber, Types::Position(sampleIndex_), editRate_, duration);
    if (!track)
        QUORVEL_THROW(InvalidStructure, "The SourcePackage does not take the essence track.");
    addSourceClip(
        setup_.metadata, track->sequence(), dataDefinition, static_cast<unsigned long long>(sampleIndex_), duration);
    tracks_.push_back(track);
    return track;
}

FileDescriptor& MetadataBuilder::createFileDescriptor(KLV::Key const& key, Types::UniversalLabel const& containerLabel,
    Rational<int> const& sampleRate, bool (*isOfClass)(FileDescriptor const*))
{
    Metadata::NewSets sets(setup_.metadata);
    auto& descriptor = sets.create<FileDescriptor>(key);
    // The key decides the class of the new set, so the caller's check comes before anything is
    // written to it.
    if (!isOfClass(&descriptor))
        QUORVEL_THROW(InvalidMetadataSet, "The key does not stand for a set of this class.");
    setProperty(descriptor, &FileDescriptor::sampleRate, sampleRate);
    descriptor.essenceContainer(&containerLabel);
    if (TimelineTrack const* const track = lastTrack())
        descriptor.linkedTrack(track);
    setDescriptorToPackage(&descriptor);
    // This comes after the descriptor has been filled and attached, so an exception on the way
    // leaves the sets unkept.
    sets.keep();
    return descriptor;
}

void MetadataBuilder::createMultipleDescriptorAsNeeded(
    Types::UniversalLabel const& containerLabel, Rational<int> const& sampleRate)
{
    if (setup_.multipleDescriptor)
        return;
    // The member is assigned only once the descriptor exists. Until then setDescriptorToPackage
    // finds it null and attaches to the package; from then on new descriptors go below this one.
    setup_.multipleDescriptor =
        &createDescriptor<MultipleDescriptor>(StructuralMetadataKeys::multipleDescriptor(), containerLabel, sampleRate);
    // The descriptor stands for all the tracks together, so a link to the last track must not
    // remain.
    setup_.multipleDescriptor->linkedTrack(nullptr);
}

void MetadataBuilder::setDescriptorToPackage(FileDescriptor* descriptor)
{
    if (MultipleDescriptor* const multiple = setup_.multipleDescriptor)
        multiple->addSubDescriptor(multiple->subDescriptorsCount(), descriptor);
    else
        setup_.package->descriptor(descriptor);
    // A null descriptor is passed on but not remembered, because finish() dereferences each entry.
    if (descriptor)
        descriptors_.push_back(descriptor);
}

void MetadataBuilder::finish()
{
    // A second call does nothing, so durations are written once.
    if (std::exchange(finished_, true))
        return;
    long long const duration = containerDuration();
    for (FileDescriptor* const descriptor : descriptors_)
        setProperty(*descriptor, &FileDescriptor::containerDuration, duration);
    for (TimelineTrack const* const track : tracks_)
        closeTrack(*track, duration);
}

/// Returns the number of edit units that the counted samples reach into.
long long MetadataBuilder::containerDuration() const
{
    long long const samples = currentSampleCount();
    Rational<int> const rate = sampleRate();
    if (rate == 0 || rate == editRate_)
        return samples;
    // A started edit unit counts as a whole one. At 48000 samples per second and an edit rate of
    // 25, 48000 samples give 25 units and 48001 give 26.
    return roundedUp(Rational<long long>(samples) / widened(rate) * widened(editRate_));
}

void MetadataBuilder::closeTrack(TimelineTrack const& track, long long containerDuration) const
{
    Sequence* const sequence = track.sequence();
    SourceClip* const clip = getLastSourceClip(sequence);
    if (!clip)
        QUORVEL_THROW(InvalidStructure, "The essence track does not end with a SourceClip.");
    // A duration of zero or more that is already there is kept; a missing or negative one counts
    // as unknown.
    if (!sequence->duration() || sequence->duration()->value() < 0) {
        long long const origin = track.origin() ? track.origin()->value() : 0;
        // With an origin of 10, a pre-charge of 0.4 seconds at 25 units per second and a container
        // of 100 units, this is 10 - 10 + 100 = 100.
        setProperty(*sequence, &Sequence::duration, origin - toEditUnits(setup_.preChargeDuration) + containerDuration);
    }
    long long const start = clip->startPosition() ? clip->startPosition()->value() : 0;
    // The sequence has a duration by now, so it can be read without a check. A sequence of 100 and
    // a start of 10 leave 90 for the clip.
    setProperty(*clip, &SourceClip::duration, sequence->duration()->value() - start);
}

long long MetadataBuilder::toEditUnits(Rational<int> const& seconds) const
{
    return Utils::Time::convertSecondsToEditUnit(widened(seconds), editRate_);
}

SourceClip* MetadataBuilder::getLastSourceClip(Sequence* sequence)
{
    unsigned int const count = sequence ? sequence->structuralComponentsCount() : 0;
    // The test for zero also keeps count - 1 from wrapping around. A last component of another
    // class gives null as well.
    return count == 0 ? nullptr : dynamic_cast<SourceClip*>(sequence->structuralComponent(count - 1));
}

bool MetadataBuilder::isEssenceSequence(Sequence const& sequence)
{
    return sequence.dataDefinition() && isEssenceDataDefinition(*sequence.dataDefinition());
}

bool MetadataBuilder::isDescriptiveMetadataSequence(Sequence const& sequence)
{
    return sequence.dataDefinition() && *sequence.dataDefinition() == DataDefinitionULs::descriptiveMetadata();
}

} // namespace Quorvel::GenericContainer
