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

/// These functions judge a track by the data definition of its sequence. Essence is picture, sound or data. A null
/// track is neither an essence nor a timecode track. Neither is a track that an editor has labelled as in AAF, so the
/// functions that look for essence or a timecode in a package pass over it.
bool isEssenceTrack(Track const* track);
bool isEssenceDataDefinition(Types::UniversalLabel const& label);
bool isTimeCodeTrack(Track const* track);
bool isTimecodeDataDefinition(Types::UniversalLabel const& label);

/// Appends the timeline tracks of the package.
void getAllTimelineTracks(GenericPackage const& package, std::list<TimelineTrack*>& tracks);
/// Appends the timeline tracks of the package that carry picture, sound or data.
void getAllEssenceTracks(GenericPackage const& package, std::list<TimelineTrack*>& tracks);
/// Returns the first timeline track with a timecode, or null.
TimelineTrack* getTimecodeTrack(GenericPackage const& package);

/// Returns the descriptor of the track with that ID, or null. A package with one track needs no link between the two.
FileDescriptor* fileDescriptorForTrack(SourcePackage const& package, unsigned int trackID);
/// Returns the label of the container that the track's essence is in, or null. Without a descriptor of its own, a
/// picture or sound track has the only one of its kind.
Types::UniversalLabel const* essenceULOfTrack(SourcePackage const& package, TimelineTrack const* track);

/// Tells whether the package has its essence in other files: its descriptor tells where to find it, and no partition of
/// this file holds it. Throws InvalidFormat when the PackageUID or the content storage is missing and needed for the
/// answer.
bool isExternalEssence(PartitionMetadata const& metadata, SourcePackage const& package);
/// Tells whether any source package has external essence.
bool hasExternalEssence(PartitionMetadata const& metadata);

// Time

/// Gives the times at which the track begins and ends. Returns false, and leaves them as they were, when the track
/// lacks its origin, edit rate or duration.
bool trackBoundsInSeconds(
    TimelineTrack const* track, Templates::Rational<long long>& start, Templates::Rational<long long>& end);
/// Returns the time from the earliest start to the latest end of the essence tracks, or -1 when it is not known.
Templates::Rational<long long> packageDurationInSeconds(GenericPackage const& package);

// The time codes are undefined when the package has no timecode track or lacks what they need. They throw InvalidFormat
// for a timecode component that does not say whether it drops frames, and InvalidValue for one that cannot do so.

/// Returns the duration of the package in frames of its timecode track.
Utils::TimeCode packageDurationAsTimeCode(GenericPackage const& package);
/// Returns the start of the first timecode component. Where the timecode jumps, the track has one for each stretch.
Utils::TimeCode startTimecode(GenericPackage const& package);
/// Returns the DropFrame property of the track's first component. Throws InvalidFormat when that is no timecode
/// component or lacks the property.
bool isDropFrame(TimelineTrack const* track);

// Building

/// Adds a track with an empty sequence to the end of the package. Returns null when the package does not take it; then,
/// and after an exception, nothing of it remains.
TimelineTrack* createTimelineTrack(PartitionMetadata& metadata, GenericPackage& package,
    Types::UniversalLabel const& dataDefinition, unsigned int trackID, unsigned int trackNumber, Types::Position origin,
    Templates::Rational<int> editRate, long long duration);

/// Adds a clip that refers to no package to the end of the sequence, whose duration stays as it is.
SourceClip* addSourceClip(PartitionMetadata& metadata, Sequence* sequence, Types::UniversalLabel const& dataDefinition,
    unsigned long long startPosition, long long duration);

} // namespace Quorvel::Metadata::Structural
