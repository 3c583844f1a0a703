#pragma once

#include "Fixes.h"

#include <vector>

namespace Quorvel::Metadata::Structural {
class Track;
}

// These are the steps of `applyFixes`. They call the material package `package`.
namespace Quorvel::MXFIO::AS11 {

using Detail::FixOptions;
using Metadata::PartitionMetadata;
using Metadata::Structural::MaterialPackage;

// Descriptors

void correctVideoDescriptor(PartitionMetadata& metadata, FixOptions const& options);
/// Makes the SampleRate of PCM sound the edit rate of the file package.
void modifySampleRateforAudioDescriptors(PartitionMetadata& metadata);
void eraseAudioRefLevelandAudioNorm(PartitionMetadata& metadata);

// Tracks

/// Gives the timecode track the TrackID behind that of the last other track.
void correctTrackIds(PartitionMetadata& metadata, MaterialPackage& package);
/// Gives the tracks of source packages that have the TrackID 0 another one.
void correctTimeCodeSourceTrackId(PartitionMetadata& metadata);
/// Returns the material tracks that the order is about, or none when there is no order. Throws when it does not fit.
std::vector<Metadata::Structural::Track*> orderedSoundTracks(
    PartitionMetadata const& metadata, MaterialPackage const& package, FixOptions const& options);
/// Turns the track order into TrackNumbers.
void relateAndUpdateAudioTracks(PartitionMetadata& metadata, MaterialPackage& package, FixOptions const& options);
/// Gives a timeline track without an edit rate that of the track before it.
void adjustSegmentationTrackEditRate(MaterialPackage& package);

// Programme parts

struct PartTotals {
    std::size_t count = 0;
    long long duration = 0;
};

/// Throws InvalidFormat when a duration is not known or the sum does not fit.
PartTotals partTotalsOf(MaterialPackage const& package);
/// Expresses the start positions of the parts by fillers, and makes each segmentation track as long as the file.
void insertFillers(PartitionMetadata& metadata, MaterialPackage& package);
void cleanEventInformationFromDMSegments(MaterialPackage& package);
void eraseEventStartPositionInNonEventTracks(MaterialPackage& package);

} // namespace Quorvel::MXFIO::AS11
