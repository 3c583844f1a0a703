#pragma once

#include <Quorvel/Essence/MPEG/AAC/ADTSHeader.h>
#include <Quorvel/Essence/MPEG/AAC/Tables.h>
#include <Quorvel/Templates/Rational.h>

namespace Quorvel::GenericContainer::MPEG::AAC {

/// What the first frame of an AAC stream says about all of it.
struct AACStream {
    static constexpr int SAMPLES_PER_BLOCK = 1024;

    Essence::MPEG::AAC::ADTSHeader header;
    bool hasSBR = false;
    /// This comes from the first frame that has a program config element, and is 0 until then.
    unsigned int programChannelCount = 0;

    int coreSamplingRate() const
    {
        return Essence::MPEG::AAC::AAC_SAMPLING_FREQUENCIES_MPEG4[header.sampling_frequency_index].hertz;
    }
    int audioSamplingRate() const { return hasSBR ? 2 * coreSamplingRate() : coreSamplingRate(); }
    /// Returns the raw data blocks per second. SBR doubles the samples of a block too, so it does not change this rate.
    Templates::Rational<int> frameRate() const { return {coreSamplingRate(), SAMPLES_PER_BLOCK}; }
};

} // namespace Quorvel::GenericContainer::MPEG::AAC
