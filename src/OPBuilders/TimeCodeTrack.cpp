/*
 * Builds a timecode track with a single component that runs for the whole length of the track. The
 * constructor fixes the start, frame rate and drop-frame flag; the duration follows later through
 * update(), once the material package knows the span of its other tracks.
 */
#include "TimeCodeTrack.h"

#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

namespace Quorvel::OPBuilders {

using namespace Structural;

// The initializers build on each other: editRate_ has to be set before track_ is made from it, and
// sequence_ is taken from track_.
TimeCodeTrack::TimeCodeTrack(ProxyBase const& base, Metadata::NewSets& sets, Settings const& settings)
    : ProxyBase(base),
      editRate_(settings.editRate),
      track_(createTimelineTrack(sets, settings.trackNumber, settings.trackID, L"Timecode", editRate_, 0,
          DataDefinitionULs::timecode12MInactive())),
      sequence_(*track_.sequence()),
      component_(create<TimecodeComponent>(sets, StructuralMetadataKeys::timecodeComponent()))
{
    component_.dataDefinition(&DataDefinitionULs::timecode12MInactive());
    setProperty(component_, &TimecodeComponent::roundedTimecodeBase, settings.start.frameRate());
    setProperty(component_, &TimecodeComponent::dropFrame, settings.start.dropFrame());
    setProperty(component_, &TimecodeComponent::startTimecode, settings.start.toFrameCounter());
    sequence_.addStructuralComponent(0, &component_);
}

void TimeCodeTrack::update(Duration const& duration)
{
    // At 25 units per second, 10.02 s are 250.5 units and become 251, while an unknown duration
    // becomes -1. Sequence and component get the same value, since the component fills the
    // sequence.
    Types::Length const length(toDuration(duration, editRate_));
    sequence_.duration(&length);
    component_.duration(&length);
}

} // namespace Quorvel::OPBuilders
