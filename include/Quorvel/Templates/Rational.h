#pragma once

#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Templates/Int128.h>

#include <compare>
#include <limits>
#include <type_traits>
#include <utility>

namespace Quorvel::Templates {

/// Rational is an exact fraction in lowest terms with the sign on the numerator: Rational<int> for rates, Rational<long
/// long> for durations and positions. Equal fractions have equal fields, and zero is 0/1.
///
/// 1/0 and -1/0 stand for what is too large for any fraction: a number over zero, or divided by it. Results that do not
/// fit T or have no value, such as 1/0 - 1/0, throw InvalidValue.
template <typename T>
class Rational {
public:
    constexpr Rational() = default;
    constexpr Rational(T numerator, T denominator = 1)
    {
        if (numerator != 0)
            *this = reduced(numerator, denominator);
    }
    /// Floating-point numbers do not compile, since they would lose their fraction: 29.97 is written {30000, 1001}.
    template <typename N, typename D = T>
    requires(std::is_floating_point_v<N> || std::is_floating_point_v<D>) Rational(N numerator, D denominator = 1)
    = delete;
    template <typename U>
    requires(sizeof(U) < sizeof(T)) constexpr explicit Rational(Rational<U> const& other)
        : numerator_(other.numerator()),
          denominator_(other.denominator())
    {
    }

    constexpr T numerator() const { return numerator_; }
    constexpr T denominator() const { return denominator_; }

    constexpr Rational operator-() const
    {
        QUORVEL_ENFORCE(InvalidValue, numerator_ != std::numeric_limits<T>::min(),
            "m_numerator != std::numeric_limits <IntType>::min ()", "Cannot negate this number.");
        Rational negated = *this;
        negated.numerator_ = -numerator_;
        return negated;
    }

    friend constexpr Rational operator+(Rational const& a, Rational const& b)
    {
        return reduced(a.crossProduct(b) + b.crossProduct(a), a.commonDenominator(b));
    }
    friend constexpr Rational operator-(Rational const& a, Rational const& b)
    {
        return reduced(a.crossProduct(b) - b.crossProduct(a), a.commonDenominator(b));
    }
    friend constexpr Rational operator*(Rational const& a, Rational const& b)
    {
        return reduced(Wide{a.numerator_} * b.numerator_, a.commonDenominator(b));
    }
    /// Zero divided by anything is zero.
    friend constexpr Rational operator/(Rational const& a, Rational const& b)
    {
        return a.numerator_ == 0 ? a : reduced(a.crossProduct(b), b.crossProduct(a));
    }
    /// Returns what remains of `a` after the whole multiples of `b`, with the sign of `a`.
    friend constexpr Rational operator%(Rational const& a, Rational const& b)
    {
        Wide const divisor = b.crossProduct(a);
        if (divisor == 0)
            QUORVEL_THROW(InvalidValue, "Remainder of a division by zero.");
        return reduced(a.crossProduct(b) % divisor, a.commonDenominator(b));
    }
    constexpr Rational& operator%=(Rational const& other) { return *this = *this % other; }

    friend constexpr bool operator==(Rational const&, Rational const&) = default;
    friend constexpr std::strong_ordering operator<=>(Rational const& a, Rational const& b)
    {
        if (a.denominator_ == b.denominator_)
            return a.numerator_ <=> b.numerator_;
        return a.crossProduct(b) <=> b.crossProduct(a);
    }

private:
    /// Wide holds the sum of two products of T.
    using Wide = std::conditional_t<std::is_same_v<T, int>, long long, Int128>;

    constexpr Wide crossProduct(Rational const& other) const { return Wide{numerator_} * other.denominator_; }
    constexpr Wide commonDenominator(Rational const& other) const { return Wide{denominator_} * other.denominator_; }

    static constexpr Rational reduced(Wide numerator, Wide denominator)
    {
        if (denominator == 1) { // Most positions are whole numbers, and a division is slow.
            Rational whole;
            whole.numerator_ = narrow(numerator);
            return whole;
        }
        Wide divisor = greatestCommonDivisor(numerator, denominator);
        if (divisor == 0)
            QUORVEL_THROW(InvalidValue, "The result of this operation is undefined.");
        if ((divisor < 0) != (denominator < 0))
            divisor = -divisor;
        Rational result;
        result.numerator_ = narrow(numerator / divisor);
        result.denominator_ = narrow(denominator / divisor);
        return result;
    }

    /// The result may be negative.
    static constexpr Wide greatestCommonDivisor(Wide a, Wide b)
    {
        while (b != 0)
            a = std::exchange(b, a % b);
        return a;
    }

    static constexpr T narrow(Wide value)
    {
        auto const result = static_cast<T>(value);
        if (result != value)
            QUORVEL_THROW(InvalidValue, "The fraction is out of range.");
        return result;
    }

    T numerator_ = 0;
    T denominator_ = 1;
};

} // namespace Quorvel::Templates
