#include "TimeCodeTrack.h"

#include <Quorvel/Metadata/PointerTo.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

namespace Quorvel::OPBuilders {

using namespace Structural;
using Metadata::pointerTo;

TimeCodeTrack::TimeCodeTrack(ProxyBase const& base, Metadata::NewSets& sets, Settings const& settings)
    : ProxyBase(base),
      editRate_(settings.editRate),
      track_(createTimelineTrack(sets, settings.trackNumber, settings.trackID, L"Timecode", editRate_, 0,
          DataDefinitionULs::timecode12MInactive())),
      sequence_(*track_.sequence()),
      component_(create<TimecodeComponent>(sets, StructuralMetadataKeys::timecodeComponent()))
{
    component_.dataDefinition(&DataDefinitionULs::timecode12MInactive());
    component_.roundedTimecodeBase(pointerTo(Types::UInt16(settings.start.frameRate())));
    component_.dropFrame(pointerTo(Types::Boolean(settings.start.dropFrame())));
    component_.startTimecode(pointerTo(Types::Position(settings.start.toFrameCounter())));
    sequence_.addStructuralComponent(0, &component_);
}

void TimeCodeTrack::update(Duration const& duration)
{
    Types::Length const length(toDuration(duration, editRate_));
    sequence_.duration(&length);
    component_.duration(&length);
}

} // namespace Quorvel::OPBuilders
