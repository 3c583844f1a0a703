/*
 * Serves interleaved PCM as an input of the 331M multiplexer. Frames are loaded in runs, and
 * encode turns each sample into a word with the bits below the valid ones cleared. Status bits are
 * derived from the format and popped once for each frame, so encode must see the frames in order
 * and each of them once.
 */
#include <Quorvel/Essence/Converters/S331MMuxHelpers/PCMSource.h>

#include <Quorvel/Essence/AES3/S331M/Element.h>
#include <Quorvel/Essence/Audio/Samples.h>

#include <algorithm>
#include <utility>

namespace Quorvel::Essence::Converters::S331MMuxHelpers {

using AES3::ChannelStatus;

namespace {

constexpr std::uint64_t FRAMES_PER_READ = 4096;
constexpr unsigned MOST_BITS_WITHOUT_AUXILIARY = 20;

ChannelStatus channelStatusFor(Wave::FormatPCMChunk const& format)
{
    ChannelStatus status;
    status.professionalUse(true);
    status.samplingFrequency(static_cast<int>(format.samplesPerSecond));
    // Samples of 24 bits reach into the auxiliary bits, so the status declares those as main
    // audio; 16-bit samples do not.
    status.useOfAuxiliarySampleBits(format.bitsPerSample > MOST_BITS_WITHOUT_AUXILIARY
                                        ? ChannelStatus::AUXILIARY_BITS_MAIN_AUDIO
                                        : ChannelStatus::AUXILIARY_BITS_NOT_DEFINED);
    status.sourceWordLength(static_cast<std::uint8_t>(format.bitsPerSample));
    return status;
}

} // namespace

// The base class gets the valid bits as its sample size, and both the mask in encode and the
// comparison in InputList use them.
PCMSource::PCMSource(
    Templates::SharedPtr<DataIO::SliceSource> pcm, Wave::FormatPCMChunk const& format, std::uint16_t validBitsPerSample)
    : EssenceSource(format.numberOfChannels, validBitsPerSample, format.numberBlockAlign),
      reader_(std::move(pcm)),
      status_(channelStatusFor(format))
{
}

std::unique_ptr<DataIO::Slice> PCMSource::loadFrames()
{
    std::uint64_t const wish = FRAMES_PER_READ * frameSize();
    // One whole frame is enough to go on, and a partial frame at the end counts as no data. For
    // 16-bit stereo the wish is 4096 * 4 = 16384 bytes.
    return reader_.hasData(frameSize(), wish) ? reader_.nextSliceAligned(wish, frameSize()) : nullptr;
}

void PCMSource::encode(std::uint8_t const* frames, std::uint64_t count, std::uint8_t* words, unsigned firstChannel)
{
    unsigned const channels = numberOfChannels();
    std::uint64_t const stride = frameSize();
    auto const sampleSize = static_cast<unsigned>(stride / channels);
    // With 16 valid bits the 24-bit mask shifts down to 0xFF, and its inverse clears the lowest 8
    // bits. The minimum keeps the shift within the sample's width.
    std::uint32_t const validBits = ~(Audio::AES3_SAMPLE_MASK >> std::min(bitsPerSample(), Audio::AES3_SAMPLE_BITS));

    for (std::uint64_t row = 0; row < count; ++row) {
        bool blockStart = false;
        bool statusBit = false;
        statusBits_.pop(blockStart, statusBit);
        std::uint8_t const* in = frames + row * stride;
        std::uint8_t* out = words + row * AES3::S331M::ROW_SIZE;
        for (unsigned channel = 0; channel < channels; ++channel, in += sampleSize) {
            out = AES3::S331M::encodeSample(out, Audio::loadSample(in, sampleSize) & validBits,
                static_cast<std::uint8_t>(firstChannel + channel), blockStart, statusBit, /*user*/ false,
                /*invalid*/ false);
        }
    }
}

} // namespace Quorvel::Essence::Converters::S331MMuxHelpers
