#pragma once

// Lets new header metadata say what that of another file says. `cut` stands on it.

#include "Common.h"

#include <vector>

namespace Jobs {

/// A part of a track, which may be of another file than the next.
struct Stretch {
    Quorvel::Metadata::Structural::TimelineTrack const& track;
    Seconds start;
    Seconds duration;
};

/// Makes a track that has the stretches one after the other. What it refers to, such as a reel with its timecode, is
/// referred to at the same places. Nothing owns the track yet.
Quorvel::Metadata::Structural::TimelineTrack& joinStretches(
    Quorvel::Metadata::PartitionMetadata& target, std::vector<Stretch> const& stretches, Rate const& editRate);

/// Copies the packages that the clips of a package lead to, such as reels, from the header metadata that has them.
void copyReferredPackages(Quorvel::Metadata::PartitionMetadata& target,
    Quorvel::Metadata::Structural::GenericPackage const& package, Quorvel::Metadata::PartitionMetadata const& original);

/// Copies a descriptor with all that it owns. Throws when the others differ from it in more than lengths and statistics
/// of their essence. Statistics that differ are left out.
Quorvel::Metadata::Structural::FileDescriptor& copyDescriptor(Quorvel::Metadata::PartitionMetadata& target,
    std::vector<Quorvel::Metadata::Structural::FileDescriptor const*> const& originals);

/// Returns the timecode that a package has at a time, or an undefined one.
Quorvel::Utils::TimeCode timecodeAt(Quorvel::Metadata::Structural::GenericPackage const& package, Seconds const& time);

/// Gives a package, a track or a MultipleDescriptor all properties of another, such as names and comments, but for its
/// identity, its times, and its tracks with their descriptors.
void takeProperties(Quorvel::Metadata::MetadataSet& copy, Quorvel::Metadata::MetadataSet const& original);

} // namespace Jobs
