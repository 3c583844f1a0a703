/*
 * Checks BER length fields: up to 0x7F the value is the single byte itself, above that the first
 * byte is 0x80 plus the count of big-endian bytes that follow.
 */
#include <Quorvel/ByteCoders/BERCoder.h>

#include <gmock/gmock.h>

#include <vector>

using namespace Quorvel;
using namespace Quorvel::ByteCoders;
using Bytes = std::vector<std::uint8_t>;

namespace {

TEST(BERCoder, SmallestWidthOfALength)
{
    std::pair<std::uint64_t, int> const widths[] = {{0, 1}, {0x7F, 1}, {0x80, 2}, {0xFF, 2}, {0x100, 3},
        {0xFFFFFFFF, 5}, {1ull << 56, 9}, {1ull << 63, 9}, {~0ull, 9}};
    for (auto const& [value, width] : widths)
        EXPECT_EQ(calculateBERSize(value), width) << value;
}

TEST(BERCoder, WritesAndReadsFields)
{
    // The caller picks the width, and spare bytes become leading zeros: 300 is 0x012C, so a width
    // of 4 gives 0x83, 0x00, 0x01, 0x2C.
    std::pair<std::uint64_t, Bytes> const fields[] = {{0x7F, {0x7F}}, {0x80, {0x81, 0x80}},
        {300, {0x83, 0x00, 0x01, 0x2C}}, {0, {0x88, 0, 0, 0, 0, 0, 0, 0, 0}},
        {0xFEDCBA9876543210, {0x88, 0xFE, 0xDC, 0xBA, 0x98, 0x76, 0x54, 0x32, 0x10}}};
    for (auto const& [value, bytes] : fields) {
        auto const width = static_cast<std::uint8_t>(bytes.size());
        Bytes written(width);
        codeBER(value, width, written.data());
        EXPECT_EQ(written, bytes);
        EXPECT_EQ(decodeBERSize(bytes[0]), width);
        std::uint64_t read = 1;
        decodeBER(bytes.data(), width, read);
        EXPECT_EQ(read, value);
    }
}

TEST(BERCoder, RefusesWhatIsNoField)
{
    Bytes out(MAX_BER_SIZE, 0xAA);
    // The value 0x80 needs two bytes, and a refused width must leave the output untouched.
    for (std::uint8_t const width : {0, 1, 10})
        EXPECT_THROW(codeBER(0x80, width, out.data()), Exceptions::InvalidFormat);
    EXPECT_THAT(out, testing::Each(0xAA));
    EXPECT_THROW(codeBER(0x100, 2, out.data()), Exceptions::InvalidFormat);

    for (std::uint8_t const first : {0x80, 0xFF}) {
        std::uint64_t value = 1;
        EXPECT_THROW(decodeBERSize(first), Exceptions::InvalidFormat);
        EXPECT_THROW(decodeBER(&first, 1, value), Exceptions::InvalidFormat);
        EXPECT_EQ(value, 0u);
    }
    // 0xFE announces 126 length bytes, far more than 64 bits hold. The buffer covers the 127 bytes
    // of such a field.
    Bytes const tooWide(128, 0xFE);
    std::uint64_t value = 1;
    EXPECT_THROW(decodeBER(tooWide.data(), decodeBERSize(0xFE), value), Exceptions::InvalidFormat);
}

} // namespace
