/*
 * Checks the helpers that turn the texts of a schema into names, lists and typed values. Values
 * are compared as the bytes they are written as, by way of valueOf, which fixes byte order,
 * padding and collection headers along with the value itself. Malformed text falls into three
 * groups: some of it is read leniently, some gives a null result, and some throws a failure listed
 * in the last table.
 */
#include <Quorvel/MetaMetadata/Loading/XSDLoaderUtils.h>
#include <Quorvel/Types/Values.h>
#include <Support/Bytes.h>
#include <Support/Failure.h>

#include <gmock/gmock.h>

using namespace Quorvel;
using namespace Quorvel::MetaMetadata::Loading;
using namespace Quorvel::Types::Identifiers;
using testing::ElementsAre;
using Tests::Bytes;

namespace {

std::vector<std::wstring> itemsOf(std::wstring const& text)
{
    std::vector<std::wstring> items;
    XSDLoaderUtils::parseStringArray(text, items);
    return items;
}

// Dereferences the result at once, so it suits only types that have a value; those that give null
// are checked directly.
Bytes valueOf(Identifier type, std::wstring const& text, Identifier subType = Unknown)
{
    return Tests::written(*XSDLoaderUtils::resolveDataType(type, subType, text));
}

TEST(XSDLoaderUtils, SplitNamesAtTheFirstColon)
{
    EXPECT_EQ(XSDLoaderUtils::getPrefix(L"a:b:c"), L"a");
    EXPECT_EQ(XSDLoaderUtils::getLocalName(L"a:b:c"), L"b:c");
    EXPECT_EQ(XSDLoaderUtils::getLocalName(u"a:b:c"), L"b:c");
    // Without a colon the prefix and the local name are both the whole name.
    EXPECT_EQ(XSDLoaderUtils::getPrefix(L"name"), L"name");
    EXPECT_EQ(XSDLoaderUtils::getLocalName(L"name"), L"name");
}

TEST(XSDLoaderUtils, SplitLists)
{
    EXPECT_THAT(itemsOf(L"{ab}"), ElementsAre(L"ab"));
    EXPECT_THAT(itemsOf(L"{a,, b}"), ElementsAre(L"a", L"", L" b"));
    // A comma before the closing brace adds no item, while a leading or doubled comma gives an
    // empty one. Blanks are kept.
    EXPECT_THAT(itemsOf(L"{a,b,}"), ElementsAre(L"a", L"b"));
    EXPECT_THAT(itemsOf(L"{,a}"), ElementsAre(L"", L"a"));
    EXPECT_THAT(itemsOf(L"{a}"), ElementsAre());
    EXPECT_THAT(itemsOf(L"a,b,c"), ElementsAre());
}

TEST(XSDLoaderUtils, ReadValues)
{
    EXPECT_EQ(valueOf(Boolean, L"0"), Bytes{0});
    EXPECT_EQ(valueOf(Boolean, L"false"), Bytes{0});
    EXPECT_EQ(valueOf(Boolean, L"no"), Bytes{1});
    EXPECT_EQ(valueOf(Int8, L"200"), Bytes{200});
    // Too large a number keeps its low bits: 300 - 256 = 44.
    EXPECT_EQ(valueOf(UInt8, L"300"), Bytes{44});
    EXPECT_EQ(valueOf(Int16, L" -2 "), (Bytes{0xFF, 0xFE}));
    EXPECT_EQ(valueOf(UInt16, L"letters"), (Bytes{0, 0}));
    // Reading stops at the first character that is no digit, and a text without digits counts as
    // 0.
    EXPECT_EQ(valueOf(UInt32, L"12abc"), (Bytes{0, 0, 0, 12}));
    EXPECT_EQ(valueOf(Length, L"-1"), Bytes(8, 0xFF));
    // A single UTF-16 character is the first one that is not blank, whereas a string keeps its
    // blanks and ends in two zero bytes.
    EXPECT_EQ(valueOf(UTF16, L"  xyz"), (Bytes{0, 'x'}));
    EXPECT_EQ(valueOf(UTF16, L""), (Bytes{0, 0}));
    EXPECT_EQ(valueOf(UTF16CharString, L"a b"), (Bytes{0, 'a', 0, ' ', 0, 'b', 0, 0}));
    EXPECT_EQ(valueOf(ISO8CharString, L"\u00E9"), (Bytes{0xC3, 0xA9}));
    EXPECT_EQ(valueOf(AUID, L"01.02.03.04.05.06.07.08.09.0a.0b.0c.0d.0e.0f.10"),
        (Bytes{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}));
    // Numerator and denominator take four bytes each: 30000 is 0x7530 and 1001 is 0x03E9.
    EXPECT_EQ(valueOf(Rational, L"{30000,1001}"), (Bytes{0, 0, 0x75, 0x30, 0, 0, 0x03, 0xE9}));
    // Types without a text form give null here, but as items of a collection they throw, as the
    // last test shows.
    EXPECT_EQ(XSDLoaderUtils::resolveDataType(TimestampType, Unknown, L"2000"), nullptr);
    EXPECT_EQ(XSDLoaderUtils::resolveDataType(StrongReference, Unknown, L"x"), nullptr);
}

TEST(XSDLoaderUtils, ReadCollections)
{
    // The header holds the count and then the size of an item, four bytes each: two items of two
    // bytes.
    EXPECT_EQ(valueOf(Array, L"{1,2}", UInt16), (Bytes{0, 0, 0, 2, 0, 0, 0, 2, 0, 1, 0, 2}));
    EXPECT_EQ(valueOf(Batch, L"{ab,cd}", ISO8CharString), (Bytes{0, 0, 0, 2, 0, 0, 0, 2, 'a', 'b', 'c', 'd'}));
    // A text that is no list gives an empty collection, which still states the item size of 4.
    EXPECT_EQ(valueOf(Array, L"no list", UInt32), (Bytes{0, 0, 0, 0, 0, 0, 0, 4}));
}

TEST(XSDLoaderUtils, ReadLayouts)
{
    // Eight pairs of component code and depth fill the 16 bytes; 82 is the character code of R.
    // With fewer pairs, as in the second check, nothing is taken over.
    std::wstring const layout = L"{{82,8},{71,8},{66,10},{0,0},{0,0},{0,0},{0,0},{0,0}}";
    EXPECT_EQ(valueOf(RGBALayout, layout), (Bytes{'R', 8, 'G', 8, 'B', 10, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}));
    EXPECT_EQ(valueOf(RGBALayout, L"{{82,8}}"), Bytes(16, 0));
}

TEST(XSDLoaderUtils, RefuseTextsThatLackSomething)
{
    // In the batch, "ab" sets the item size to 2, so the three characters of "cde" are refused.
    // The layout in the last row has nine pairs, one more than there are places.
    struct {
        Identifier type;
        Identifier subType;
        std::wstring text;
        std::wstring failure;
    } const cases[] = {
        {Rational, Unknown, L"5", L"ParseError: Not a numerator and a denominator: 5"},
        {Rational, Unknown, L"{25}", L"ParseError: Not a numerator and a denominator: {25}"},
        {RGBALayout, Unknown, L"{{82,8,71},{0,0},{0,0},{0,0},{0,0},{0,0},{0,0},{0,0}}",
            L"ParseError: A component of the layout lacks its depth: "
            L"{{82,8,71},{0,0},{0,0},{0,0},{0,0},{0,0},{0,0},{0,0}}"},
        {Array, TimestampType, L"{2000}", L"ParseError: Values of this type have no text form: {2000}"},
        {Batch, ISO7bitCharString, L"{ab,cde}", L"InvalidElement: Appending an invalid element"},
        {RGBALayout, Unknown, L"{{82,8},{0,0},{0,0},{0,0},{0,0},{0,0},{0,0},{0,0},{0,0}}",
            L"InvalidValue: Cannot set in this index"},
    };
    for (auto const& value : cases) {
        EXPECT_EQ(Tests::failureOf([&] { XSDLoaderUtils::resolveDataType(value.type, value.subType, value.text); }),
            value.failure);
    }
    EXPECT_EQ(Tests::failureOf([] { XSDLoaderUtils::validateULDesignator(L"06.0e"); }), L"InvalidULDesignator: 06.0e");
}

} // namespace
