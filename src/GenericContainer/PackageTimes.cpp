/*
 * Converts times between content packages at the container's rate and edit units at the rate of
 * each track, with exact seconds as the common measure. Tracks are matched to written elements by
 * track number, and descriptors to tracks by their linked track ID. The results go into the
 * metadata of the source package, while the object itself keeps nothing. Minimums are taken in
 * seconds, because durations of tracks with different rates cannot be compared as plain counts.
 */
#include "PackageTimes.h"

#include "Sequences.h"

#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/GenericContainer/MetadataBuilder.h>
#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/Metadata/Structural/MultipleDescriptor.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/SourceClip.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>
#include <Quorvel/Templates/Fractions.h>
#include <Quorvel/Utils/Time.h>

#include <algorithm>

namespace Quorvel::GenericContainer {

using namespace Metadata::Structural;
using Utils::Time::convertSecondsToEditUnit;

namespace {

/// Adds edit units to the duration of a sequence or of a clip, if that is known.
template <typename Set>
void lengthen(Set* set, long long editUnits)
{
    // A negative duration means unknown, and adding to it could make it look like a real one.
    if (set && set->duration() && set->duration()->value() >= 0) {
        Types::Length const longer(set->duration()->value() + editUnits);
        set->duration(&longer);
    }
}

template <typename T>
void keepSmaller(std::optional<T>& smallest, std::optional<T> const& value)
{
    // An empty value is passed over, so a track of unknown length does not decide the minimum.
    if (value && (!smallest || *value < *smallest))
        smallest = value;
}

} // namespace

// The fillers are added to what the metadata holds, so a second call would add them again.
long long PackageTimes::updateDurationsOfSequencesAndSourceClips() const
{
    std::optional<Seconds> shortest;
    for (TimelineTrack const* const track : tracks()) {
        if (TrackState const* const state = stateOf(*track); state && state->origin() != 0) {
            // An origin of 2 packages at 25 per second is 2/25 second, which makes 3840 units on a
            // track at 48000 per second.
            long long const fillers = convertSecondsToEditUnit(secondsOf(state->origin()), editRateOf(*track));
            lengthen(track->sequence(), fillers);
            lengthen(MetadataBuilder::getLastSourceClip(track->sequence()), fillers);
        }
        // Read after the lengthening, so the shortest duration includes the fillers.
        keepSmaller(shortest, sequenceDuration(*track));
    }
    return shortest ? convertSecondsToEditUnit(*shortest, data_.rate) : -1;
}

void PackageTimes::updateTrackOrigins(Templates::Rational<int> const& precharge) const
{
    // A precharge of 2/5 second becomes an origin of 10 on a track at 25 units per second, and of
    // 19200 on one at 48000.
    for (TimelineTrack* const track : tracks())
        setProperty(*track, &TimelineTrack::origin, convertSecondsToEditUnit(widened(precharge), editRateOf(*track)));
}

void PackageTimes::updateContainerDurations() const
{
    auto* const descriptor =
        data_.sourcePackage ? dynamic_cast<FileDescriptor*>(data_.sourcePackage->descriptor()) : nullptr;
    // A descriptor that is linked to an element has its duration now. The rest is for one that
    // stands for several elements through its subdescriptors.
    if (!descriptor || setDescriptorContainerDuration(*descriptor))
        return;
    auto const* const multiple = dynamic_cast<MultipleDescriptor*>(descriptor);
    std::optional<long long> first;
    long long last = 0;
    for (unsigned int index = 0; multiple && index < multiple->subDescriptorsCount(); ++index) {
        FileDescriptor* const subDescriptor = multiple->subDescriptor(index);
        // The call also writes the duration of the subdescriptor. One that is not linked to an
        // element has no part in the common span.
        if (TrackState const* const state = subDescriptor ? setDescriptorContainerDuration(*subDescriptor) : nullptr) {
            keepSmaller(first, std::optional(state->origin()));
            last = std::max(last, *state->endPackage());
        }
    }
    // The span runs from the earliest origin to the latest end, in content packages. Elements from
    // 5 to 100 and from 10 to 90 give 95. If no subdescriptor is linked, the descriptor is left
    // alone.
    if (first)
        setProperty(*descriptor, &FileDescriptor::containerDuration, std::max(last - *first, 0LL));
}

/// Returns the element that the descriptor is linked to. If there is none, the descriptor stays as it is.
TrackState const* PackageTimes::setDescriptorContainerDuration(FileDescriptor& descriptor) const
{
    Types::UInt32 const* const trackID = descriptor.linkedTrack();
    // The package is used without a check, because the caller has got a descriptor from it. The
    // track may be missing or of another kind, which gives null.
    auto const* const track = trackID ? dynamic_cast<TimelineTrack*>(data_.sourcePackage->track(*trackID)) : nullptr;
    TrackState const* const state = track ? stateOf(*track) : nullptr;
    if (state) {
        // An element that ended before its origin has no essence, and counts as 0 instead of a
        // negative length.
        Seconds const duration = secondsOf(std::max(*state->endPackage() - state->origin(), 0LL));
        setProperty(
            descriptor, &FileDescriptor::containerDuration, convertSecondsToEditUnit(duration, editRateOf(*track)));
    }
    return state;
}

bool PackageTimes::updateTrackDurations(bool withTimecodeTracks) const
{
    // The minimum must be complete before a duration is written, so there are two passes. Timecode
    // tracks have no say in it, even when they receive the result.
    std::optional<Seconds> shortest;
    for (TimelineTrack const* const track : tracks()) {
        if (!isTimeCodeTrack(track))
            keepSmaller(shortest, essenceDuration(*track));
    }
    if (!shortest)
        return false;
    for (TimelineTrack const* const track : tracks()) {
        if (track->sequence() && (withTimecodeTracks || !isTimeCodeTrack(track)))
            setSequenceDuration(*track->sequence(), convertSecondsToEditUnit(*shortest, editRateOf(*track)));
    }
    return true;
}

/// Returns how long the track's element was written, but no longer than its analyzer has announced. A track without an
/// element lasts as long as its sequence says.
std::optional<PackageTimes::Seconds> PackageTimes::essenceDuration(TimelineTrack const& track) const
{
    TrackState const* const state = stateOf(track);
    if (!state)
        return sequenceDuration(track);
    long long packages = *state->endPackage();
    // The analyzer announces seconds of essence without the fillers, so the origin is added. With
    // 4 seconds at 25 packages per second and an origin of 2, the limit is 102 packages, even if
    // 105 were written. A negative value means that nothing is announced.
    if (auto const announced = state->entry().analyzer->getDuration(); announced >= 0)
        packages = std::min(packages, convertSecondsToEditUnit(widened(announced), data_.rate) + state->origin());
    return secondsOf(packages);
}

std::optional<PackageTimes::Seconds> PackageTimes::sequenceDuration(TimelineTrack const& track) const
{
    Types::Length const* const duration = track.sequence() ? track.sequence()->duration() : nullptr;
    if (!duration || duration->value() < 0)
        return std::nullopt;
    return Seconds(duration->value()) / widened(editRateOf(track));
}

std::list<TimelineTrack*> PackageTimes::tracks() const
{
    std::list<TimelineTrack*> all;
    if (data_.sourcePackage)
        getAllTimelineTracks(*data_.sourcePackage, all);
    return all;
}

TrackState const* PackageTimes::stateOf(TimelineTrack const& track) const
{
    Types::UInt32 const* const number = track.trackNumber();
    for (TrackState const& state : states_) {
        // A track without a number matches nothing, and elements that are whole KLV packets are
        // left out. The first match wins, and the pointer leads into the borrowed states.
        if (number && !state.entry().isWholeKLV && MXFIO::key2TrackNumber(state.entry().key) == number->value())
            return &state;
    }
    return nullptr;
}

/// Returns the package rate for a track that has no usable rate of its own.
Templates::Rational<int> PackageTimes::editRateOf(TimelineTrack const& track) const
{
    Types::Rational const* const rate = track.editRate();
    // Both parts must be positive, because secondsOf and sequenceDuration divide by rates, and a
    // zero would break that.
    return rate && rate->numerator() > 0 && rate->denominator() > 0 ? rate->value() : data_.rate;
}

PackageTimes::Seconds PackageTimes::secondsOf(long long packages) const
{
    // At 30000/1001 packages per second, 50 packages last exactly 1001/600 seconds.
    return Seconds(packages) / widened(data_.rate);
}

} // namespace Quorvel::GenericContainer
