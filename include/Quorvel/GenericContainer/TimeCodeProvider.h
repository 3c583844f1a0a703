#pragma once

#include <Quorvel/Utils/SMPTETimeCode.h>

namespace Quorvel::GenericContainer {

/// Supplies the timecodes that a system item generator writes, one for each call.
///
/// A card repeats its last timecode while it has no signal. A provider that reads from one must count on then, since
/// the timecode track may otherwise get no duration, as `Multiplexer::Mux::suppressTimecodeDiscontinuities` explains.
class TimeCodeProvider {
public:
    virtual ~TimeCodeProvider() = default;

    virtual Utils::TimeCode nextTimeCode() = 0;
    /// Tells the provider the frame rate of the container. The library's own generators never call this.
    virtual void roundedFrameRate(unsigned char frameRate) = 0;
};

/// Supplies timecodes with binary groups. The generators then call only `nextTimeCodeExtended`.
class TimeCodeExtendedProvider : public TimeCodeProvider {
public:
    virtual Utils::TimeCodeExtended nextTimeCodeExtended() = 0;
};

} // namespace Quorvel::GenericContainer
