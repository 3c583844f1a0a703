#pragma once

#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Templates/SafeCast.h>

namespace Quorvel::GenericContainer {

/// Returns the seconds that one unit lasts at that rate, or 0 for a rate that is 0 or has the denominator 0.
constexpr Templates::Rational<int> periodOf(Templates::Rational<int> const& rate)
{
    if (rate.numerator() == 0 || rate.denominator() == 0)
        return 0;
    return {rate.denominator(), rate.numerator()};
}

/// Returns the next whole number that is not below a positive rate, or 0 for a rate with the denominator 0.
constexpr int roundedUp(Templates::Rational<int> const& rate)
{
    long long const denominator = rate.denominator();
    return denominator == 0 ? 0 : static_cast<int>((rate.numerator() + denominator - 1) / denominator);
}

/// Returns the nearest whole number, with halves rounded away from zero, or 0 for a rate with the denominator 0.
constexpr int roundedToNearest(Templates::Rational<int> const& rate)
{
    long long const denominator = rate.denominator();
    long long const half = rate.numerator() < 0 ? -denominator : denominator;
    return denominator == 0 ? 0 : static_cast<int>((2LL * rate.numerator() + half) / (2 * denominator));
}

/// Returns the same fraction in the type that positions and sums of durations have.
constexpr Templates::Rational<long long> widened(Templates::Rational<int> const& fraction)
{
    return Templates::Rational<long long>(fraction);
}

/// Returns the same fraction in the type that rates have. Throws E when it does not fit.
template <typename E>
constexpr Templates::Rational<int> narrowed(Templates::Rational<long long> const& fraction)
{
    return {Templates::safeCast<int, E>(fraction.numerator()), Templates::safeCast<int, E>(fraction.denominator())};
}

/// Returns the smallest whole number that is not below the fraction, or 0 for the denominator 0.
constexpr long long ceiling(Templates::Rational<long long> const& fraction)
{
    if (fraction.denominator() == 0)
        return 0;
    return fraction.numerator() / fraction.denominator() + (fraction.numerator() % fraction.denominator() > 0 ? 1 : 0);
}

/// Returns the whole part of the fraction, or 0 for the denominator 0.
constexpr long long truncated(Templates::Rational<long long> const& fraction)
{
    return fraction.denominator() == 0 ? 0 : fraction.numerator() / fraction.denominator();
}

/// Returns the nearest whole number, with halves rounded away from zero, or 0 for the denominator 0.
constexpr long long nearest(Templates::Rational<long long> const& fraction)
{
    if (fraction.denominator() == 0)
        return 0;
    long long const rest = fraction.numerator() % fraction.denominator();
    long long const half = fraction.denominator() - fraction.denominator() / 2;
    return truncated(fraction) + (rest >= half ? 1 : 0) - (rest <= -half ? 1 : 0);
}

} // namespace Quorvel::GenericContainer
