#pragma once

#include "Duration.h"
#include "ProxyBase.h"

#include <Quorvel/Metadata/Structural/SourceClip.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>

namespace Quorvel::OPBuilders {

/// One clip of a material track: what the host has asked it to play, and the SourceClip that says so.
class ClipData {
public:
    /// A part of a source track. The default is the whole of it.
    struct Range {
        long long start = 0; ///< This counts edit units of the material track.
        Duration duration;   ///< Without a duration, the clip plays to the end of the source track.
    };

    ClipData(Structural::SourceClip& clip, Structural::SourcePackage const& package,
        Structural::TimelineTrack const& source, Range const& range)
        : clip_(&clip),
          package_(&package),
          source_(&source),
          range_(range)
    {
    }

    Structural::SourcePackage const& package() const { return *package_; }

    /// Brings the SourceClip into line with the present length of the source track, and returns its duration.
    Duration update(EditRate const& materialRate);

private:
    /// The playable length of the source track.
    Duration calculateDuration() const;
    Duration playedDuration(EditRate const& materialRate) const;

    Structural::SourceClip* clip_;
    Structural::SourcePackage const* package_;
    Structural::TimelineTrack const* source_;
    Range range_;
};

} // namespace Quorvel::OPBuilders
