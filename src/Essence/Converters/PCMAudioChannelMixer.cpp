/*
 * Interleaves several PCM sources into one stream, in which an output frame holds one frame of
 * each source in the order of the addSource calls. The first source sets the sample size and rate
 * that later ones must match, and the sum of their block aligns is the output frame size. A read
 * takes the same number of frames from each source, so the stream ends as soon as one of them
 * does.
 */
#include <Quorvel/Essence/Converters/PCMAudioChannelMixer.h>

#include <Quorvel/DataIO/NewSlice.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <cstring>
#include <type_traits>
#include <utility>

namespace Quorvel::Essence::Converters {

namespace {

/// The most bytes that one read gives, unless a single sample frame is larger.
constexpr std::uint64_t RUN_SIZE = 64 * 1024;

/// Copies the sample frames of a source to every `stride` bytes of `out`.
void spread(DataIO::Slice const& frames, std::size_t frameSize, std::uint8_t* out, std::size_t stride)
{
    auto const copy = [in = frames.data(), count = frames.size() / frameSize, out, stride](auto size) {
        for (std::size_t i = 0; i < count; ++i)
            std::memcpy(out + i * stride, in + i * size, size);
    };
    // Mono sound is the usual input, and a copy of a constant size needs no call.
    if (frameSize == 2)
        copy(std::integral_constant<std::size_t, 2>());
    else if (frameSize == 3)
        copy(std::integral_constant<std::size_t, 3>());
    else
        copy(frameSize);
}

} // namespace

void PCMAudioChannelMixer::addSource(Templates::SharedPtr<DataIO::SliceSource> source, std::uint16_t bitsPerSample,
    std::uint16_t /*validBitsPerSample*/, std::uint16_t /*numberOfChannels*/, std::uint32_t samplingFrequency,
    std::uint16_t blockAlign)
{
    if (blockAlign == 0)
        QUORVEL_THROW(OperationNotAllowed, "blockAlign can't be 0.");
    if (!inputs_.empty() && bitsPerSample != bitsPerSample_)
        QUORVEL_THROW(OperationNotAllowed, "Different bits per sample received");
    if (!inputs_.empty() && samplingFrequency != samplingFrequency_)
        QUORVEL_THROW(OperationNotAllowed, "Different sampling frequency received");
    inputs_.push_back({std::make_unique<DataIO::SliceReader>(std::move(source)), blockAlign});
    bitsPerSample_ = bitsPerSample;
    samplingFrequency_ = samplingFrequency;
    blockAlign_ += blockAlign;
}

std::unique_ptr<DataIO::Slice> PCMAudioChannelMixer::read(std::uint64_t)
{
    if (endOfStream())
        return nullptr;
    // For two sources of 2 bytes a frame, blockAlign_ is 4 and up to 65536 / 4 = 16384 frames are
    // wanted. The lower bound of 1 lets a frame larger than RUN_SIZE through.
    std::uint64_t const frames = framesAtHand(std::max<std::uint64_t>(RUN_SIZE / blockAlign_, 1));
    // Each source still had a byte at this point, so no whole frame means that one of them stops
    // inside a frame. With failed_ set, later reads return null instead of throwing again.
    if (frames == 0) {
        failed_ = true;
        QUORVEL_THROW(InvalidFormat, "PCM audio channel is not delivering aligned data.");
    }
    auto mixed = DataIO::newSlice(frames * blockAlign_);
    std::uint8_t* out = mixed->data();
    for (Input const& input : inputs_) {
        spread(*input.reader->readAligned(frames * input.blockAlign), input.blockAlign, out, blockAlign_);
        // The next source's bytes follow directly within the output frame, while the stride stays
        // blockAlign_.
        out += input.blockAlign;
    }
    bytesProduced_ += mixed->size();
    return mixed;
}

bool PCMAudioChannelMixer::endOfStream() const
{
    // One byte is enough to count as going on, which leaves a partial frame for read to report.
    auto const hasEnded = [](Input const& input) { return !input.reader->hasData(1, RUN_SIZE); };
    return failed_ || inputs_.empty() || std::any_of(inputs_.begin(), inputs_.end(), hasEnded);
}

std::uint64_t PCMAudioChannelMixer::skip(std::uint64_t)
{
    QUORVEL_THROW(NotImplemented, "Skip not implemented in PCMAudioChannelMixer.");
}

/// The whole sample frames that every source can give, at most `wanted`.
std::uint64_t PCMAudioChannelMixer::framesAtHand(std::uint64_t wanted) const
{
    for (Input const& input : inputs_) {
        // A short source lowers the count for the sources after it too: 1001 cached bytes of
        // 2-byte frames give 500.
        if (!input.reader->hasData(wanted * input.blockAlign))
            wanted = input.reader->cachedSize() / input.blockAlign;
    }
    return wanted;
}

} // namespace Quorvel::Essence::Converters
