#pragma once

#include <Quorvel/Essence/AES3/ChannelStatusLoader.h>
#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstddef>
#include <cstdint>
#include <deque>
#include <span>
#include <vector>

namespace Quorvel::KLV {
class Value;
}

namespace Quorvel::Essence::Converters {

/// Splits SMPTE 331M AES3 elements, the sound of D-10, into groups of neighbouring channels, and hands each group's
/// sound to a derived class as interleaved little-endian PCM of three bytes a sample.
///
/// An element always has eight channels, of which only the `channelCount()` of the descriptor are used. An S331MMux
/// also fills up its last element. `ignoreValidChannelFlag(true)` makes silence of all that is not used.
class S331MDemux {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Throws InvalidValue unless the number is 1, 2, 4 or 8.
    explicit S331MDemux(std::uint8_t channelsPerGroup);
    S331MDemux(S331MDemux const&) = delete;
    S331MDemux& operator=(S331MDemux const&) = delete;
    virtual ~S331MDemux() = default;

    /// Is called once for each group, before the first sound. The frequency and the word length are 0 unless the first
    /// element holds a whole channel status block and validateChannelStatus() is set.
    virtual void handleGroupFormat(
        std::uint8_t group, Templates::Rational<int> const& samplingFrequency, std::uint8_t sourceWordLength) = 0;
    /// Is called for each group of each element. The value is valid during the call only. When this throws, a repeated
    /// `handleData` calls it again with what it has not read.
    virtual void handleGroupData(std::size_t group, KLV::Value& samples) = 0;

    /// Reads the value to its end. An element may be spread over several values, and a value may hold several elements.
    /// A call that fails can be repeated. When another value comes instead, that begins a new element.
    void handleData(KLV::Value& element);

    /// Samples that are marked as not valid, and those of channels that are, come out as negative full scale (not as
    /// silence) unless this is set. Compressed sound, such as AC-3, is often marked so and is lost without it.
    void ignoreValidChannelFlag(bool ignore) { ignoreValidChannelFlag_ = ignore; }
    bool ignoreValidChannelFlag() const { return ignoreValidChannelFlag_; }
    /// Collects the channel status of each group's first channel.
    void validateChannelStatus(bool validate) { validateChannelStatus_ = validate; }
    bool validateChannelStatus() const { return validateChannelStatus_; }
    /// Delivers two bytes a sample for groups whose channel status says 16 bits.
    void downQuantize(bool narrow) { downQuantize_ = narrow; }
    bool downQuantize() const { return downQuantize_; }
    /// With 16, downQuantize() applies to all groups. Other values have no effect.
    void forceBitsPerSample(std::uint8_t bits) { forceBitsPerSample_ = bits; }
    std::uint8_t forceBitsPerSample() const { return forceBitsPerSample_; }

private:
    struct Group {
        AES3::ChannelStatus status;
        AES3::ChannelStatusLoader loader{status};
    };
    using Bytes = std::span<std::uint8_t const>;

    std::size_t expectedSize() const;
    bool isComplete() const { return received_ == expectedSize(); }
    Bytes rows() const;
    void beginElement();
    bool receive(KLV::Value& value);
    void deliver();
    void deliverTo(unsigned group);
    void reportFormat(unsigned group);
    void decodeGroup(Bytes rows, unsigned firstChannel, std::uint8_t channelValidFlags);
    bool isDeliveredAs16Bits(Group const& group) const;

    unsigned channelsPerGroup_;
    std::deque<Group> groups_;
    std::vector<std::uint8_t> element_;
    std::size_t received_ = 0; // The bytes at the start of element_ that have arrived.
    // This is where the last value stood, and the number of bytes that it still owed. A repeated call finds it there.
    std::uint64_t valuePosition_ = 0;
    std::uint64_t valueRest_ = 0;
    std::vector<std::uint8_t> samples_;
    unsigned formatsReported_ = 0;
    unsigned groupsServed_ = 0;     // These groups have had the present element.
    std::uint64_t bytesServed_ = 0; // The next group has read so much of it.
    bool ignoreValidChannelFlag_ = false;
    bool validateChannelStatus_ = false;
    bool downQuantize_ = false;
    std::uint8_t forceBitsPerSample_ = 0;
};

} // namespace Quorvel::Essence::Converters
