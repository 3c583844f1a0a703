/*
 * Holds what the inputs of the 331M multiplexer share: a slice of frames loaded on demand, and the
 * loop that spreads it over the rows of an element. fill calls loadFrames and encode of the
 * derived class until the rows are full or the frames run out, and pads the rest with silence
 * marked invalid.
 */
#include <Quorvel/Essence/Converters/S331MMuxHelpers/EssenceSource.h>

#include <Quorvel/Essence/AES3/S331M/Element.h>

#include <algorithm>
#include <array>
#include <cstring>

namespace Quorvel::Essence::Converters::S331MMuxHelpers {

using namespace AES3::S331M;

namespace {

// Each word carries its channel number, so a full row is kept and a channel must be padded from
// its own place in it.
constexpr auto SILENT_ROW = [] {
    std::array<std::uint8_t, ROW_SIZE> row{};
    for (std::uint8_t channel = 0; channel < NUMBER_OF_CHANNELS; ++channel)
        encodeSample(&row[channel * WORD_SIZE], 0, channel, false, false, false, /*invalid*/ true);
    return row;
}();

} // namespace

EssenceSource::EssenceSource(unsigned numberOfChannels, unsigned bitsPerSample, std::uint64_t frameSize)
    : numberOfChannels_(numberOfChannels),
      bitsPerSample_(bitsPerSample),
      frameSize_(frameSize)
{
}

bool EssenceSource::hasFrames()
{
    // Loads only when the last slice is used up, so asking repeatedly loses no frames.
    if (!frames_ || frames_->size() == 0)
        frames_ = loadFrames();
    return frames_ && frames_->size() > 0;
}

void EssenceSource::fill(std::uint8_t* rows, std::uint64_t rowCount, unsigned firstChannel)
{
    while (rowCount > 0 && hasFrames()) {
        // A slice may end inside an element: 1920 rows from slices of 960 frames take two rounds.
        std::uint64_t const count = std::min(rowCount, frames_->size() / frameSize_);
        encode(frames_->data(), count, rows + firstChannel * WORD_SIZE, firstChannel);
        frames_->removePrefix(count * frameSize_);
        rows += count * ROW_SIZE;
        rowCount -= count;
    }
    fillInvalidSilence(rows, rowCount, firstChannel, firstChannel + numberOfChannels_);
}

void fillInvalidSilence(std::uint8_t* rows, std::uint64_t rowCount, unsigned firstChannel, unsigned endChannel)
{
    for (std::size_t at = firstChannel * WORD_SIZE; at < endChannel * WORD_SIZE; at += WORD_SIZE) {
        for (std::uint64_t row = 0; row < rowCount; ++row)
            std::memcpy(rows + row * ROW_SIZE + at, &SILENT_ROW[at], WORD_SIZE);
    }
}

} // namespace Quorvel::Essence::Converters::S331MMuxHelpers
