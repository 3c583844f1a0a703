/*
 * Measures the programme parts on the segmentation tracks and makes their sequences continuous. A
 * part may say where it starts, while a sequence only knows the order and length of its
 * components, so insertFillers turns the start positions into fillers. Only after that may
 * eraseEventStartPositionInNonEventTracks drop the positions. All sums go through checkedSum,
 * which throws for a duration that is unknown or too large.
 */
#include "FixSteps.h"
#include "Lookups.h"

#include <Quorvel/Metadata/NewSets.h>
#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Metadata/Structural/DMSegment.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/EventTrack.h>
#include <Quorvel/Metadata/Structural/Filler.h>
#include <Quorvel/Metadata/Structural/MaterialPackage.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/StaticTrack.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Types/Values.h>

#include <algorithm>

namespace Quorvel::MXFIO::AS11 {

using namespace Metadata::Structural;

namespace {

long long checkedSum(EditUnits const& a, EditUnits const& b)
{
    EditUnits const sum = sumOf(a, b);
    if (!sum)
        QUORVEL_THROW(InvalidFormat, "The duration of a programme part is not known, or too large.");
    return *sum;
}

void insertFiller(PartitionMetadata& metadata, Sequence& sequence, unsigned int index, long long duration)
{
    // The filler is completed and linked into the sequence before keep is called, so an exception
    // on the way never reaches that call.
    Metadata::NewSets sets(metadata);
    auto& filler = sets.create<Filler>(StructuralMetadataKeys::fillerObject());
    filler.dataDefinition(&DataDefinitionULs::descriptiveMetadata());
    setProperty(filler, &Filler::duration, duration);
    sequence.addStructuralComponent(index, &filler);
    sets.keep();
}

/// Puts a filler before each part that starts behind the end of the one before it. Returns the duration of all
/// components.
long long fillGaps(PartitionMetadata& metadata, Sequence& sequence)
{
    long long total = 0;
    long long previousEnd = 0;
    // The count is read anew in each round, because the fillers make the sequence longer.
    for (unsigned int i = 0; i < sequence.structuralComponentsCount(); ++i) {
        StructuralComponent const* const component = sequence.structuralComponent(i);
        auto const* const part = dynamic_cast<DMSegment const*>(component);
        // A component without a start position, such as a filler that is there already, follows
        // directly on the one before it.
        long long const start = part && part->eventStartPosition() ? part->eventStartPosition()->value() : previousEnd;
        if (start > previousEnd) {
            long long const gap = start - previousEnd;
            // The filler takes the place of the part, which moves up by one, and the increment
            // follows it. With parts of 100 at 0 and of 50 at 150, a filler of 50 goes in at index
            // 1, the second part moves to index 2, and the total is 200.
            insertFiller(metadata, sequence, i++, gap);
            total = checkedSum(total, gap);
        }
        EditUnits const duration = known(component ? component->duration() : nullptr);
        // A negative start cannot pull the end below zero: a part of 20 at -50 would end at -30,
        // and the next gap is counted from 0.
        previousEnd = std::max(checkedSum(start, duration), 0LL);
        total = checkedSum(total, duration);
    }
    return total;
}

} // namespace

// Only segments count, not fillers, so the totals are the same before and after insertFillers.
// Parts on several tracks of that name are added up.
PartTotals partTotalsOf(MaterialPackage const& package)
{
    PartTotals totals;
    for (Track const* const track : tracksNamed(package, SEGMENTATION_TRACK)) {
        for (DMSegment const* const part : componentsOf<DMSegment>(*track)) {
            ++totals.count;
            totals.duration = checkedSum(totals.duration, known(part->duration()));
        }
    }
    return totals;
}

void insertFillers(PartitionMetadata& metadata, MaterialPackage& package)
{
    Track const* const timecodeTrack = getTimecodeTrack(package);
    // The timecode track gives the length of the whole file. If that is not known, the filled
    // length stands in for it.
    EditUnits const fileDuration = known(timecodeTrack ? timecodeTrack->sequence()->duration() : nullptr);
    for (Track const* const track : tracksNamed(package, SEGMENTATION_TRACK)) {
        Sequence* const sequence = track->sequence();
        if (!sequence)
            continue;
        long long const filled = fillGaps(metadata, *sequence);
        long long const duration = fileDuration.value_or(filled);
        // The last filler covers the time after the last part: with 200 filled in a file of 300,
        // it gets 100.
        if (filled < duration)
            insertFiller(metadata, *sequence, sequence->structuralComponentsCount(), duration - filled);
        setProperty(*sequence, &Sequence::duration, duration);
    }
}

void cleanEventInformationFromDMSegments(MaterialPackage& package)
{
    for (Track const* const track : tracksNamed(package, SEGMENTATION_TRACK))
        for (DMSegment* const part : componentsOf<DMSegment>(*track))
            part->eventComment(nullptr);
}

void eraseEventStartPositionInNonEventTracks(MaterialPackage& package)
{
    for (Track const* const track : tracksOf(package)) {
        // Segments on an event track are placed by their start positions, so these have to stay.
        if (dynamic_cast<EventTrack const*>(track))
            continue;
        for (DMSegment* const segment : componentsOf<DMSegment>(*track)) {
            segment->eventStartPosition(nullptr);
            // A static track has no timeline, so its segments lose their durations as well.
            if (dynamic_cast<StaticTrack const*>(track))
                segment->duration(nullptr);
        }
    }
}

} // namespace Quorvel::MXFIO::AS11
