/*
 * Pins the byte order of packed decimal digits: the lowest two come first, and a ninth digit is
 * dropped when writing.
 */
#include <Quorvel/ByteCoders/BCDCoder.h>

#include <gmock/gmock.h>

using namespace Quorvel::ByteCoders;
using testing::ElementsAre;

namespace {

TEST(BCDCoder, WritesTheEightLowestDigits)
{
    std::uint8_t bytes[4];
    encodeBCD(bytes, 12345678);
    EXPECT_THAT(bytes, ElementsAre(0x78, 0x56, 0x34, 0x12));
    encodeBCD(bytes, 123456789);
    EXPECT_THAT(bytes, ElementsAre(0x89, 0x67, 0x45, 0x23));
}

TEST(BCDCoder, ReadsAsManyDigitsAsAsked)
{
    std::uint8_t const bytes[] = {0x78, 0x56, 0x34, 0x12, 0x09};
    // Three digits take 78 from the first byte and the low half of the second, giving 678.
    std::pair<std::uint16_t, std::int32_t> const numbers[] = {{0, 0}, {3, 678}, {8, 12345678}, {9, 912345678}};
    for (auto const& [digits, expected] : numbers) {
        std::int32_t value = -1;
        decodeBCD(bytes, digits, value);
        EXPECT_EQ(value, expected);
    }
}

} // namespace
