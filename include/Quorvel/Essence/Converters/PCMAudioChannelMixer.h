#pragma once

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

namespace Quorvel::Essence::Converters {

/// Interleaves PCM sources sample frame by sample frame, in the order in which they were added. It ends with the
/// shortest of them.
class PCMAudioChannelMixer : public DataIO::SliceSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// `blockAlign` is the bytes of a sample frame of this source. Throws OperationNotAllowed when it is 0, and when
    /// the bits per sample or the sampling frequency differ from those of the first source.
    void addSource(Templates::SharedPtr<DataIO::SliceSource> source, std::uint16_t bitsPerSample,
        std::uint16_t validBitsPerSample, std::uint16_t numberOfChannels, std::uint32_t samplingFrequency,
        std::uint16_t blockAlign);
    /// The number of sources.
    std::size_t size() const { return inputs_.size(); }

    /// Gives the next run of whole sample frames, whatever the size asked for, and null at the end. Throws
    /// InvalidFormat when the shortest source ends inside a sample frame.
    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override;
    std::uint64_t absoluteOffset() const override { return bytesProduced_; }
    /// Reads ahead in the sources to find out.
    bool endOfStream() const override;
    /// Throws NotImplemented.
    std::uint64_t skip(std::uint64_t size) override;

private:
    struct Input {
        std::unique_ptr<DataIO::SliceReader> reader;
        std::uint16_t blockAlign;
    };

    std::uint64_t framesAtHand(std::uint64_t wanted) const;

    std::vector<Input> inputs_;
    std::uint16_t bitsPerSample_ = 0;
    std::uint32_t samplingFrequency_ = 0;
    std::uint64_t blockAlign_ = 0;
    std::uint64_t bytesProduced_ = 0;
    bool failed_ = false;
};

} // namespace Quorvel::Essence::Converters
