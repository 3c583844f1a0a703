#pragma once

namespace Quorvel::Metadata::Structural {
class SourcePackage;
class TimelineTrack;
class Track;
} // namespace Quorvel::Metadata::Structural

namespace Quorvel::OPBuilders {

/// The handle through which a host fills a track of a material package with clips. It belongs to the builder and is
/// valid as long as that lives. The clips get their positions and durations from the builder's `update()`.
class TrackProxy {
public:
    virtual ~TrackProxy() = default;

    /// Appends a clip that plays the whole of a track of the package, however long that becomes. Throws InvalidFormat
    /// unless it is a timeline track with an edit rate and with the data definition of the clips before it.
    virtual void addClip(
        Metadata::Structural::SourcePackage const& package, Metadata::Structural::Track const& track) = 0;

    /// Appends a clip that plays a part of the track. `start` and `duration` count edit units of the material track.
    /// The clip ends with the source track at the latest, and a negative duration plays it to its end. Unless it plays
    /// the whole track, the file becomes one of the patterns OP3a to OP3c.
    virtual void addClip(Metadata::Structural::SourcePackage const& package, Metadata::Structural::Track const& track,
        long long start, long long duration) = 0;

    /// The track of the material package.
    virtual Metadata::Structural::TimelineTrack* track() const = 0;
};

} // namespace Quorvel::OPBuilders
