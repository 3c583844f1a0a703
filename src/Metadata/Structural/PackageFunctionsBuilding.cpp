/*
 * Builds timeline tracks and source clips in the metadata and links them to their parents. New
 * sets come from a NewSets object, are filled and attached, and only then confirmed with keep(),
 * so an exception on the way leaves the function before that call.
 */
#include <Quorvel/Metadata/Structural/PackageFunctions.h>

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Metadata/NewSets.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

namespace Quorvel::Metadata::Structural {

using Types::UniversalLabel;

// Adds a track with an empty sequence behind the tracks the package already has. An InvalidChange
// on the way gives null, so callers must check the result; other exceptions pass through.
TimelineTrack* createTimelineTrack(PartitionMetadata& metadata, GenericPackage& package,
    UniversalLabel const& dataDefinition, unsigned int trackID, unsigned int trackNumber, Types::Position origin,
    Templates::Rational<int> editRate, long long duration)
{
    // The setters take pointers, so the plain numbers need named objects to point at.
    Types::UInt32 const id(trackID);
    Types::UInt32 const number(trackNumber);
    Types::Rational const rate(editRate);
    Types::Length const length(duration);

    NewSets sets(metadata);
    try {
        auto& track = sets.create<TimelineTrack>(StructuralMetadataKeys::timelineTrack());
        track.trackID(&id);
        track.trackNumber(&number);
        track.editRate(&rate);
        track.origin(&origin);
        auto& sequence = sets.create<Sequence>(StructuralMetadataKeys::sequence());
        sequence.dataDefinition(&dataDefinition);
        sequence.duration(&length);
        track.sequence(&sequence);
        package.addTrack(package.tracksCount(), &track);
        sets.keep();
        return &track;
    } catch (Exceptions::InvalidChange const&) {
        return nullptr;
    }
}

// The sequence must not be null. Unlike in createTimelineTrack, an InvalidChange reaches the
// caller.
SourceClip* addSourceClip(PartitionMetadata& metadata, Sequence* sequence, UniversalLabel const& dataDefinition,
    unsigned long long startPosition, long long duration)
{
    Types::Position const start(static_cast<long long>(startPosition));
    Types::Length const length(duration);

    NewSets sets(metadata);
    auto& clip = sets.create<SourceClip>(StructuralMetadataKeys::sourceClip());
    clip.dataDefinition(&dataDefinition);
    clip.startPosition(&start);
    clip.duration(&length);
    // Both references are set to null, so a caller who wants the clip to point at a source has to
    // fill them in.
    clip.sourceTrack(nullptr);
    clip.sourcePackage(nullptr);
    // The current count as index puts the clip at the end, so clips follow in the order of the
    // calls.
    sequence->addStructuralComponent(sequence->structuralComponentsCount(), &clip);
    sets.keep();
    return &clip;
}

} // namespace Quorvel::Metadata::Structural
