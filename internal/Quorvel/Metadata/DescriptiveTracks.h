#pragma once

#include <Quorvel/Templates/Rational.h>

#include <optional>

namespace Quorvel::Metadata::Structural {
class DMSegment;
class GenericPackage;
class Track;
} // namespace Quorvel::Metadata::Structural

// These functions build the tracks and segments that carry descriptive metadata.
namespace Quorvel::Metadata {

class NewSets;

/// Returns the first ID from `wanted` on that no track of the package has, apart from `self`.
unsigned int freeTrackID(
    Structural::GenericPackage const& package, unsigned int wanted, Structural::Track const* self = nullptr);

/// Adds a track with an empty sequence to the end of the package: a timeline track, or without an edit rate a static
/// one. Its TrackNumber is its position, counted from 1, and so is its TrackID unless another track has that.
Structural::Track& addDescriptiveTrack(NewSets& sets, Structural::GenericPackage& package, wchar_t const* name,
    std::optional<Templates::Rational<int>> const& editRate);

/// Makes a segment that has no place in time, and belongs to no track yet.
Structural::DMSegment& newSegment(NewSets& sets);

/// Does the same with a start and a duration in edit units.
Structural::DMSegment& newSegment(NewSets& sets, unsigned long long start, unsigned long long duration);

/// Adds the segment to the end of the track's sequence. Throws InvalidValue for a track without one.
void appendSegment(Structural::Track const& track, Structural::DMSegment const& segment);

} // namespace Quorvel::Metadata
