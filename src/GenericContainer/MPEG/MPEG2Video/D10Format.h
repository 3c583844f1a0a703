#pragma once

#include <cstdint>

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {

/// One of the six formats of D-10 (SMPTE 356M): three bit rates, each with 625 and with 525 lines.
struct D10Format {
    std::uint64_t bitRate;
    bool sixtyHertzFamily;
    /// The essence container label and the picture coding label name the format by this number.
    std::uint8_t labelByte;
    int boundedEditUnitSize;
    /// This is the nominal size of a picture less 4,155 bytes.
    std::uint64_t throttlingJumpSize;

    /// Returns the size of a picture at 50 Mbit/s, which no picture of the family may exceed.
    std::uint64_t maxPictureSize() const { return sixtyHertzFamily ? 208'541 : 250'000; }
};

/// Returns the format whose bit rate is within 5 kbit/s of the given one, or null.
D10Format const* findD10Format(std::uint64_t bitRate, bool sixtyHertzFamily);
/// Does the same, but throws Assertion when there is no such format.
D10Format const& d10Format(std::uint64_t bitRate, bool sixtyHertzFamily);

} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
