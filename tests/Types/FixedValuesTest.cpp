/*
 * Checks the value types of fixed layout: numbers, Boolean, Rational, versions, RGBALayout and
 * Timestamp. Each is made from fields or bytes, and its big-endian bytes, order and refusals are
 * compared with expected ones. Bytes are compared where == would be too lenient, since Boolean and
 * Rational compare by meaning and not by what they store. Refusals are checked by message, and
 * where a value could have been changed its bytes are checked afterwards.
 */
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Types/Numbers.h>
#include <Quorvel/Types/ProductVersion.h>
#include <Quorvel/Types/RGBALayout.h>
#include <Quorvel/Types/Rational.h>
#include <Quorvel/Types/Timestamp.h>
#include <Support/Bytes.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

#include <limits>

using namespace Quorvel;
using namespace Quorvel::Types;
using namespace Quorvel::Tests;

namespace {

constexpr int MIN = std::numeric_limits<int>::min();
constexpr int MAX = std::numeric_limits<int>::max();

TEST(Numbers, AreBigEndianAndOrderedByTheirSign)
{
    EXPECT_EQ(written(Int16(-2)), (Bytes{0xFF, 0xFE}));
    EXPECT_EQ(written(Position(-2)), (Bytes{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFE}));
    EXPECT_EQ(written(UInt32(258)), (Bytes{0, 0, 1, 2}));
    // The eight bytes of -2 read back without a sign are 2^64 - 2.
    EXPECT_EQ(read<UInt64>(written(Length(-2))).value(), 0xFFFF'FFFF'FFFF'FFFE);
    EXPECT_EQ(read<Int32>({0x80, 0, 0, 0}).value(), MIN);
    EXPECT_TRUE(Int8(-1) < Int8(0));
    EXPECT_FALSE(UInt8(0xFF) < UInt8(0));
    EXPECT_TRUE(SignalStandard(3) != SignalStandard(4));
}

TEST(Boolean, KeepsTheByteItWasReadFrom)
{
    // Any byte but 0 means true, so 2 equals true and is neither smaller nor larger, yet it is
    // written back as 2.
    auto const odd = read<Boolean>({2});
    EXPECT_TRUE(odd.value() && odd == Boolean(true) && Boolean(false) < odd);
    EXPECT_FALSE(Boolean(true) < odd || odd < Boolean(true));
    EXPECT_EQ(written(odd), Bytes{2});
}

TEST(Rational, KeepsWhatItIsGivenAndComparesByValue)
{
    EXPECT_EQ(written(Rational(30000, 1001)), (Bytes{0, 0, 0x75, 0x30, 0, 0, 0x03, 0xE9}));
    // The fields stay as given until normalize. value() alone already reduces the fraction and
    // moves the sign up, from 6/-4 to -3/2.
    Rational fraction(6, -4);
    EXPECT_EQ(fraction.denominator(), -4);
    EXPECT_EQ(fraction.value(), Templates::Rational<int>(-3, 2));
    fraction.normalize();
    EXPECT_EQ(written(fraction), written(Rational(-3, 2)));
    EXPECT_TRUE(Rational(2, 4) == Rational(1, 2));
    // Plain cross multiplication would compare (-1) * (-3) = 3 with 1 * 2 = 2 and get this wrong,
    // as the negative denominator turns the order round.
    EXPECT_TRUE(Rational(-1, 2) < Rational(1, -3));
    EXPECT_EQ(Rational(1, -4).toDouble(), -0.25);

    Rational const undefined(5, 0);
    EXPECT_TRUE(undefined.isUndefined() && undefined == Rational(5, 1));
    EXPECT_EQ(undefined.toDouble(), 5.0);
}

TEST(Rational, Calculates)
{
    // Results come out reduced, except that zero divided by something keeps its old denominator,
    // 0/4. The cases with MIN and MAX have intermediate products beyond 32 bits, though their
    // results are small.
    struct {
        Rational result;
        Rational expected;
    } const cases[] = {
        {Rational(1, 6) + Rational(1, 3), {1, 2}},
        {Rational(1, 2) - Rational(1, 2), {0, 1}},
        {Rational(2, 3) * Rational(3, 4), {1, 2}},
        {Rational(1, 2) / Rational(-1, 4), {-2, 1}},
        {Rational(0, 4) / Rational(1, 3), {0, 4}},
        {Rational(1, MAX) - Rational(1, MAX), {0, 1}},
        {Rational(0, MAX) + Rational(0, MAX - 1), {0, 1}},
        {Rational(MIN, 3) * Rational(3, MIN), {1, 1}},
        {Rational(MIN, MIN) + Rational(MIN, MIN), {2, 1}},
    };
    // Compares bytes because == would also accept 2/4 for 1/2.
    for (auto const& [result, expected] : cases)
        EXPECT_EQ(written(result), written(expected)) << result.numerator() << '/' << result.denominator();
}

TEST(Rational, RefusesToCalculateWhatHasNoValue)
{
    Rational value(MAX, 1);
    std::wstring const undefined = L"Operation with undefined value.";
    EXPECT_EQ(failureOf([&] { value += Rational(1, 0); }), L"InvalidFormat: r.isUndefined () == false: " + undefined);
    // Both operands are unusable here; the undefined left one is reported before the division by
    // zero.
    EXPECT_EQ(failureOf([&] { Rational(1, 0) / Rational(0, 1); }),
        L"InvalidFormat: this -> isUndefined () == false: " + undefined);
    EXPECT_EQ(failureOf([&] { value /= Rational(0, 3); }), L"InvalidFormat: r_num != 0: Division by 0.");
    // MAX + 1 does not fit an int, nor does MIN / -1, which is 2^31.
    EXPECT_THROW(value += Rational(1, 1), Exceptions::InvalidFormat);
    EXPECT_THROW(Rational(MIN, 1) / Rational(-1, 1), Exceptions::InvalidFormat);
    // None of the failed operations may have changed value.
    EXPECT_EQ(written(value), written(Rational(MAX, 1)));
}

TEST(Rational, SurvivesTheSmallestNumber)
{
    // The exact value, 2^31, is one more than an int can hold. value() settles for MAX, while
    // normalize leaves the fields alone.
    Rational smallest(MIN, -1);
    EXPECT_EQ(smallest.value(), MAX);
    smallest.normalize();
    EXPECT_EQ(smallest.denominator(), -1);
    EXPECT_EQ(Rational(1, MIN).value(), Templates::Rational<int>(-1, MAX));
    EXPECT_EQ(Rational(MIN, MIN).value(), 1);
}

TEST(Versions, AreOrderedFieldByField)
{
    ProductVersion const version(1, 2, 3, 4, ProductVersion::RELEASE_RELEASED);
    EXPECT_EQ(written(version), (Bytes{0, 1, 0, 2, 0, 3, 0, 4, 0, 1}));
    EXPECT_EQ(version.build(), 4);
    EXPECT_EQ(version.releaseVersion(), RELEASE_RELEASED);
    // The build, 4 against 5, decides before the release is looked at; the release counts only
    // when the four numbers are equal.
    EXPECT_TRUE(version < ProductVersion(1, 2, 3, 5, RELEASE_UNKNOWN));
    EXPECT_TRUE(ProductVersion(1, 2, 3, 4, RELEASE_UNKNOWN) < version);
    EXPECT_TRUE(VersionType(1, 3) < VersionType(2, 0));
}

TEST(RGBALayout, HasEightEntries)
{
    using Component = RGBALayout::RGBAComponent;
    // Starts as zeros. Each entry is written as a code byte and a depth byte, so entry 7 fills the
    // last two of 16 bytes.
    RGBALayout layout;
    layout.set(0, {Component::RED, 8});
    layout.set(7, {Component::COLOR_Z, 10});
    EXPECT_EQ(written(layout), (Bytes{'R', 8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 218, 10}));
    EXPECT_EQ(layout.get(7).code, Component::COLOR_Z);
    EXPECT_THROW(layout.set(8, {Component::RED, 8}), Exceptions::InvalidValue);
    EXPECT_THROW(layout.get(8), Exceptions::InvalidValue);
}

TEST(Timestamp, CountsMillisecondsInSteps)
{
    // The type of the last argument picks its unit. A uint16_t is milliseconds, stored in steps of
    // 4: 999 / 4 is 249, which reads back as 996. A uint8_t is the number of steps itself.
    Timestamp const stamp(2003, 1, 2, 3, 4, 5, std::uint16_t{999});
    EXPECT_EQ(written(stamp), (Bytes{0x07, 0xD3, 1, 2, 3, 4, 5, 249}));
    EXPECT_EQ(stamp.milliSecond(), 996);
    EXPECT_TRUE(Timestamp(2002, 12, 31, 0, 0, 0, std::uint8_t{0}) < stamp);
    EXPECT_EQ(written(Timestamp(0, 0, 0, 0, 0, 0, std::uint8_t{0})), Bytes(8));
}

TEST(Timestamp, RefusesFieldsOutOfRange)
{
    // The month is wrong too, but the hour is what gets reported; below, the milliseconds come
    // before the minute.
    EXPECT_EQ(failureOf([] { Timestamp(2003, 13, 1, 24, 0, 0, std::uint8_t{0}); }),
        L"InvalidValue: hour < 24: Invalid Time: Hour must be smaller than 24");
    EXPECT_EQ(failureOf([] { Timestamp(2003, 1, 1, 0, 60, 0, std::uint16_t{1000}); }),
        L"InvalidValue: milliSecond < 1000: Invalid Time: Millisecond must be smaller than 1000");
}

TEST(Timestamp, ReadsTexts)
{
    auto const bytesFrom = [](wchar_t const* text) {
        // Starts with ones so that a field left untouched by a failed call can be told from one
        // that was set to 0.
        Timestamp stamp(1, 1, 1, 1, 1, 1, std::uint8_t{1});
        bool const set = stamp.setFromString(text);
        EXPECT_EQ(set, stamp.year() == 2003) << text;
        return written(stamp);
    };
    Bytes const expected{0x07, 0xD3, 1, 1, 1, 0, 0, 0};
    EXPECT_EQ(bytesFrom(L"2003-01-01 01:00:00.0"), expected);
    // Any single character separates two numbers, and a part without digits, like the x or the
    // empty end, counts as 0.
    EXPECT_EQ(bytesFrom(L"2003/1\\1|1,0;x:"), expected);
    // The last number is in steps of 4 ms, not in milliseconds: 100 is stored as 100, and 250 is
    // the first one refused.
    EXPECT_EQ(bytesFrom(L"2003-01-01 01:00:00.100")[7], 100);
    // Too few parts give false and change nothing.
    EXPECT_EQ(bytesFrom(L"2003-01-01 01:00"), (Bytes{0, 1, 1, 1, 1, 1, 1, 1}));

    Timestamp stamp(1, 1, 1, 1, 1, 1, std::uint8_t{1});
    EXPECT_EQ(failureOf([&] { stamp.setFromString(L"2003-01-01 01:00:00.250"); }),
        L"InvalidValue: mSec4 < 250: Invalid Time: Millisecond must be smaller than 250");
    // Cut to a byte, 257 would be month 1, and 4294969299 is 2^32 + 2003, which cut to 32 bits
    // would be a valid year. Both must be refused before any narrowing.
    EXPECT_THROW(stamp.setFromString(L"2003-257-01 01:00:00.0"), Exceptions::InvalidValue);
    EXPECT_THROW(stamp.setFromString(L"4294969299-01-01 01:00:00.0"), Exceptions::InvalidValue);
    EXPECT_EQ(written(stamp), (Bytes{0, 1, 1, 1, 1, 1, 1, 1}));
}

} // namespace
