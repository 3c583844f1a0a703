#pragma once

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <memory>

namespace Quorvel::Essence::Converters {

/// Turns raw PCM into a WAVE stream by delivering a header in front of it. The header's sizes say "not known".
class PCMToWave : public DataIO::SliceSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    struct WaveHeaderStructure {
        /// The valid bits; the size of their container follows from the block align.
        std::uint16_t bitsPerSample = 0;
        std::uint16_t numberOfChannels = 0;
        std::uint16_t numberBlockAlign = 0;
        std::uint32_t samplesPerSecond = 0;
        std::uint32_t avgBytesPerSecond = 0;
        /// More than 16 bits are announced as extensible PCM, whatever the tag.
        std::uint16_t formatTag = 0;
    };

    /// Throws InvalidFormat when there are no channels or the block align does not hold them.
    PCMToWave(Templates::SharedPtr<DataIO::SliceSource> pcm, WaveHeaderStructure header);

    /// The first call gives the whole header, and each later one at most `maximumSize` bytes of sound.
    std::unique_ptr<DataIO::Slice> read(std::uint64_t maximumSize) override;
    std::uint64_t absoluteOffset() const override;
    /// Is true when the sound is at its end, even if the header has not been read.
    bool endOfStream() const override { return pcm_.endOfStream(); }
    std::uint64_t skip(std::uint64_t count) override;

private:
    DataIO::SliceReader pcm_;
    DataIO::Chain pendingHeader_;
    std::uint64_t headerSize_;
};

} // namespace Quorvel::Essence::Converters
