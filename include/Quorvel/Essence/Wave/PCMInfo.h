#pragma once

#include <Quorvel/Templates/Rational.h>

#include <compare>
#include <cstdint>

namespace Quorvel::Essence::Wave {

/// Describes interleaved PCM sound. Descriptions are ordered field by field.
struct PCMInfo {
    std::uint8_t bitsPerSample = 0;
    std::uint8_t numberOfChannels = 0;
    /// The bytes of one sample frame.
    std::uint8_t blockAlign = 0;
    Templates::Rational<int> samplingFrequency;

    friend bool operator==(PCMInfo const&, PCMInfo const&) = default;
    friend std::strong_ordering operator<=>(PCMInfo const&, PCMInfo const&) = default;
};

} // namespace Quorvel::Essence::Wave
