#pragma once

#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <memory>

namespace Quorvel::Essence::Converters::S331MMuxHelpers {

/// One input of the SMPTE 331M multiplexer, which fills the words of its channels in the rows of an element.
class EssenceSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    virtual ~EssenceSource() = default;

    unsigned numberOfChannels() const { return numberOfChannels_; }
    /// The valid bits of a sample, or 0 when the input is too short to tell.
    unsigned bitsPerSample() const { return bitsPerSample_; }

    /// Tells whether another whole sample frame comes. It reads ahead to find out.
    bool hasFrames();
    /// Fills `rowCount` rows from the word of `firstChannel` on, with invalid silence once the input has ended.
    void fill(std::uint8_t* rows, std::uint64_t rowCount, unsigned firstChannel);

protected:
    /// `frameSize` is the bytes of one sample frame of the input.
    EssenceSource(unsigned numberOfChannels, unsigned bitsPerSample, std::uint64_t frameSize);

    std::uint64_t frameSize() const { return frameSize_; }

private:
    /// Gives the next run of whole sample frames, and null or an empty slice at the end.
    virtual std::unique_ptr<DataIO::Slice> loadFrames() = 0;
    /// Converts `count` sample frames. `words` points to the word of `firstChannel` in the first of their rows.
    virtual void encode(
        std::uint8_t const* frames, std::uint64_t count, std::uint8_t* words, unsigned firstChannel) = 0;

    unsigned numberOfChannels_;
    unsigned bitsPerSample_;
    std::uint64_t frameSize_;
    std::unique_ptr<DataIO::Slice> frames_;
};

/// Fills the channels from `firstChannel` up to, but without, `endChannel` with samples of 0 that are marked invalid.
void fillInvalidSilence(std::uint8_t* rows, std::uint64_t rowCount, unsigned firstChannel, unsigned endChannel);

} // namespace Quorvel::Essence::Converters::S331MMuxHelpers
