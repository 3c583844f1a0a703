#pragma once

#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/Essence/SampleCountSelector.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

namespace Quorvel::Essence::Converters {

namespace S331MMuxHelpers {
class EssenceSource;
class InputList;
} // namespace S331MMuxHelpers

/// Multiplexes up to eight channels of 48 kHz sound into SMPTE 331M AES3 elements, the sound of D-10: one element for
/// each edit unit. It ends with the element in which its shortest input ends, and never ends without an input.
///
/// The inputs take the channels in the order in which they were added, and mono inputs must come in pairs. They are
/// opened by the first read(), skip() or endOfStream(), which throws OperationNotAllowed when their channels do not fit
/// and InvalidFormat for A-law, another rate or unequal bit depths. Inputs that are added after that are not used.
class S331MMux : public DataIO::SliceSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Adding more inputs throws OperationNotAllowed.
    static constexpr std::size_t MAXIMUM_NUMBER_OF_SOURCES = 8;

    /// Throws InvalidValue when the rate is not positive, or so low that an element cannot count its samples. The rate
    /// is that of the pictures. An AES3EssenceAnalyzer takes no elements at 24000/1001.
    explicit S331MMux(Templates::Rational<int> const& editRate);
    ~S331MMux() override;

    /// Adds SMPTE 302M packets, which must have two channels of 16 or 24 bits.
    void addAES3Stream(Templates::SharedPtr<DataIO::SliceSource> source);
    void addWaveStream(Templates::SharedPtr<DataIO::SliceSource> source);
    /// Adds interleaved PCM as a WAVE file holds it. Of samples with more than 24 bits, the top 24 are kept.
    void addPCMStream(Templates::SharedPtr<DataIO::SliceSource> source, std::uint16_t bitsPerSample,
        std::uint16_t validBitsPerSample, std::uint16_t numberOfChannels, std::uint32_t samplingFrequency,
        std::uint16_t blockAlign);

    /// Gives one whole element, whatever the size asked for, and an empty slice at the end.
    std::unique_ptr<DataIO::Slice> read(std::uint64_t maximumSize) override;
    /// Drops one whole element, whatever the count, and returns its size.
    std::uint64_t skip(std::uint64_t count) override;
    std::uint64_t absoluteOffset() const override { return bytesProduced_; }
    bool endOfStream() const override;

private:
    enum class State { Collecting, Open, Failed };
    using OpenStream = std::function<void(S331MMuxHelpers::InputList&)>;

    void add(OpenStream stream);
    void openInputs() const;
    std::unique_ptr<DataIO::Slice> makeElement();

    SampleCountSelector sampleCounts_;
    std::vector<OpenStream> streams_;
    // The inputs are opened on demand, also by endOfStream().
    mutable State state_ = State::Collecting;
    mutable bool inputFailed_ = false;
    mutable std::vector<std::unique_ptr<S331MMuxHelpers::EssenceSource>> inputs_;
    std::uint64_t bytesProduced_ = 0;
};

} // namespace Quorvel::Essence::Converters
