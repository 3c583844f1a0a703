/*
 * Creates the timeline tracks that both the timecode and the essence proxies start from, and gives
 * checked access to a track's sequence and data definition. A new track has its sequence linked
 * from the start, while components and durations are supplied later by the proxy that asked for
 * it.
 */
#include "ProxyBase.h"

#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

namespace Quorvel::OPBuilders {

using namespace Structural;

TimelineTrack& ProxyBase::createTimelineTrack(Metadata::NewSets& sets, unsigned int trackNumber, unsigned int trackID,
    std::wstring const& name, EditRate const& editRate, long long origin,
    Types::UniversalLabel const& dataDefinition) const
{
    auto& sequence = create<Sequence>(sets, StructuralMetadataKeys::sequence());
    sequence.dataDefinition(&dataDefinition);

    auto& track = create<TimelineTrack>(sets, StructuralMetadataKeys::timelineTrack());
    setProperty(track, &TimelineTrack::trackNumber, trackNumber);
    setProperty(track, &TimelineTrack::trackID, trackID);
    setProperty(track, &TimelineTrack::editRate, editRate);
    setProperty(track, &TimelineTrack::origin, origin);
    setProperty(track, &TimelineTrack::trackName, name.c_str());
    // The constructors of TimeCodeTrack and TrackProxy_impl dereference this link without a check.
    track.sequence(&sequence);
    return track;
}

// The sequence is not const even when the track is, and callers such as copyDurations() write
// through it.
Sequence& sequenceOf(Track const& track)
{
    Sequence* const sequence = track.sequence();
    QUORVEL_ENFORCE(InvalidFormat, sequence, "seq != 0", "Track has no Sequence");
    return *sequence;
}

Types::UniversalLabel const& dataDefinitionOf(Track const& track)
{
    Types::UniversalLabel const* const definition = sequenceOf(track).dataDefinition();
    QUORVEL_ENFORCE(InvalidFormat, definition, "dataDefinition != 0", "Sequence has no Data Definition");
    return *definition;
}

} // namespace Quorvel::OPBuilders
