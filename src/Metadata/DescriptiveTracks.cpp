/*
 * Creates descriptive tracks and segments and links them into a package. A track gets its name,
 * number, ID and a new sequence before it joins the package; segments are made separately, and
 * appendSegment puts them at the end of a track's sequence. Sets come from the caller's NewSets,
 * and it is left to the caller to keep them.
 */
#include <Quorvel/Metadata/DescriptiveTracks.h>

#include <Quorvel/Metadata/NewSets.h>
#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Metadata/Structural/Children.h>
#include <Quorvel/Metadata/Structural/DMSegment.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/StaticTrack.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/Values.h>

#include <set>

namespace Quorvel::Metadata {

using namespace Structural;

namespace {

Track& newTrack(NewSets& sets, std::optional<Templates::Rational<int>> const& editRate)
{
    // The presence of a rate decides the kind of track, since a static track is given neither edit
    // rate nor origin.
    if (!editRate)
        return sets.create<StaticTrack>(StructuralMetadataKeys::staticTrack());
    auto& track = sets.create<TimelineTrack>(StructuralMetadataKeys::timelineTrack());
    setProperty(track, &TimelineTrack::editRate, *editRate);
    setProperty(track, &TimelineTrack::origin, 0);
    return track;
}

} // namespace

// Returns the first ID from wanted upwards that no other track has: with 1, 2 and 4 in use, wanted
// 2 gives 3. Pass self to let a track keep its own ID, or null if no track is to be left out.
unsigned int freeTrackID(GenericPackage const& package, unsigned int wanted, Track const* self)
{
    std::set<unsigned int> used;
    for (Track const* const track : tracksOf(package))
        if (track != self && track->trackID())
            used.insert(track->trackID()->value());
    while (used.contains(wanted))
        ++wanted;
    return wanted;
}

Track& addDescriptiveTrack(NewSets& sets, GenericPackage& package, wchar_t const* name,
    std::optional<Templates::Rational<int>> const& editRate)
{
    if (!name)
        QUORVEL_THROW(InvalidValue, "A descriptive track needs a name.");
    // Counts from 1: in a package with three tracks the new one gets number 4, and ID 4 too unless
    // that is taken.
    unsigned int const position = package.tracksCount() + 1;
    Track& track = newTrack(sets, editRate);
    setProperty(track, &Track::trackName, name);
    setProperty(track, &Track::trackNumber, position);
    setProperty(track, &Track::trackID, freeTrackID(package, position));

    auto& sequence = sets.create<Sequence>(StructuralMetadataKeys::sequence());
    sequence.dataDefinition(&DataDefinitionULs::descriptiveMetadata());
    track.sequence(&sequence);
    package.addTrack(package.tracksCount(), &track);
    return track;
}

DMSegment& newSegment(NewSets& sets)
{
    auto& segment = sets.create<DMSegment>(StructuralMetadataKeys::dmSegment());
    segment.dataDefinition(&DataDefinitionULs::descriptiveMetadata());
    return segment;
}

DMSegment& newSegment(NewSets& sets, unsigned long long start, unsigned long long duration)
{
    DMSegment& segment = newSegment(sets);
    setProperty(segment, &DMSegment::eventStartPosition, static_cast<long long>(start));
    setProperty(segment, &DMSegment::duration, static_cast<long long>(duration));
    return segment;
}

void appendSegment(Track const& track, DMSegment const& segment)
{
    Sequence* const sequence = track.sequence();
    if (!sequence)
        QUORVEL_THROW(InvalidValue, "The track has no sequence that could take the segment.");
    // The count is one past the last index, so the segment goes to the end.
    sequence->addStructuralComponent(sequence->structuralComponentsCount(), &segment);
}

} // namespace Quorvel::Metadata
