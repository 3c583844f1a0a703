#pragma once

#include "ProxyBase.h"

#include <Quorvel/Metadata/Structural/TimecodeComponent.h>
#include <Quorvel/Utils/SMPTETimeCode.h>

namespace Quorvel::OPBuilders {

/// Builds the timecode track of a material package, which has one component.
class TimeCodeTrack : private ProxyBase {
public:
    struct Settings {
        Utils::TimeCode start;
        EditRate editRate;
        unsigned int trackNumber = 0;
        unsigned int trackID = 0;
    };

    /// Makes the track, which the caller puts into a package.
    TimeCodeTrack(ProxyBase const& base, Metadata::NewSets& sets, Settings const& settings);

    Structural::TimelineTrack const& track() const { return track_; }

    void update(Duration const& duration);

private:
    EditRate editRate_;
    Structural::TimelineTrack& track_;
    Structural::Sequence& sequence_;
    Structural::TimecodeComponent& component_;
};

} // namespace Quorvel::OPBuilders
