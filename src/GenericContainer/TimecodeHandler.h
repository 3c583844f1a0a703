#pragma once

#include "ContainerData.h"

namespace Quorvel::Metadata::Structural {
class Sequence;
class TimecodeComponent;
} // namespace Quorvel::Metadata::Structural

namespace Quorvel::GenericContainer {

/// Keeps the timecode track of a container's source package. It makes the track with the first timecode, and starts a
/// new component wherever the timecode of the essence jumps.
class TimecodeHandler {
public:
    /// The container data must outlive the handler. The precharge is in seconds.
    TimecodeHandler(ContainerData const& data, Templates::Rational<int> const& precharge);

    /// Makes the track, with a duration in content packages or -1, if `timecode` is defined or there is a default.
    /// That timecode belongs to the content package of the given number, so the track starts that many frames before
    /// it.
    void setupTimecodeTrack(Utils::TimeCode const& timecode, long long package, long long duration);
    /// Follows the timecode source through one content package.
    void checkTimeCode(EditUnit const& unit);
    /// Tells whether the timecode stands still, or jumps too often to be followed. The durations then stay unknown.
    bool constantTimecode() const { return constant_; }
    /// Writes the durations that the edit units have added up to.
    void finish();

private:
    Utils::TimeCode defaultTimecode(unsigned char frameRate) const;
    long long elapsedPackages() const;
    void followJump(Utils::TimeCode const& timecode);
    void addComponent(Utils::TimeCode const& start, long long duration);
    void updateTimecodeComponent();

    ContainerData const& data_;
    long long precharge_; // This and the other durations are in content packages.
    bool followsEssence_;
    bool constant_ = false;

    Metadata::Structural::Sequence* sequence_ = nullptr;
    Metadata::Structural::TimecodeComponent* component_ = nullptr;
    Utils::TimeCode componentStart_;
    Templates::Rational<long long> elapsedSeconds_; // The time counts from the start of the component.
    long long closedDuration_ = 0;
};

} // namespace Quorvel::GenericContainer
