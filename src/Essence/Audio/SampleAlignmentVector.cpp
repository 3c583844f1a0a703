/*
 * Fills a byte pattern over one full alignment cycle, with a 1 for an edit unit whose sample count
 * is below the maximum and a 0 for one that reaches it.
 */
#include <Quorvel/Essence/Audio/SampleAlignmentVector.h>

#include <Quorvel/Essence/Audio/SampleAlignment.h>

namespace Quorvel::Essence::Audio::SampleAlignmentVector {

void fillSampleAlignmentVector(
    std::vector<std::uint8_t>& pattern, std::uint32_t samplingRate, Templates::Rational<int> editRate)
{
    SampleAlignment alignment(samplingRate, editRate);
    pattern.resize(alignment.cycleLength());
    for (std::uint8_t& entry : pattern)
        entry = alignment.nextSampleCount() < alignment.maximumSampleCount() ? 1 : 0;
}

} // namespace Quorvel::Essence::Audio::SampleAlignmentVector
