#pragma once

#include <Quorvel/ByteCoders/Endian.h>

#include <bit>
#include <cstddef>
#include <cstdint>

namespace Quorvel::Essence::AES3::S331M {

/// A SMPTE 331M element carries each sample in a channel word of four bytes, little-endian, which has these fields.
inline constexpr std::size_t WORD_SIZE = 4;
inline constexpr std::uint32_t CHANNEL_NUMBER_MASK = 0x7;
inline constexpr std::uint32_t BLOCK_START_BIT = 1u << 3;
inline constexpr unsigned SAMPLE_SHIFT = 4;
inline constexpr std::uint32_t SAMPLE_MASK = 0xFFFFFF;
inline constexpr std::uint32_t INVALID_BIT = 1u << 28;
inline constexpr std::uint32_t USER_BIT = 1u << 29;
inline constexpr std::uint32_t CHANNEL_STATUS_BIT = 1u << 30;
inline constexpr std::uint32_t PARITY_BIT = 1u << 31;

/// What decodeSample() gives for a sample that is not valid. It is negative full scale, not silence.
inline constexpr std::uint32_t INVALID_SAMPLE = 0x800000;

/// Writes the channel word of a 24-bit sample, with even parity, and returns the position behind it. A shorter sample
/// must be aligned to the top of the 24 bits. Channels count from 0.
constexpr std::uint8_t* encodeSample(std::uint8_t* out, std::uint32_t sample, std::uint8_t channel, bool blockStart,
    bool channelStatus, bool user, bool invalid)
{
    std::uint32_t word = (sample & SAMPLE_MASK) << SAMPLE_SHIFT | invalid * INVALID_BIT | user * USER_BIT |
                         channelStatus * CHANNEL_STATUS_BIT;
    word |= (std::popcount(word) & 1) * PARITY_BIT;
    word |= blockStart * BLOCK_START_BIT | (channel & CHANNEL_NUMBER_MASK);
    ByteCoders::storeLittleEndian(word, out);
    return out + WORD_SIZE;
}

/// Writes the sample of a channel word as three bytes, little-endian, and returns the position of the next word. A
/// sample that is marked as not valid becomes INVALID_SAMPLE unless `keepInvalid` is set.
constexpr std::uint8_t const* decodeSample(std::uint8_t* out, std::uint8_t const* word, bool keepInvalid)
{
    auto const bits = ByteCoders::loadLittleEndian<std::uint32_t>(word);
    std::uint32_t const sample = (bits & INVALID_BIT) != 0 && !keepInvalid ? INVALID_SAMPLE : bits >> SAMPLE_SHIFT;
    out[0] = static_cast<std::uint8_t>(sample);
    ByteCoders::storeLittleEndian(static_cast<std::uint16_t>(sample >> 8), out + 1);
    return word + WORD_SIZE;
}

} // namespace Quorvel::Essence::AES3::S331M
