#pragma once

#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Templates/SafeCast.h>

// These functions stand in the namespace of Rational, so a call finds them without a qualifier.
namespace Quorvel::Templates {

/// Returns the seconds that one unit lasts at that rate, or 0 for a rate that is 0 or has the denominator 0.
constexpr Rational<int> periodOf(Rational<int> const& rate)
{
    if (rate.numerator() == 0 || rate.denominator() == 0)
        return 0;
    return {rate.denominator(), rate.numerator()};
}

/// Returns the same fraction in the type that positions and sums of durations have.
constexpr Rational<long long> widened(Rational<int> const& fraction) { return Rational<long long>(fraction); }

/// Returns the same fraction in the type that rates have. Throws E when it does not fit.
template <typename E>
constexpr Rational<int> narrowed(Rational<long long> const& fraction)
{
    return {safeCast<int, E>(fraction.numerator()), safeCast<int, E>(fraction.denominator())};
}

/// Returns the whole part of the fraction, or 0 for the denominator 0.
template <typename T>
constexpr T truncated(Rational<T> const& fraction)
{
    return fraction.denominator() == 0 ? 0 : fraction.numerator() / fraction.denominator();
}

/// Returns the smallest whole number that is not below the fraction, or 0 for the denominator 0.
template <typename T>
constexpr T roundedUp(Rational<T> const& fraction)
{
    if (fraction.denominator() == 0)
        return 0;
    return truncated(fraction) + (fraction.numerator() % fraction.denominator() > 0 ? 1 : 0);
}

/// Returns the nearest whole number, with halves rounded away from zero, or 0 for the denominator 0.
template <typename T>
constexpr T roundedToNearest(Rational<T> const& fraction)
{
    if (fraction.denominator() == 0)
        return 0;
    T const rest = fraction.numerator() % fraction.denominator();
    T const half = fraction.denominator() - fraction.denominator() / 2;
    return truncated(fraction) + (rest >= half ? 1 : 0) - (rest <= -half ? 1 : 0);
}

} // namespace Quorvel::Templates
