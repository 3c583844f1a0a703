/*
 * Checks the conversions between wide strings and UTF-8, including surrogates, broken bytes and
 * short buffers. The cases rely on a wchar_t of 32 bits, as on Linux.
 */
#include <Quorvel/Platform/Text.h>

#include <gtest/gtest.h>

using namespace Quorvel::Platform;

namespace {

TEST(Text, RoundTripsWhateverTheLocale)
{
    std::wstring const texts[] = {L"", L"/tmp/\u00e9", L"\u20ac \U0001F600", std::wstring(1500, L'\u20ac')};
    for (auto const& text : texts)
        EXPECT_EQ(stringToWstring(wstringToString(text.c_str()).c_str()), text);
}

TEST(Text, TakesTwoSurrogatesForOneCharacter)
{
    // The first pair gives 0x10000 + 0x42 * 0x400 + 0x3B7 = 0x20BB7. In the last row 0x1D83C has
    // the low 16 bits of a high surrogate but is a character itself, so the whole value has to be
    // tested.
    std::pair<std::wstring, char const*> const rows[] = {
        {{0xD842, 0xDFB7, L'!'}, "\U00020BB7!"},
        {{0xD83C, 0xDFAC}, "\U0001F3AC"},
        {{0xDFAC, 0xD83C}, "\xED\xBE\xAC\xED\xA0\xBC"}, // These are no pair.
        {{0x1D83C, 0xDFAC}, "\U0001D83C\xED\xBE\xAC"},
    };
    for (auto const& [text, bytes] : rows)
        EXPECT_EQ(wstringToString(text.c_str()), bytes);
}

TEST(Text, EndsBeforeBytesThatAreNoText)
{
    // The literal is split because a "c" directly after \xff would be read as part of the escape.
    EXPECT_EQ(stringToWstring("ab\xff"
                              "c"),
        L"ab");
    EXPECT_EQ(stringToWstring("ab\xe2\x82"), L"ab");
    EXPECT_EQ(stringToWstring("ab\xc0\x80"), L"ab");
}

TEST(Text, EncoderStopsAtTheLastWholeCharacterThatFits)
{
    char out[8] = "";
    EXPECT_EQ(wcstou8s(nullptr, L"abc", 0), 3u);
    // "a" and the euro sign need 1 + 3 bytes and the limit is 3, so just "a" is written. With a
    // buffer the result is one more than the text's length, here and below, but not in the call
    // with null.
    EXPECT_EQ(wcstou8s(out, L"a\u20ac", 3), 2u);
    EXPECT_STREQ(out, "a");
    wchar_t const beyond[] = {static_cast<wchar_t>(0x200000), 0};
    EXPECT_EQ(wcstou8s(out, beyond, 6), 7u);
    EXPECT_STREQ(out, "&#x00;");
}

} // namespace
