/*
 * Does arithmetic on fractions of two 32-bit numbers that are kept in big-endian wire form.
 * Operators first reject undefined operands, then compute in 64 bits, and assign() reduces the
 * result and checks its range before store() writes it. A failed operation therefore throws with
 * the old value still in place.
 */
#include <Quorvel/Types/Rational.h>

#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <limits>
#include <numeric>
#include <utility>

namespace Quorvel::Types {

namespace {

// 64 bits hold every sum and product that occurs below, and 2^31, which a fraction may have after its signs are moved.
struct Fraction {
    long long numerator;
    long long denominator;

    bool fits() const { return std::in_range<int>(numerator) && std::in_range<int>(denominator); }
};

/// In lowest terms, with the sign above.
Fraction reduced(long long numerator, long long denominator)
{
    // gcd is not negative, so the factor -1 is what moves the sign up: 6/-4 has divisor -2 and
    // becomes -3/2. A zero numerator gives 0/1.
    long long const divisor = std::gcd(numerator, denominator) * (denominator < 0 ? -1 : 1);
    return {numerator / divisor, denominator / divisor};
}

// Saturates instead of failing, unlike assign().
int nearest(long long number)
{
    return static_cast<int>(
        std::clamp<long long>(number, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

void checkDefined(Rational const& left, Rational const& right)
{
    QUORVEL_ENFORCE(
        InvalidFormat, !left.isUndefined(), "this -> isUndefined () == false", "Operation with undefined value.");
    QUORVEL_ENFORCE(
        InvalidFormat, !right.isUndefined(), "r.isUndefined () == false", "Operation with undefined value.");
}

} // namespace

Templates::Rational<int> Rational::value() const
{
    // An undefined value is reduced with denominator 1, which keeps the division by the gcd valid
    // when the numerator is 0 as well.
    Fraction const fraction = reduced(numerator(), isUndefined() ? 1 : denominator());
    return {nearest(fraction.numerator), nearest(fraction.denominator)};
}

double Rational::toDouble() const
{
    return isUndefined() ? numerator() : static_cast<double>(numerator()) / denominator();
}

void Rational::normalize()
{
    if (numerator() == 0 || isUndefined())
        return;
    Fraction const fraction = reduced(numerator(), denominator());
    // If moving the sign yields 2^31, which an int cannot hold, the stored fraction stays as it
    // was.
    if (fraction.fits())
        store(static_cast<int>(fraction.numerator), static_cast<int>(fraction.denominator));
}

Rational& Rational::operator+=(Rational const& other)
{
    checkDefined(*this, other);
    return add(other.numerator(), other.denominator());
}

Rational& Rational::operator-=(Rational const& other)
{
    checkDefined(*this, other);
    // Widened before the negation, because the smallest int has no positive counterpart in 32
    // bits.
    return add(-static_cast<long long>(other.numerator()), other.denominator());
}

Rational& Rational::operator*=(Rational const& other)
{
    checkDefined(*this, other);
    return multiply(other.numerator(), other.denominator());
}

Rational& Rational::operator/=(Rational const& other)
{
    checkDefined(*this, other);
    QUORVEL_ENFORCE(InvalidFormat, other.numerator() != 0, "r_num != 0", "Division by 0.");
    // Divides by multiplying with the reciprocal. A zero dividend returns early and so keeps its
    // denominator.
    return numerator() == 0 ? *this : multiply(other.denominator(), other.numerator());
}

Rational& Rational::add(long long numerator, long long denominator)
{
    // Works with the least common denominator to keep the numbers small. For 1/6 + 1/4, common is
    // 2, factor is 3, sum is 1 * 2 + 1 * 3 = 5 and rest is 1, which gives 5/12.
    long long const common = std::gcd(this->denominator(), denominator);
    long long const factor = this->denominator() / common;
    long long const sum = this->numerator() * (denominator / common) + numerator * factor;
    long long const rest = std::gcd(sum, common);
    return assign(sum / rest, factor * (denominator / rest));
}

Rational& Rational::multiply(long long numerator, long long denominator)
{
    // Cancels crosswise before multiplying. For 2/3 * 3/4, down is 2 and up is 3, which gives 1/2
    // directly.
    long long const down = std::gcd(this->numerator(), denominator);
    long long const up = std::gcd(numerator, this->denominator());
    return assign(this->numerator() / down * (numerator / up), this->denominator() / up * (denominator / down));
}

Rational& Rational::assign(long long numerator, long long denominator)
{
    Fraction result{numerator, denominator};
    if (numerator != 0 || !result.fits()) // zero keeps its denominator
        result = reduced(numerator, denominator);
    // Must stay ahead of store(), which narrows to int and would cut off the upper bits.
    if (!result.fits())
        QUORVEL_THROW(InvalidFormat, "The result of the operation is out of range.");
    store(static_cast<int>(result.numerator), static_cast<int>(result.denominator));
    return *this;
}

void Rational::store(int numerator, int denominator)
{
    ByteCoders::storeBigEndian(numerator, &wire_.bytes[0]);
    ByteCoders::storeBigEndian(denominator, &wire_.bytes[4]);
}

} // namespace Quorvel::Types
