#pragma once

#include "ClipData.h"
#include "ProxyBase.h"

#include <Quorvel/OPBuilders/TrackProxy.h>

#include <optional>
#include <vector>

namespace Quorvel::OPBuilders {

/// Builds an essence track of a material package and keeps its durations.
class TrackProxy_impl final : public TrackProxy, private ProxyBase {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Where a track begins and ends on the timeline of its package.
    struct Extent {
        Seconds start;
        Seconds end;
    };

    /// Makes the track, which the caller puts into a package. The edit rate may be null.
    TrackProxy_impl(ProxyBase const& base, Metadata::NewSets& sets, unsigned int trackID, long long origin,
        EditRate const* editRate);

    void addClip(Structural::SourcePackage const& package, Structural::Track const& track) override;
    void addClip(Structural::SourcePackage const& package, Structural::Track const& track, long long start,
        long long duration) override;
    Structural::TimelineTrack* track() const override { return &track_; }

    /// The package that the first clip plays, or null without clips.
    Structural::SourcePackage const* firstSourcePackage() const;

    /// Updates the clips and the sequence. Returns nothing while the duration of the track is not known.
    std::optional<Extent> update();

private:
    /// Checks that a clip may play the track, and takes from it what the material track does not have yet.
    Structural::TimelineTrack const& checkParameters(Structural::Track const& track);
    void appendClip(Structural::SourcePackage const& package, Structural::TimelineTrack const& source,
        ClipData::Range const& range);

    long long origin_;
    std::optional<EditRate> editRate_;
    Types::UniversalLabel dataDefinition_;
    Structural::TimelineTrack& track_;
    Structural::Sequence& sequence_;
    std::vector<ClipData> clips_;
};

} // namespace Quorvel::OPBuilders
