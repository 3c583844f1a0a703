/*
 * Tests the conversion of rational seconds into whole edit units, with the limits of the number
 * types.
 */
#include <Quorvel/Utils/Time.h>

#include <gtest/gtest.h>

#include <limits>

using namespace Quorvel;
using Utils::Time::convertSecondsToEditUnit;

namespace {

constexpr long long MAX = std::numeric_limits<long long>::max();

TEST(Time, CountsWholeEditUnits)
{
    // Fractions are cut towards zero: 5/2 * 25 = 62.5 gives 62 and -25/3 gives -8. In the row with
    // MAX / 48'000 the result fits, though a plain product of the numerators would not.
    struct {
        Templates::Rational<long long> seconds;
        Templates::Rational<int> editRate;
        long long editUnits;
    } const cases[] = {{{5, 2}, 25, 62}, {{-1, 3}, 25, -8}, {-2, 25, -50}, {-1, {1, 0}, -1}, {0, {1, 0}, 0},
        {{MAX, 48'000}, 48'000, MAX}, {{MAX - 1, MAX}, {30'000, 1001}, 29}};
    for (auto const& [seconds, editRate, editUnits] : cases)
        EXPECT_EQ(convertSecondsToEditUnit(seconds, editRate), editUnits);
}

TEST(Time, RefusesWhatNoCountHolds)
{
    EXPECT_THROW(convertSecondsToEditUnit(1, {25, 0}), Exceptions::InvalidValue);
    EXPECT_THROW(convertSecondsToEditUnit(MAX, 25), Exceptions::InvalidValue);
}

} // namespace
