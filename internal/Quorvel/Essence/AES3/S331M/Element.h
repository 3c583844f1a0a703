#pragma once

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Essence/AES3/ChannelStatusLoader.h>
#include <Quorvel/Essence/AES3/S331M/Sample.h>

#include <cstddef>
#include <cstdint>
#include <span>

namespace Quorvel::Essence::AES3::S331M {

/// An element is a header and then a row for each sample frame, with the words of eight channels.
inline constexpr unsigned NUMBER_OF_CHANNELS = 8;
inline constexpr std::size_t ROW_SIZE = NUMBER_OF_CHANNELS * WORD_SIZE;

struct ElementHeader {
    static constexpr std::size_t SIZE = 4;

    /// Says that the words' block start, validity, user, channel status and parity bits have a meaning.
    bool fvucpValid = false;
    /// Four bits that must be 0.
    std::uint8_t reserved = 0;
    /// Three bits that give the place in the five-element cycle of the 1000/1001 rates.
    std::uint8_t sequenceCount = 0;
    std::uint16_t sampleCount = 0;
    /// Bit k is set when channel k, counted from 0, carries sound.
    std::uint8_t channelValidFlags = 0;

    static ElementHeader parse(std::uint8_t const* bytes)
    {
        ElementHeader header;
        header.fvucpValid = bytes[0] >> 7;
        header.reserved = bytes[0] >> 3 & 0xF;
        header.sequenceCount = bytes[0] & 0x7;
        header.sampleCount = ByteCoders::loadLittleEndian<std::uint16_t>(bytes + 1);
        header.channelValidFlags = bytes[3];
        return header;
    }

    void serialize(std::uint8_t* bytes) const
    {
        bytes[0] = static_cast<std::uint8_t>(fvucpValid << 7 | (sequenceCount & 0x7));
        ByteCoders::storeLittleEndian(sampleCount, bytes + 1);
        bytes[3] = channelValidFlags;
    }
};

constexpr std::size_t elementSize(std::size_t sampleCount) { return ElementHeader::SIZE + sampleCount * ROW_SIZE; }

/// Feeds the loader with the status bits of one channel, counted from 0, until its block is complete.
inline void collectChannelStatus(std::span<std::uint8_t const> rows, unsigned channel, ChannelStatusLoader& loader)
{
    for (std::size_t at = channel * WORD_SIZE; at < rows.size() && !loader.isComplete(); at += ROW_SIZE) {
        auto const word = ByteCoders::loadLittleEndian<std::uint32_t>(&rows[at]);
        loader.push(word & BLOCK_START_BIT, word & CHANNEL_STATUS_BIT);
    }
}

} // namespace Quorvel::Essence::AES3::S331M
