/*
 * Tests the fractions at their edges: reduction, infinities written as 1/0 and -1/0, the limits of
 * int, exact comparison and the conversions allowed.
 */
#include <Quorvel/Templates/Rational.h>

#include <gtest/gtest.h>

#include <utility>
#include <vector>

using namespace Quorvel;
using Fraction = Templates::Rational<int>;
using LongFraction = Templates::Rational<long long>;

namespace {

constexpr int MIN = std::numeric_limits<int>::min();
constexpr int MAX = std::numeric_limits<int>::max();

TEST(Rational, IsHeldInLowestTerms)
{
    // The sign moves to the numerator, 0/0 becomes 0, and a number over 0 becomes an infinity with
    // its sign. MIN and MAX have no common divisor, so that pair stays as it is.
    struct {
        Fraction fraction;
        int numerator, denominator;
    } const cases[] = {{{6, -4}, -3, 2}, {{0, -7}, 0, 1}, {{0, 0}, 0, 1}, {{5, 0}, 1, 0}, {{-5, 0}, -1, 0},
        {{MIN, MAX}, MIN, MAX}, {{MIN, MIN}, 1, 1}, {{MIN, 2}, MIN / 2, 1}};
    for (auto const& [fraction, numerator, denominator] : cases) {
        EXPECT_EQ(fraction.numerator(), numerator);
        EXPECT_EQ(fraction.denominator(), denominator);
    }
}

TEST(Rational, Calculates)
{
    // Some results fit although a step on the way does not: MAX/2 + MAX/2 has 2 * MAX over 2
    // before it is reduced. The remainder takes the sign of the dividend: -7/2 is -3 and -1/2.
    std::pair<Fraction, Fraction> const cases[] = {
        {Fraction(1, 6) + Fraction(1, 3), {1, 2}},
        {Fraction(1, 2) - Fraction(1, 2), 0},
        {Fraction(2, 3) * Fraction(3, 4), {1, 2}},
        {Fraction(1, 2) / Fraction(-3, 4), {-2, 3}},
        {Fraction(0) / Fraction(0), 0},
        {Fraction(-3, 2) / Fraction(0), {-1, 0}},
        {Fraction(7, 2) % Fraction(3, 2), {1, 2}},
        {Fraction(-7, 2) % Fraction(1), {-1, 2}},
        {Fraction(MAX, 2) + Fraction(MAX, 2), MAX},
        {Fraction(MIN) % Fraction(1, MAX), 0},
        {Fraction(1, 0) - Fraction(3), {1, 0}},
    };
    for (auto const& [result, expected] : cases)
        EXPECT_EQ(result, expected) << result.numerator() << '/' << result.denominator();
}

TEST(Rational, RefusesResultsWithoutAValueOrRoom)
{
    // The operations are functions so that each runs, and throws, only inside EXPECT_THROW. 1/MIN
    // is refused because a positive denominator would have to be MAX + 1.
    std::vector<Fraction (*)()> const operations = {
        [] { return Fraction(1, MIN); },
        [] { return Fraction(MIN, -1); },
        [] { return -Fraction(MIN); },
        [] { return Fraction(MAX) + Fraction(1); },
        [] { return Fraction(1, MAX) * Fraction(1, 2); },
        [] { return Fraction(1, 0) - Fraction(1, 0); },
        [] { return Fraction(1, 0) * Fraction(0); },
        [] { return Fraction(1, 0) / Fraction(1, 0); },
        [] { return Fraction(1) % Fraction(0); },
        [] { return Fraction(1, 0) % Fraction(1); },
    };
    for (auto const operation : operations)
        EXPECT_THROW(operation(), Exceptions::InvalidValue);
}

TEST(Rational, ComparesExactly)
{
    // At this size a double cannot tell (LARGE - 1)/LARGE from LARGE/(LARGE + 1), and the cross
    // products, near 2 to the power of 124, overflow a long long.
    constexpr long long LARGE = 1ll << 62;
    LongFraction const ascending[] = {
        {-1, 0}, -LARGE, {-1, 2}, 0, {1, 1000}, {LARGE - 1, LARGE}, {LARGE, LARGE + 1}, {30000, 1001}, 30, {1, 0}};
    // The entries ascend, so the order of their addresses is the expected result, also for an
    // entry and itself. A new value must go in at its place.
    for (auto const& a : ascending)
        for (auto const& b : ascending)
            EXPECT_EQ(a < b, &a < &b);
}

TEST(Rational, IsNotMadeOfFloatingPointNumbers)
{
    // The extra parentheses keep the macro from splitting its argument at the comma.
    EXPECT_FALSE((std::is_convertible_v<double, LongFraction>)) << "as in seek(2.96)";
    EXPECT_FALSE((std::is_constructible_v<Fraction, float>));
    EXPECT_FALSE((std::is_constructible_v<Fraction, int, double>)) << "as in Rational<int>(30, 1.001)";
    EXPECT_TRUE((std::is_constructible_v<Fraction, long, short>));
}

TEST(Rational, Widens) { EXPECT_EQ(LongFraction(Fraction(30000, 1001)), LongFraction(30000, 1001)); }

} // namespace
