#include <Quorvel/Essence/AES3/ChannelStatus.h>

#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>

namespace Quorvel::Essence::AES3 {

using Templates::Rational;

namespace {

/// The place of a field in the block.
struct Field {
    unsigned byte;
    unsigned firstBit;
    unsigned width;

    unsigned mask() const { return ((1u << width) - 1) << firstBit; }
    unsigned get(ChannelStatusDataFormat const& data) const { return (data[byte] & mask()) >> firstBit; }
    void set(ChannelStatusDataFormat& data, unsigned value) const
    {
        data[byte] = static_cast<std::uint8_t>((data[byte] & ~mask()) | (value << firstBit & mask()));
    }
};

constexpr Field PROFESSIONAL{0, 0, 1};
constexpr Field NON_AUDIO{0, 1, 1};
constexpr Field EMPHASIS{0, 2, 3};
constexpr Field UNLOCKED{0, 5, 1};
constexpr Field FREQUENCY{0, 6, 2};
constexpr Field CHANNEL_MODE{1, 0, 4};
constexpr Field USER_BITS{1, 4, 4};
constexpr Field AUXILIARY_BITS{2, 0, 3};
constexpr Field WORD_LENGTH{2, 3, 3};
constexpr Field EXTENDED_FREQUENCY{4, 3, 4};
constexpr Field FREQUENCY_SCALING{4, 7, 1};

constexpr unsigned NOT_INDICATED = 0;

/// A sampling frequency with the field and the code that state it.
struct FrequencyCode {
    int hertz;
    Field const* field;
    unsigned code;
};

constexpr FrequencyCode FREQUENCY_CODES[]{
    {44'100, &FREQUENCY, 1},
    {48'000, &FREQUENCY, 2},
    {32'000, &FREQUENCY, 3},
    {24'000, &EXTENDED_FREQUENCY, 1},
    {96'000, &EXTENDED_FREQUENCY, 2},
    {192'000, &EXTENDED_FREQUENCY, 3},
    {22'050, &EXTENDED_FREQUENCY, 9},
    {88'200, &EXTENDED_FREQUENCY, 10},
    {176'400, &EXTENDED_FREQUENCY, 11},
};
constexpr int DEFAULT_FREQUENCY = 48'000;
constexpr Rational<int> SCALING{1000, 1001};

int frequencyIn(Field const& field, ChannelStatusDataFormat const& data)
{
    for (FrequencyCode const& entry : FREQUENCY_CODES) {
        if (entry.field == &field && entry.code == field.get(data))
            return entry.hertz;
    }
    return DEFAULT_FREQUENCY;
}

/// The word length codes for samples that are 0, 1, 2, 3 and 4 bits shorter than the maximum.
constexpr std::array<unsigned, 5> WORD_LENGTH_CODES{5, 4, 2, 6, 1};

/// Answers 0 for a use that AES3 leaves open.
unsigned maximumWordLength(ChannelStatus::UseOfAuxiliarySampleBits use)
{
    switch (use) {
    case ChannelStatus::AUXILIARY_BITS_NOT_DEFINED:
    case ChannelStatus::AUXILIARY_BITS_COORDINATION_SIGNAL:
        return 20;
    case ChannelStatus::AUXILIARY_BITS_MAIN_AUDIO:
        return 24;
    default:
        return 0;
    }
}

} // namespace

bool ChannelStatus::professionalUse() const { return PROFESSIONAL.get(data_); }
void ChannelStatus::professionalUse(bool professional) { PROFESSIONAL.set(data_, professional); }

bool ChannelStatus::linearPCM() const { return !NON_AUDIO.get(data_); }
void ChannelStatus::linearPCM(bool linear) { NON_AUDIO.set(data_, !linear); }

auto ChannelStatus::audioSignalEmphasis() const -> AudioSignalEmphasis
{
    return AudioSignalEmphasis{EMPHASIS.get(data_)};
}
void ChannelStatus::audioSignalEmphasis(AudioSignalEmphasis emphasis) { EMPHASIS.set(data_, emphasis); }

bool ChannelStatus::lockIndication() const { return UNLOCKED.get(data_); }
void ChannelStatus::lockIndication(bool unlocked) { UNLOCKED.set(data_, unlocked); }

auto ChannelStatus::channelMode() const -> ChannelMode { return ChannelMode{CHANNEL_MODE.get(data_)}; }
void ChannelStatus::channelMode(ChannelMode mode) { CHANNEL_MODE.set(data_, mode); }

auto ChannelStatus::userBitsManagement() const -> UserBitsManagement
{
    return UserBitsManagement{USER_BITS.get(data_)};
}
void ChannelStatus::userBitsManagement(UserBitsManagement management) { USER_BITS.set(data_, management); }

auto ChannelStatus::useOfAuxiliarySampleBits() const -> UseOfAuxiliarySampleBits
{
    return UseOfAuxiliarySampleBits{AUXILIARY_BITS.get(data_)};
}

void ChannelStatus::useOfAuxiliarySampleBits(UseOfAuxiliarySampleBits use)
{
    std::uint8_t const wordLength = sourceWordLength();
    AUXILIARY_BITS.set(data_, use);
    if (wordLength != 0)
        sourceWordLength(wordLength);
}

std::uint8_t ChannelStatus::sourceWordLength() const
{
    unsigned const maximum = maximumWordLength(useOfAuxiliarySampleBits());
    auto const code = std::find(WORD_LENGTH_CODES.begin(), WORD_LENGTH_CODES.end(), WORD_LENGTH.get(data_));
    bool const shortened = maximum != 0 && code != WORD_LENGTH_CODES.end();
    return static_cast<std::uint8_t>(shortened ? maximum - (code - WORD_LENGTH_CODES.begin()) : maximum);
}

void ChannelStatus::sourceWordLength(std::uint8_t bits)
{
    unsigned const maximum = maximumWordLength(useOfAuxiliarySampleBits());
    if (maximum == 0)
        return;
    bool const expressible = bits <= maximum && maximum - bits < WORD_LENGTH_CODES.size();
    WORD_LENGTH.set(data_, expressible ? WORD_LENGTH_CODES[maximum - bits] : NOT_INDICATED);
}

bool ChannelStatus::isSourceWordLenghtLoaded() const { return WORD_LENGTH.get(data_) != NOT_INDICATED; }

Rational<int> ChannelStatus::samplingFrequency() const
{
    return FREQUENCY_SCALING.get(data_) ? samplingFrequencyFromByte0() * SCALING : samplingFrequencyFromByte0();
}

bool ChannelStatus::samplingFrequency(Rational<int> const& frequency)
{
    // 44,100,000/1001 reduces to a denominator of 143, so every divisor of 1001 counts.
    bool const scaled = frequency.denominator() > 1 && SCALING.denominator() % frequency.denominator() == 0;
    if (scaled)
        FREQUENCY_SCALING.set(data_, true);
    FREQUENCY.set(data_, NOT_INDICATED);
    EXTENDED_FREQUENCY.set(data_, NOT_INDICATED);
    for (FrequencyCode const& entry : FREQUENCY_CODES) {
        if (frequency == (scaled ? entry.hertz * SCALING : entry.hertz)) {
            entry.field->set(data_, entry.code);
            return true;
        }
    }
    return false;
}

Rational<int> ChannelStatus::samplingFrequencyFromByte0() const { return frequencyIn(FREQUENCY, data_); }
Rational<int> ChannelStatus::samplingFrequencyFromByte4() const { return frequencyIn(EXTENDED_FREQUENCY, data_); }

void ChannelStatus::serializeData(std::uint8_t* buffer, std::size_t bufferSize) const
{
    if (bufferSize < data_.size())
        QUORVEL_THROW(InvalidLength, "Buffer is not large enough to store the ChannelStatus data.");
    std::copy(data_.begin(), data_.end(), buffer);
}

} // namespace Quorvel::Essence::AES3
