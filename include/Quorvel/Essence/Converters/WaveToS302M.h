#pragma once

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <memory>

namespace Quorvel::Essence::Converters {

/// Turns a PCM WAVE stream of 2, 4, 6 or 8 channels with 16 or 24 bits at 48 kHz into SMPTE 302M packets. Their
/// validity, user, channel status and framing bits are 0.
class WaveToS302M : public DataIO::SliceSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    explicit WaveToS302M(Templates::SharedPtr<DataIO::SliceSource> wave);
    ~WaveToS302M() override;

    /// Reads up to the sound, and tells whether that is PCM. Throws InvalidFormat for a damaged format chunk and for
    /// channels, a rate or a sub-format that SMPTE 302M cannot carry.
    bool preload();

    /// Gives one packet with at most `maximumSize` bytes behind its header, but at least one sample frame. Throws
    /// InvalidFormat when preload() fails or the samples have another size, and NotImplemented when that is 20 bits.
    std::unique_ptr<DataIO::Slice> read(std::uint64_t maximumSize) override;
    bool endOfStream() const override { return sound_.endOfStream(); }
    /// These two count the bytes of the WAVE's sound, not those of the packets.
    std::uint64_t absoluteOffset() const override { return sound_.absoluteOffset(); }
    std::uint64_t skip(std::uint64_t size) override { return sound_.skip(size); }

private:
    class FormatReader;

    Templates::SharedPtr<FormatReader> wave_;
    bool inputFailed_ = false;
    DataIO::SliceReader sound_;
};

} // namespace Quorvel::Essence::Converters
