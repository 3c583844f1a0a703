#include <Quorvel/GenericContainer/DV/AudioDeshuffler.h>

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/NewSlice.h>

namespace Quorvel::GenericContainer::DV {

namespace {

constexpr std::size_t CHANNELS = 2;
constexpr std::size_t SAMPLE_SIZE = 2;
/// The samples of a block follow its ID and its AAUX pack.
constexpr std::size_t FIRST_SAMPLE_OFFSET = 8;

/// Returns silence for the audio error code, which marks a sample that is not valid and would be a click at full scale.
std::uint16_t readSample(std::uint8_t const* bytes)
{
    constexpr std::uint16_t ERROR_CODE = 0x8000;
    auto const sample = ByteCoders::loadBigEndian<std::uint16_t>(bytes);
    return sample == ERROR_CODE ? 0 : sample;
}

} // namespace

std::unique_ptr<DataIO::Slice> deshuffle(ChannelFrame const& frame, std::size_t sampleCount)
{
    // Each audio channel has half the sequences. Its samples go round their audio blocks, always in the same order, so
    // that the nth block of that order holds the samples n, n + blockCount, n + 2 blockCount and so on.
    std::size_t const sequences = frame.sequenceCount() / CHANNELS;
    std::size_t const blockCount = sequences * AUDIO_BLOCK_TO_BLOCK.size();

    auto pcm = DataIO::newSlice(sampleCount * CHANNELS * SAMPLE_SIZE);
    for (std::size_t first = 0; first < blockCount; ++first) {
        std::size_t const sequence = (first / 3 + 2 * (first % 3)) % sequences;
        std::size_t const block = AUDIO_BLOCK_TO_BLOCK[3 * (first % 3) + first / (3 * sequences)];
        for (std::size_t channel = 0; channel < CHANNELS; ++channel) {
            std::uint8_t const* sample = &frame.block(channel * sequences + sequence, block)[FIRST_SAMPLE_OFFSET];
            for (std::size_t n = first; n < sampleCount; n += blockCount, sample += SAMPLE_SIZE)
                ByteCoders::storeLittleEndian(readSample(sample), pcm->data() + (n * CHANNELS + channel) * SAMPLE_SIZE);
        }
    }
    return pcm;
}

} // namespace Quorvel::GenericContainer::DV
