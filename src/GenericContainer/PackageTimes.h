#pragma once

#include "TrackState.h"

#include <list>
#include <span>

namespace Quorvel::Metadata::Structural {
class TimelineTrack;
}

namespace Quorvel::GenericContainer {

/// Writes the origins and the durations of a container into its source package, in the edit rate of each track. It
/// borrows the package and the states of the elements, and does nothing without a package.
class PackageTimes {
public:
    PackageTimes(ContainerData const& data, std::span<TrackState const> states) : data_(data), states_(states) {}

    /// Lengthens the durations that the analyzers have announced by the filler units before their essence. Returns the
    /// shortest of them in content packages, or -1 when none is known.
    long long updateDurationsOfSequencesAndSourceClips() const;
    /// Gives every timeline track the precharge, which is in seconds, as its origin.
    void updateTrackOrigins(Templates::Rational<int> const& precharge) const;

    // These two need every element to have ended.

    void updateContainerDurations() const;
    /// Gives every timeline track, with or without the timecode tracks, the duration of the shortest essence. Returns
    /// false when none has a duration.
    bool updateTrackDurations(bool withTimecodeTracks) const;

private:
    using Seconds = Templates::Rational<long long>;
    using TimelineTrack = Metadata::Structural::TimelineTrack;

    std::list<TimelineTrack*> tracks() const;
    TrackState const* stateOf(TimelineTrack const& track) const;
    Templates::Rational<int> editRateOf(TimelineTrack const& track) const;
    Seconds secondsOf(long long packages) const;
    std::optional<Seconds> sequenceDuration(TimelineTrack const& track) const;
    std::optional<Seconds> essenceDuration(TimelineTrack const& track) const;
    TrackState const* setDescriptorContainerDuration(Metadata::Structural::FileDescriptor& descriptor) const;

    ContainerData const& data_;
    std::span<TrackState const> states_;
};

} // namespace Quorvel::GenericContainer
