#pragma once

#include <Quorvel/GenericContainer/DV/ChannelFrame.h>

#include <cstddef>
#include <memory>

namespace Quorvel::DataIO {
class Slice;
}

namespace Quorvel::GenericContainer::DV {

/// The number of 16-bit samples for each of two audio channels that a channel frame of that many sequences can hold.
constexpr std::size_t maximumAudioSamples(std::size_t sequenceCount)
{
    constexpr std::size_t SAMPLES_PER_BLOCK = 36;
    return sequenceCount / 2 * AUDIO_BLOCK_TO_BLOCK.size() * SAMPLES_PER_BLOCK;
}

/// Gathers the 16-bit samples of the two audio channels of a channel frame into interleaved little-endian PCM.
/// `sampleCount` must not exceed maximumAudioSamples.
std::unique_ptr<DataIO::Slice> deshuffle(ChannelFrame const& frame, std::size_t sampleCount);

} // namespace Quorvel::GenericContainer::DV
