/*
 * Checks the channel status block of AES3, 24 bytes whose fields are set and read through
 * accessors, and its way through the bit stream. ChannelStatusDumper gives a block out bit by bit
 * with a framing mark at its start, and ChannelStatusLoader gathers it again from the next mark.
 * The last test fixes what counts when AES3Info is compared.
 */
#include "Fixtures.h"

#include <Quorvel/Essence/AES3/AES3Info.h>
#include <Quorvel/Essence/AES3/ChannelStatusDumper.h>
#include <Quorvel/Essence/AES3/ChannelStatusLoader.h>

namespace Quorvel::Tests {
namespace {

using namespace Essence::AES3;

TEST(ChannelStatus, KeepsEachFieldInItsBits)
{
    ChannelStatus status;
    status.professionalUse(true);
    status.linearPCM(false);
    status.audioSignalEmphasis(ChannelStatus::EMPHASIS_50_15_MICROSECONDS);
    status.lockIndication(true);
    status.channelMode(ChannelStatus::MODE_STEREOPHONIC);
    status.userBitsManagement(ChannelStatus::USER_BITS_192_BIT_BLOCK);
    status.useOfAuxiliarySampleBits(ChannelStatus::AUXILIARY_BITS_MAIN_AUDIO); // The 20 bits stay, under a new code.
    // linearPCM(false) sets bit 1. In byte 2 the low three bits are 4, for a maximum of 24 bits; a
    // length of 20 is then 4 less, which has code 1.
    EXPECT_EQ(status.data(), (ChannelStatusDataFormat{0b00'1'011'1'1, 0x82, 0b001'100}));
    EXPECT_EQ(status.sourceWordLength(), 20);

    std::uint8_t buffer[23];
    EXPECT_EQ(exceptionOf([&] { status.serializeData(buffer, sizeof buffer); }), L"InvalidLength");
}

TEST(ChannelStatus, CodesTheWordLengthAgainstItsMaximum)
{
    // The index is the code, the entry how many bits the word is shorter than the maximum: code 2
    // means 22 of 24, or 18 of 20. Codes 5 and 7 read as the maximum.
    int const shorterByCode[]{0, 4, 2, 0, 1, 0, 3, 0};
    for (std::uint8_t code = 0; code < 8; ++code) {
        for (auto const& [use, maximum] : {std::pair(0, 20), {2, 20}, {4, 24}, {6, 0}}) {
            ChannelStatus status({0, 0, static_cast<std::uint8_t>(code << 3 | use)});
            int const length = maximum == 0 ? 0 : maximum - shorterByCode[code];
            EXPECT_EQ(status.sourceWordLength(), length);
            status.sourceWordLength(status.sourceWordLength());
            EXPECT_EQ(status.sourceWordLength(), length);
        }
    }
    ChannelStatus status;
    status.sourceWordLength(24);
    EXPECT_FALSE(status.isSourceWordLenghtLoaded());
}

TEST(ChannelStatus, CodesTheSamplingFrequency)
{
    struct {
        Rate set;
        bool accepted;
        std::uint8_t byte0, byte4;
        Rate read, readFromByte4;
    } const rows[] = {
        {44100, true, 0x40, 0x00, 44100, 48000},
        {32000, true, 0xC0, 0x00, 32000, 48000},
        {{48'000'000, 1001}, true, 0x80, 0x80, {48'000'000, 1001}, 48000},
        {{44'100'000, 1001}, true, 0x40, 0x80, {44'100'000, 1001}, 48000},
        {96000, true, 0x00, 0x10, 48000, 96000},
        {176'400, true, 0x00, 0x58, 48000, 176'400},
        {11025, false, 0x00, 0x00, 48000, 48000},
    };
    for (auto const& row : rows) {
        // Both bytes start with rate bits set, so a row also shows that old bits are cleared, even
        // for a rate that is refused.
        ChannelStatus status({0xC0, 0, 0, 0, 0x78});
        EXPECT_EQ(status.samplingFrequency(row.set), row.accepted) << text(row.set);
        EXPECT_EQ(status.data(), (ChannelStatusDataFormat{row.byte0, 0, 0, 0, row.byte4})) << text(row.set);
        EXPECT_EQ(status.samplingFrequency(), row.read) << text(row.set);
        EXPECT_EQ(status.samplingFrequencyFromByte4(), row.readFromByte4) << text(row.set);
    }
}

TEST(ChannelStatus, TravelsBitByBitFromTheNextBlockStart)
{
    ChannelStatus sent({0x85, 0x02, 0x2C});
    sent.crc(0x81);
    ChannelStatus received;
    ChannelStatusDumper dumper(sent);
    ChannelStatusLoader loader(received);
    for (int index = 0; index < 600; ++index) {
        bool framing = false;
        bool bit = false;
        dumper.pop(framing, bit);
        if (index >= 100)
            loader.push(framing, bit);
        // A block has 192 bits. Loading starts at index 100, within a block, so it waits for index
        // 192 and is complete after 192 + 191 = 383.
        ASSERT_EQ(loader.isComplete(), index >= 383) << index;
    }
    EXPECT_EQ(received.data(), sent.data());

    loader.reset();
    loader.push(true, true);
    EXPECT_EQ(failureOf([&] { loader.push(true, true); }), L"InvalidFormat: Framing bit set during a frame.");
}

TEST(AES3Info, IsComparedWithoutItsRawBlockAndDataType)
{
    AES3Info const info{{16, 2, 4, 48000}};
    AES3Info other = info;
    other.dataType = 1;
    other.channelStatusData[0] = 1;
    EXPECT_TRUE(info == other);
    other.lockIndication = true;
    EXPECT_TRUE(info < other);
    // 48000 / 1.001 is less than 48000 and outweighs the lock indication, so the rate is compared
    // first.
    other.samplingFrequency = {48'000'000, 1001};
    EXPECT_TRUE(other < info);
}

} // namespace
} // namespace Quorvel::Tests
