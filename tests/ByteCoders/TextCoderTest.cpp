/*
 * Checks the conversion between wchar_t and two-byte characters, where 0x1F600 loses its upper
 * half and becomes 0xF600.
 */
#include <Quorvel/ByteCoders/TextCoder.h>

#include <gmock/gmock.h>

using namespace Quorvel::ByteCoders;
using testing::ElementsAre;

namespace {

TEST(TextCoder, WritesTheLowHalfOfEachCharacter)
{
    wchar_t const text[] = {0xE9, 0x1F600};
    std::uint8_t bytes[4];
    encodeBigEndian(text, 2, bytes);
    EXPECT_THAT(bytes, ElementsAre(0x00, 0xE9, 0xF6, 0x00));
    encodeLittleEndian(text, 2, bytes);
    EXPECT_THAT(bytes, ElementsAre(0xE9, 0x00, 0x00, 0xF6));
}

TEST(TextCoder, ReadsCompletePairsOnly)
{
    std::uint8_t const bytes[] = {0x20, 0xAC, 0x00, 0x41, 0x42};
    wchar_t text[] = L"???";
    decodeBigEndian(bytes, 1, text);
    EXPECT_STREQ(text, L"???");
    // The length counts bytes: five give two characters, the odd one is ignored and the third
    // character stays as it was.
    decodeBigEndian(bytes, 5, text);
    EXPECT_STREQ(text, L"\u20acA?");
    decodeLittleEndian(bytes, 5, text);
    EXPECT_STREQ(text, L"\uac20\u4100?");
}

} // namespace
