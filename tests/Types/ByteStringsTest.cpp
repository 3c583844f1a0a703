/*
 * Checks how strings, opaque values and the J2K types are read from bytes, compared and written
 * back. Most tests make a value with read or from a constructor and compare the bytes that written
 * returns; failure covers input whose claimed length is wrong or too large for the type. Strings
 * of bytes and strings of 16-bit units differ in how they compare and count, so they have separate
 * tests.
 */
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Exceptions/InvalidLength.h>
#include <Quorvel/Types/J2K.h>
#include <Quorvel/Types/OpaqueValues.h>
#include <Quorvel/Types/Strings.h>
#include <Support/Bytes.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

#include <string>

using namespace Quorvel;
using namespace Quorvel::Types;
using namespace Quorvel::Tests;

namespace {

/// The failure to make a T from a value that claims `claimed` bytes and has those given.
template <typename T>
std::wstring failure(Bytes const& bytes, std::uint64_t claimed)
{
    DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
    KLV::Value value(source, claimed);
    // The braces matter: T(value); would declare a new variable named value instead of making a T
    // from it.
    return failureOf([&] { T{value}; });
}

TEST(OpaqueValues, AreOrderedByTheirBytes)
{
    // Listed in ascending order, with a prefix before the longer value, so the addresses of two
    // elements tell which comparison result is right.
    Unknown const values[] = {read<Unknown>({}), read<Unknown>({1, 2}), read<Unknown>({1, 2, 3}), read<Unknown>({2})};
    for (auto const& left : values) {
        for (auto const& right : values) {
            EXPECT_EQ(left == right, &left == &right);
            EXPECT_EQ(left < right, &left < &right);
        }
    }
    EXPECT_EQ(values[0].value(), nullptr);
    EXPECT_EQ(written(values[0]), Bytes{});
}

TEST(OpaqueValues, TakeOnlyWhatIsThere)
{
    std::wstring const tooLong = L"InvalidLength: Type size exceeded when converting from unsigned value.";
    // 0xFFFFFFFF still fits a 32-bit size and fails only because three bytes are there. One more
    // no longer fits and is refused as a conversion. UTF8String already stops at 0x10000, the
    // first number beyond 16 bits.
    EXPECT_EQ(failure<DataStream>({1, 2, 3}, 0xFFFF'FFFF), L"InvalidLength: Invalid data size in Value");
    EXPECT_EQ(failure<DataStream>({1, 2, 3}, 0x1'0000'0000), tooLong);
    EXPECT_EQ(failure<ISO7String>({1, 2, 3}, 0x1'0000'0000), tooLong);
    EXPECT_EQ(failure<UTF8String>({1, 2, 3}, 0x1'0000), tooLong);
    Bytes const large(70'000, 7);
    EXPECT_EQ(written(read<DataValue>(large)), large);
}

TEST(Strings, OfBytesEndTheirTextAtTheFirstZero)
{
    ISO7String const made("abc");
    EXPECT_EQ(written(made), (Bytes{'a', 'b', 'c', 0}));
    EXPECT_EQ(written(ISO7String("")), Bytes{0});
    EXPECT_EQ(written(ISO8String("abc")), (Bytes{'a', 'b', 'c'}));

    auto const unterminated = read<ISO7String>({'a', 'b', 'c'});
    EXPECT_TRUE(unterminated == made);
    // size() of an ISO7String leaves one byte out for the terminator even if the data had none: 3
    // bytes give 2 and 5 give 4, while empty data stays at 0. ISO8String counts each byte.
    EXPECT_EQ(unterminated.size(), 2u);
    EXPECT_EQ(unterminated.stringLength(), 3u);

    auto const longer = read<ISO7String>({'a', 'b', 0, 'c', 'd'});
    EXPECT_STREQ(longer.value(), "ab");
    EXPECT_EQ(longer.stringLength(), 2u);
    EXPECT_EQ(longer.size(), 4u);
    EXPECT_EQ(longer.serializedSize(), 5u);
    // Comparison ends at the first zero too, so this is "ab" against "abc" and the bytes after the
    // zero play no part.
    EXPECT_TRUE(longer < made);
    EXPECT_TRUE(made < ISO7String("\xE4")); // bytes are unsigned

    auto const empty = read<ISO7String>({});
    EXPECT_STREQ(empty.value(), "");
    EXPECT_EQ(empty.size(), 0u);
    EXPECT_NE(empty.rawBuffer(), nullptr);
    EXPECT_EQ(read<ISO8String>({0, 'a', 'b'}).size(), 3u);
}

TEST(Strings, OfUnitsKeepTheirBytes)
{
    UTF16String const made(L"ab");
    EXPECT_EQ(written(made), (Bytes{0, 'a', 0, 'b', 0, 0}));
    auto const unterminated = read<UTF16String>({0, 'a', 0, 'b'});
    EXPECT_STREQ(unterminated.value(), L"ab");
    // Unlike ISO7String, the terminator takes part in the comparison: 4 bytes against 6, so the
    // shorter value sorts first.
    EXPECT_FALSE(unterminated == made);
    EXPECT_TRUE(unterminated < made);
    EXPECT_STREQ(read<UTF16String>({}).value(), L"");
    EXPECT_EQ(read<UTF16String>({}).rawBuffer(), nullptr);

    UTF16String assigned(L"something else");
    EXPECT_STREQ(assigned.value(), L"something else");
    assigned = made;
    EXPECT_STREQ(assigned.value(), L"ab");

    EXPECT_EQ(failure<UTF16String>({0, 'a', 'b'}, 3), L"InvalidLength: source.remaining () % sizeof (Platform::UInt16) "
                                                      L"== 0: UTF-16 data must have a even number of bytes.");
    // A UTF8String holds 16-bit units as well but accepts an odd length: the last byte 0x62
    // becomes the high half of a unit, 0x6200.
    EXPECT_STREQ(read<UTF8String>({0, 'a', 'b'}).value(), L"a\u6200");
}

TEST(Strings, WriteCharactersBeyond16BitsAsPairs)
{
    // U+1F600 less 0x10000 is 0xF600; its upper ten bits, 0x3D, give 0xD83D and its lower ten,
    // 0x200, give 0xDE00. stringLength() counts the pair as one character, whereas value() keeps
    // both units, hence 3 against 5.
    UTF16String const made(L"\U0001F600A\U0010FFFF");
    EXPECT_EQ(written(made), (Bytes{0xD8, 0x3D, 0xDE, 0x00, 0, 'A', 0xDB, 0xFF, 0xDF, 0xFF, 0, 0}));
    EXPECT_EQ(made.stringLength(), 3u);
    EXPECT_EQ(std::wstring(made.value()), (std::wstring{0xD83D, 0xDE00, 'A', 0xDBFF, 0xDFFF}));
    // A single UTF16 unit has no room for a pair and keeps the low 16 bits, 0xF600.
    EXPECT_EQ(written(UTF16(L'\U0001F600')), (Bytes{0xF6, 0}));
}

TEST(Strings, CountCharacters)
{
    // Counting stops at a zero unit. The bytes FF FE switch to little-endian, so 3D D8 00 DE is
    // the pair D83D DE00 and counts once. Half a pair or an odd last byte still counts as one.
    struct {
        Bytes bytes;
        std::uint64_t length;
    } const cases[] = {
        {{}, 0},
        {{0, 'a', 0, 0, 0, 'b'}, 1},
        {{0xFF, 0xFE, 'a', 0, 'b', 0}, 3},              // the mark counts
        {{0xFF, 0xFE, 0x3D, 0xD8, 0, 0xDE, 'a', 0}, 3}, // a pair after the mark
        {{0xD8, 0x3D}, 1},
        {{0, 'a', 'b'}, 2},
    };
    for (auto const& [bytes, length] : cases)
        EXPECT_EQ(read<UTF8String>(bytes).stringLength(), length);
}

TEST(Strings, OfTypeUTF8AreShort)
{
    // 16,383 units and the terminator take 16,384 * 2 = 32,768 bytes, which is still accepted; one
    // more character is not.
    EXPECT_EQ(UTF8String(std::wstring(16'383, L'x').c_str()).serializedSize(), 32'768u);
    EXPECT_THROW(UTF8String(std::wstring(16'384, L'x').c_str()), Exceptions::InvalidLength);
    EXPECT_EQ(UTF16String(std::wstring(70'000, L'x').c_str()).stringLength(), 70'000u);
}

TEST(J2KCodingStyleDefault, HasItsFieldsInTheOrderOfTheStandard)
{
    // One byte of scod, four of sGcod (0, 0, 1, 0 is 256), and the rest from offset 5 is spcod.
    Bytes const bytes{1, 0, 0, 1, 0, 5, 4, 4, 0, 0, 0x77, 0x88};
    auto const style = read<J2KCodingStyleDefault>(bytes);
    EXPECT_EQ(style.scod(), 1);
    EXPECT_EQ(style.sGcod(), 256u);
    EXPECT_EQ(written(*style.spcod()), Bytes(bytes.begin() + 5, bytes.end()));
    // Repeated calls return the same object, but a copy of the style has one of its own.
    EXPECT_EQ(style.spcod(), style.spcod());
    J2KCodingStyleDefault const copy = style;
    EXPECT_NE(copy.spcod(), style.spcod());
    EXPECT_TRUE(copy == style);
    EXPECT_EQ(written(J2KCodingStyleDefault(1, 256, &bytes[5], 7)), bytes);

    auto other = read<J2KCodingStyleDefault>(Bytes(10, 9));
    // Called before the assignment on purpose: an object made here from the old nines must not
    // survive it.
    other.spcod();
    EXPECT_FALSE(other == style);
    other = style;
    EXPECT_EQ(written(*other.spcod()), written(*style.spcod()));
}

TEST(J2KQuantisationDefault, MayBeReadFromNothing)
{
    std::uint8_t const sPqcd[] = {0x88, 0x50};
    J2KQuantisationDefault const made(0x22, sPqcd, 2);
    EXPECT_EQ(written(made), (Bytes{0x22, 0x88, 0x50}));
    EXPECT_EQ(written(*made.sPgcd()), (Bytes{0x88, 0x50}));
    auto const empty = read<J2KQuantisationDefault>({});
    EXPECT_EQ(empty.sqcd(), 0);
    EXPECT_EQ(empty.sPgcd()->serializedSize(), 0u);
}

TEST(J2K, RefusesWhatIsTooShort)
{
    std::uint8_t const bytes[9] = {};
    EXPECT_EQ(failure<J2KCodingStyleDefault>(Bytes(9), 9),
        L"InvalidValue: source.remaining () >= MINIMUM_J2KCODINGSTYLEDEFAULT_SIZE: J2KCodingStyleDefault size is "
        L"smaller than "
        L"required. J2KCodingStyleDefault must be at least 10 bytes.");
    // Here the claim of 10 passes the minimum, so the failure comes from the nine bytes that are
    // there.
    EXPECT_EQ(failure<J2KCodingStyleDefault>(Bytes(9), 10), L"InvalidLength: Invalid data size in Value");
    // The fixed part takes 5 bytes, so 4 more make 9, one below the minimum of 10.
    EXPECT_THROW(J2KCodingStyleDefault(1, 2, bytes, 4), Exceptions::InvalidValue);
    EXPECT_THROW(J2KQuantisationDefault(1, bytes, 0), Exceptions::InvalidValue);
}

} // namespace
