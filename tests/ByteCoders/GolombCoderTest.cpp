/*
 * Checks the Exp-Golomb writer bit by bit: value + 1 in binary, preceded by one zero fewer than it
 * has digits, with the neighbouring bits left alone.
 */
#include <Quorvel/ByteCoders/GolombCoder.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Exceptions/InvalidLength.h>

#include <gtest/gtest.h>

#include <bitset>
#include <string>
#include <vector>

using namespace Quorvel;

namespace {

/// The bits that the code takes in a buffer that was full of `before`.
std::string encode(std::uint64_t value, std::size_t size, std::uint8_t offset, std::uint8_t before)
{
    std::vector<std::uint8_t> buffer(size, before);
    ByteCoders::encodeExpGolomb(buffer.data(), buffer.size(), value, offset);
    std::string bits;
    for (std::uint8_t const byte : buffer)
        bits += std::bitset<8>(byte).to_string();
    return bits;
}

TEST(GolombCoder, WritesTheCodeAlone)
{
    EXPECT_EQ(encode(0, 1, 0, 0), "10000000");
    EXPECT_EQ(encode(1, 1, 5, 0xFF), "11111010");
    EXPECT_EQ(encode(6, 1, 1, 0), "00011100");
    // 3 + 1 is 100 in binary, so the code 00100 starts at bit 5 and runs into the second byte.
    EXPECT_EQ(encode(3, 2, 5, 0xFF), "1111100100111111");
    // The largest value needs 65 digits after 64 zeros; with the offset of 7 that is 136 bits,
    // exactly 17 bytes.
    EXPECT_EQ(encode(~0ull, 17, 7, 0), std::string(7 + 64, '0') + "1" + std::string(64, '0'));
    EXPECT_EQ(encode(~0ull - 1, 16, 1, 0), std::string(1 + 63, '0') + std::string(64, '1'));
}

TEST(GolombCoder, WritesNothingThatDoesNotFit)
{
    std::uint8_t byte = 0xFF;
    // Five bits from bit 5 on would need ten.
    EXPECT_THROW(ByteCoders::encodeExpGolomb(&byte, 1, 3, 5), Exceptions::InvalidLength);
    EXPECT_THROW(ByteCoders::encodeExpGolomb(&byte, 0, 0, 0), Exceptions::InvalidLength);
    EXPECT_THROW(ByteCoders::encodeExpGolomb(&byte, 1, 0, 8), Exceptions::IndexOutOfBounds);
    EXPECT_EQ(byte, 0xFF);
}

} // namespace
