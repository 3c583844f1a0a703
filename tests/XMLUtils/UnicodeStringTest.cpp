/*
 * Checks conversion between narrow, wide and UTF-16 text, including characters beyond 16 bits and
 * lone surrogates. The helper wide starts from a non-empty string, so its results also show that
 * utf16ToWstring appends.
 */
#include <Quorvel/XMLUtils/UnicodeString.h>

#include <gtest/gtest.h>

using namespace Quorvel::XMLUtils;

namespace {

std::wstring wide(char16_t const* text)
{
    std::wstring out = L">";
    utf16ToWstring(text, out);
    return out;
}

TEST(UnicodeString, HoldsBothForms)
{
    UnicodeString const text(L"a\U0001F600");
    EXPECT_STREQ(text.wchar(), L"a\U0001F600");
    EXPECT_EQ(std::u16string(text.utf16()), u"a\U0001F600");
    // The size is in bytes and includes the terminator: one unit for "a", two for the emoji and
    // one zero make 4 units, or 8 bytes. Empty text still takes 2.
    EXPECT_EQ(text.utf16Size(), 8u);
    EXPECT_EQ(UnicodeString(L"").utf16Size(), 2u);
}

TEST(UnicodeString, ReadsNarrowText)
{
    UnicodeString const text("a\u00e9");
    EXPECT_STREQ(text.wchar(), L"a\u00e9");
    EXPECT_EQ(std::u16string(text.utf16()), u"a\u00e9");
    EXPECT_EQ(UnicodeString::transcode(text.utf16()), "a\u00e9");
}

TEST(UnicodeString, AppendsWholeCharacters)
{
    EXPECT_EQ(wide(u""), L">");
    EXPECT_EQ(wide(u"\U0001F600b"), L">\U0001F600b");
    // Halves without a partner are passed on as they are, neither dropped nor replaced.
    char16_t const halves[] = {0xDE00, u'c', 0xD83D, 0};
    EXPECT_EQ(wide(halves), (std::wstring{L'>', wchar_t(0xDE00), L'c', wchar_t(0xD83D)}));
}

} // namespace
