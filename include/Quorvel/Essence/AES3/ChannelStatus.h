#pragma once

#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <array>
#include <cstddef>
#include <cstdint>

namespace Quorvel::Essence::AES3 {

/// The 192 bits of a channel status block. The bit transmitted first is the least significant one of byte 0.
using ChannelStatusDataFormat = std::array<std::uint8_t, 24>;

/// One AES3 channel status block, with the fields of professional use. Nothing computes or checks its CRC.
///
/// The enumerations hold a field as it is stored, with the bit transmitted first as the least significant one, and
/// may have values that are not named here. MXF descriptors number the same bits from the other end.
class ChannelStatus {
public:
    QUORVEL_CLASS_ALLOCATION;

    static constexpr std::size_t NUMBER_OF_BITS = 192;

    enum AudioSignalEmphasis : std::uint32_t {
        EMPHASIS_NOT_INDICATED = 0,
        EMPHASIS_NONE = 1,
        EMPHASIS_50_15_MICROSECONDS = 3,
        EMPHASIS_J17 = 7
    };
    enum ChannelMode : std::uint32_t {
        MODE_NOT_INDICATED = 0,
        MODE_STEREOPHONIC = 2,
        MODE_SINGLE_CHANNEL = 4,
        MODE_TWO_CHANNEL = 8,
        MODE_PRIMARY_SECONDARY = 12,
        MODE_MULTICHANNEL = 15
    };
    enum UserBitsManagement : std::uint32_t {
        USER_BITS_NOT_INDICATED = 0,
        USER_BITS_AES18 = 4,
        USER_BITS_192_BIT_BLOCK = 8,
        USER_BITS_USER_DEFINED = 12
    };
    /// The first two leave 20 bits for the sample, the third 24.
    enum UseOfAuxiliarySampleBits : std::uint32_t {
        AUXILIARY_BITS_NOT_DEFINED = 0,
        AUXILIARY_BITS_COORDINATION_SIGNAL = 2,
        AUXILIARY_BITS_MAIN_AUDIO = 4
    };

    /// Makes a block of zeros.
    ChannelStatus() = default;
    ChannelStatus(ChannelStatusDataFormat const& data) : data_(data) {}
    void reset() { data_ = {}; }

    bool professionalUse() const;
    void professionalUse(bool professional);
    bool linearPCM() const;
    void linearPCM(bool linear);
    AudioSignalEmphasis audioSignalEmphasis() const;
    void audioSignalEmphasis(AudioSignalEmphasis emphasis);
    /// The bit as it is stored: it is set when the sampling frequency is not locked.
    bool lockIndication() const;
    void lockIndication(bool unlocked);
    ChannelMode channelMode() const;
    void channelMode(ChannelMode mode);
    UserBitsManagement userBitsManagement() const;
    void userBitsManagement(UserBitsManagement management);
    UseOfAuxiliarySampleBits useOfAuxiliarySampleBits() const;
    /// Keeps the source word length where the new use can express it.
    void useOfAuxiliarySampleBits(UseOfAuxiliarySampleBits use);

    /// The bits of a sample: the maximum that the auxiliary bits allow when the block states none, and 0 when the use
    /// of the auxiliary bits is unknown.
    std::uint8_t sourceWordLength() const;
    /// A length outside the five that the use of the auxiliary bits allows is stored as "not indicated".
    void sourceWordLength(std::uint8_t bits);
    /// Tells whether the block states a word length.
    bool isSourceWordLenghtLoaded() const;

    /// The frequency of byte 0, times 1000/1001 when the block says so. Byte 4's frequency is not looked at.
    Templates::Rational<int> samplingFrequency() const;
    /// Answers false, and stores "not indicated", for a frequency that neither byte 0 nor byte 4 can state. The
    /// 1000/1001 flag is set when the frequency needs it, and never cleared.
    bool samplingFrequency(Templates::Rational<int> const& frequency);
    /// Both answer 48 kHz when their byte states no frequency.
    Templates::Rational<int> samplingFrequencyFromByte0() const;
    Templates::Rational<int> samplingFrequencyFromByte4() const;

    std::uint8_t crc() const { return data_.back(); }
    void crc(std::uint8_t value) { data_.back() = value; }

    /// Throws InvalidLength when the buffer is too small.
    void serializeData(std::uint8_t* buffer, std::size_t bufferSize) const;
    std::size_t serializedSize() const { return data_.size(); }
    std::uint8_t const* rawBuffer() const { return data_.data(); }
    ChannelStatusDataFormat const& data() const { return data_; }

private:
    friend class ChannelStatusLoader;

    ChannelStatusDataFormat data_{};
};

} // namespace Quorvel::Essence::AES3
