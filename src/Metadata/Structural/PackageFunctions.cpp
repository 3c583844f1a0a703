/*
 * Classifies tracks by the data definition that belongs to them and collects the timeline tracks
 * of a package that meet a condition. The label tests serve the track tests, and those in turn are
 * the conditions for collecting. A track without a data definition counts neither as an essence
 * track nor as a time code track.
 */
#include <Quorvel/Metadata/Structural/PackageFunctions.h>

#include <Quorvel/Metadata/Structural/DataDefinitionOf.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/Sets.h>

namespace Quorvel::Metadata::Structural {

namespace {

using Types::UniversalLabel;

// Appends in package order and does not clear the list, so a caller can gather the tracks of
// several packages in one. The cast drops null references and tracks of other types before the
// condition is asked.
template <typename Condition>
void appendTimelineTracks(GenericPackage const& package, std::list<TimelineTrack*>& tracks, Condition condition)
{
    unsigned int const count = package.tracksCount();
    for (unsigned int i = 0; i < count; ++i)
        if (auto* const track = dynamic_cast<TimelineTrack*>(package.track(i)); track && condition(track))
            tracks.push_back(track);
}

} // namespace

bool isEssenceDataDefinition(UniversalLabel const& label)
{
    return label == DataDefinitionULs::picture() || label == DataDefinitionULs::audio() ||
           label == DataDefinitionULs::data();
}

bool isTimecodeDataDefinition(UniversalLabel const& label)
{
    return label == DataDefinitionULs::timecode12MInactive() || label == DataDefinitionULs::timecode12MActive() ||
           label == DataDefinitionULs::timecode309M();
}

bool isEssenceTrack(Track const* track)
{
    UniversalLabel const* const definition = dataDefinitionOf(track);
    return definition && isEssenceDataDefinition(*definition);
}

bool isTimeCodeTrack(Track const* track)
{
    UniversalLabel const* const definition = dataDefinitionOf(track);
    return definition && isTimecodeDataDefinition(*definition);
}

void getAllTimelineTracks(GenericPackage const& package, std::list<TimelineTrack*>& tracks)
{
    appendTimelineTracks(package, tracks, [](Track const*) { return true; });
}

void getAllEssenceTracks(GenericPackage const& package, std::list<TimelineTrack*>& tracks)
{
    appendTimelineTracks(package, tracks, isEssenceTrack);
}

// With several time code tracks the first in package order is taken; null when there is none.
TimelineTrack* getTimecodeTrack(GenericPackage const& package)
{
    std::list<TimelineTrack*> tracks;
    appendTimelineTracks(package, tracks, isTimeCodeTrack);
    return tracks.empty() ? nullptr : tracks.front();
}

} // namespace Quorvel::Metadata::Structural
