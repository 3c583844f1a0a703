#pragma once

#include <Quorvel/Templates/Rational.h>

#include <cstdint>
#include <vector>

namespace Quorvel::Essence::Audio::SampleAlignmentVector {

/// Replaces `pattern` by one cycle of edit units, with 1 for each that holds a sample frame fewer than the others:
/// 0, 1, 0, 1, 0 for 48 kHz at 30000/1001, and a single 0 when all are alike. Throws InvalidValue when the edit rate is
/// not positive.
void fillSampleAlignmentVector(
    std::vector<std::uint8_t>& pattern, std::uint32_t samplingRate, Templates::Rational<int> editRate);

} // namespace Quorvel::Essence::Audio::SampleAlignmentVector
