/*
 * Builds one essence track of a material package out of clips that play source tracks. The first
 * clip settles the data definition and, unless the host gave one, the edit rate; later clips must
 * have the same definition. Adding clips also raises the item complexity in the shared calculator.
 * Durations, data definition and final edit rate reach the metadata only in update(), which also
 * reports the time that the track covers.
 */
#include "TrackProxy_impl.h"

#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>

namespace Quorvel::OPBuilders {

using namespace Structural;

namespace {

/// The EditRate property has this value until the track has taken the rate of its first clip.
constexpr EditRate UNKNOWN_RATE(-1);

/// Returns the seconds that the track claims to last, which are negative while that is not known.
Seconds announcedLengthOf(TimelineTrack const& track)
{
    // The edit rate is dereferenced unchecked, so checkParameters() has to accept the track first.
    Types::Length const* const duration = sequenceOf(track).duration();
    return toSeconds(duration ? duration->value() : -1, track.editRate()->value());
}

} // namespace

// The null data definition stands until the first clip replaces it. An explicit rate of -1 is
// treated like a missing one, so editRate_ stays empty and the first clip supplies it.
TrackProxy_impl::TrackProxy_impl(
    ProxyBase const& base, Metadata::NewSets& sets, unsigned int trackID, long long origin, EditRate const* editRate)
    : ProxyBase(base),
      origin_(origin),
      dataDefinition_(StructuralMetadataULs::null()),
      track_(createTimelineTrack(sets, 0, trackID, L"Track " + std::to_wstring(trackID),
          editRate ? *editRate : UNKNOWN_RATE, origin, dataDefinition_)),
      sequence_(*track_.sequence())
{
    if (editRate && *editRate != UNKNOWN_RATE)
        editRate_ = *editRate;
}

void TrackProxy_impl::addClip(SourcePackage const& package, Track const& track)
{
    appendClip(package, checkParameters(track), {});
}

void TrackProxy_impl::addClip(SourcePackage const& package, Track const& track, long long start, long long duration)
{
    // This comes first because it may set editRate_, in which start and duration are counted.
    TimelineTrack const& source = checkParameters(track);
    Duration const played = duration < 0 ? Duration() : toSeconds(duration, *editRate_);
    // At 25 units per second, a duration of 250 equals a source of 500 units at 50, as both last
    // 10 s. Such a clip is stored as the whole track, so it follows later changes of the source
    // length and does not demand EDIT_ITEMS. A duration of 200 would.
    if (start == 0 && (!played || *played == announcedLengthOf(source)))
        return appendClip(package, source, {});

    appendClip(package, source, {start, played});
    calculator_.require(OPCalculator::EDIT_ITEMS);
}

TimelineTrack const& TrackProxy_impl::checkParameters(Track const& track)
{
    auto const* const source = dynamic_cast<TimelineTrack const*>(&track);
    QUORVEL_ENFORCE(InvalidFormat, source, "tt != 0", "Only Timeline Tracks are allowed");
    QUORVEL_ENFORCE(InvalidFormat, source->editRate(), "rate != 0", "Track has no Edit Rate");
    Types::UniversalLabel const& definition = dataDefinitionOf(track);
    QUORVEL_ENFORCE(InvalidFormat, dataDefinition_ == StructuralMetadataULs::null() || dataDefinition_ == definition,
        "dataDefinition_ == *dataDefinition", "Adding tracks with different Data Definitions");

    // All checks lie before this point, so a refused track leaves the proxy unchanged.
    dataDefinition_ = definition;
    if (!editRate_)
        editRate_ = source->editRate()->value();
    return *source;
}

void TrackProxy_impl::appendClip(
    SourcePackage const& package, TimelineTrack const& source, ClipData::Range const& range)
{
    Metadata::NewSets sets(metadata_);
    auto& clip = sets.create<SourceClip>(StructuralMetadataKeys::sourceClip());
    clip.sourcePackage(&package);
    clip.sourceTrack(&source);
    // The clip has no start position, duration or data definition yet; ClipData::update() supplies
    // them.
    sequence_.addStructuralComponent(sequence_.structuralComponentsCount(), &clip);
    sets.keep();

    clips_.emplace_back(clip, package, source, range);
    if (clips_.size() > 1)
        calculator_.require(OPCalculator::PLAY_LIST_ITEMS);
}

SourcePackage const* TrackProxy_impl::firstSourcePackage() const
{
    return clips_.empty() ? nullptr : &clips_.front().package();
}

std::optional<TrackProxy_impl::Extent> TrackProxy_impl::update()
{
    // With at least one clip, checkParameters() has run and editRate_ holds a value, which the
    // code below relies on.
    if (clips_.empty())
        return std::nullopt;
    Duration total = Seconds(0);
    for (ClipData& clip : clips_) {
        Duration const duration = clip.update(*editRate_);
        // One unknown duration makes the total unknown for good, but the loop goes on so that the
        // remaining clips are updated too.
        total = total && duration ? Duration(*total + *duration) : std::nullopt;
    }
    setProperty(track_, &TimelineTrack::editRate, *editRate_);
    sequence_.dataDefinition(&dataDefinition_);
    // The exact total is rounded once: two clips of 100.5 units are written as 101 each, but the
    // sequence gets 201.
    setProperty(sequence_, &Sequence::duration, toDuration(total, *editRate_));
    if (!total)
        return std::nullopt;
    // An origin of 50 at 25 units per second and a total of 10 s give an extent from 2 s to 12 s.
    Seconds const start = toSeconds(origin_, *editRate_);
    return Extent{start, start + *total};
}

} // namespace Quorvel::OPBuilders
