#pragma once

#include <Quorvel/Templates/Rational.h>

#include <cstdint>

namespace Quorvel::GenericContainer::AES3 {

/// What the AES3 analyzer knows of its stream. The rates and the duration are 1 until the first element is read.
struct AES3Info {
    Templates::Rational<int> editRate = 1;
    /// The seconds that the present element lasts.
    Templates::Rational<int> editUnitDuration = 1;
    Templates::Rational<int> audioSamplingRate = 1;
    std::uint8_t channelCount = 0;
    std::uint8_t quantizationBits = 16;
    bool locked = true;
};

} // namespace Quorvel::GenericContainer::AES3
