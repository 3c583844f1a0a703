#pragma once

#include <Quorvel/Utils/SMPTETimeCode.h>

#include <array>
#include <cstdint>

namespace Quorvel::GenericContainer {

/// A SMPTE ST 12-1 timecode as SMPTE ST 331 packs it: the frames, seconds, minutes and hours in BCD with their flag
/// bits, then four bytes of binary groups.
struct Timecode12M {
    std::array<std::uint8_t, 8> bytes{};
};

/// A time stamp of SMPTE ST 331 that holds a timecode.
struct Timecode331M {
    std::uint8_t type = 0;
    Timecode12M timecode;
};

/// A `Utils::TimeCodeExtended` also gives the colour frame flag and the binary groups.
void writeTimecode12M(Timecode12M& out, Utils::TimeCode const& timecode);
/// Ignores the colour frame flag and the binary groups. Throws InvalidValue for digits that name no frame at that rate.
Utils::TimeCode readTimecode12M(Timecode12M const& in, unsigned char frameRate);
void writeTimecode331M(Timecode331M& out, Utils::TimeCode const& timecode);

} // namespace Quorvel::GenericContainer
