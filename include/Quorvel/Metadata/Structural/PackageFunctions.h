#pragma once

#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Types/Numbers.h>
#include <Quorvel/Utils/SMPTETimeCode.h>

#include <list>

namespace Quorvel::Metadata {
class PartitionMetadata;
}

namespace Quorvel::Types {
class UniversalLabel;
}

namespace Quorvel::Metadata::Structural {

class FileDescriptor;
class GenericPackage;
class Sequence;
class SourceClip;
class SourcePackage;
class TimelineTrack;
class Track;

// Tracks

/// Essence is picture, sound or data. A track is what its sequence says; null is neither.
bool isEssenceTrack(Track const* track);
bool isEssenceDataDefinition(Types::UniversalLabel const& label);
bool isTimeCodeTrack(Track const* track);
bool isTimecodeDataDefinition(Types::UniversalLabel const& label);

/// Appends the timeline tracks of the package.
void getAllTimelineTracks(GenericPackage const& package, std::list<TimelineTrack*>& tracks);
/// Appends those with essence.
void getAllEssenceTracks(GenericPackage const& package, std::list<TimelineTrack*>& tracks);
/// The first timeline track with a timecode, or null.
TimelineTrack* getTimecodeTrack(GenericPackage const& package);

/// The descriptor of the track with that ID, or null. A package with one track needs no link between the two.
FileDescriptor* fileDescriptorForTrack(SourcePackage const& package, unsigned int trackID);
/// The label of the container that the track's essence is in, or null. Without a descriptor of its own, a picture or
/// sound track has the only one of its kind.
Types::UniversalLabel const* essenceULOfTrack(SourcePackage const& package, TimelineTrack const* track);

/// Whether the package has its essence in other files: its descriptor tells where to find it, and no partition of this
/// file holds it. Throws InvalidFormat when the PackageUID or the content storage is missing and needed for the answer.
bool isExternalEssence(PartitionMetadata const& metadata, SourcePackage const& package);
/// Whether that is so for any package.
bool hasExternalEssence(PartitionMetadata const& metadata);

// Time

/// Where the track begins and ends. False, and the bounds are as before, when it does not tell.
bool trackBoundsInSeconds(
    TimelineTrack const* track, Templates::Rational<long long>& start, Templates::Rational<long long>& end);
/// From the first beginning to the last end of the essence tracks; -1 when it is not known.
Templates::Rational<long long> packageDurationInSeconds(GenericPackage const& package);

// The time codes are undefined when the package has no timecode track or lacks what they need. They throw InvalidFormat
// for a timecode component that does not say whether it drops frames, and InvalidValue for one that cannot do so.

/// In frames of the timecode track.
Utils::TimeCode packageDurationAsTimeCode(GenericPackage const& package);
Utils::TimeCode startTimecode(GenericPackage const& package);
/// Throws InvalidFormat for a track that does not begin with a timecode component which tells.
bool isDropFrame(TimelineTrack const* track);

// Building

/// Adds a track with an empty sequence to the end of the package. Null when the package does not take it; then, and
/// after an exception, nothing of it remains.
TimelineTrack* createTimelineTrack(PartitionMetadata& metadata, GenericPackage& package,
    Types::UniversalLabel const& dataDefinition, unsigned int trackID, unsigned int trackNumber, Types::Position origin,
    Templates::Rational<int> editRate, long long duration);

/// Adds a clip that refers to no package to the end of the sequence, whose duration stays as it is.
SourceClip* addSourceClip(PartitionMetadata& metadata, Sequence* sequence, Types::UniversalLabel const& dataDefinition,
    unsigned long long startPosition, long long duration);

} // namespace Quorvel::Metadata::Structural
