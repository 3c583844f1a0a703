#pragma once

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Types/Concrete.h>

namespace Quorvel::Types {

/// Rational is a fraction as it stands in a file, reduced or not. With a denominator of 0 it is undefined: it then
/// compares like its numerator, and calculating with it throws InvalidFormat, as does a result that does not fit.
class Rational final : public Detail::Concrete<Rational, Detail::FixedBytes<8>> {
public:
    explicit Rational(KLV::Value& value) : Concrete(value) {}
    Rational(int numerator, int denominator) { store(numerator, denominator); }
    explicit Rational(Templates::Rational<int> const& fraction) : Rational(fraction.numerator(), fraction.denominator())
    {
    }

    int numerator() const { return ByteCoders::loadBigEndian<int>(&wire_.bytes[0]); }
    int denominator() const { return ByteCoders::loadBigEndian<int>(&wire_.bytes[4]); }
    bool isUndefined() const { return denominator() == 0; }

    /// Returns the fraction in lowest terms, with the sign above. What does not fit becomes the next number that does.
    Templates::Rational<int> value() const;
    double toDouble() const;
    /// Brings the fraction into lowest terms where they fit. Zero keeps its denominator.
    void normalize();

    Rational& operator+=(Rational const& other);
    Rational& operator-=(Rational const& other);
    Rational& operator*=(Rational const& other);
    Rational& operator/=(Rational const& other);

private:
    friend class Detail::Concrete<Rational, Detail::FixedBytes<8>>;
    bool equals(Rational const& other) const { return value() == other.value(); }
    bool less(Rational const& other) const { return value() < other.value(); }

    void store(int numerator, int denominator);
    Rational& assign(long long numerator, long long denominator);
    Rational& add(long long numerator, long long denominator);
    Rational& multiply(long long numerator, long long denominator);
};

inline Rational operator+(Rational left, Rational const& right) { return left += right; }
inline Rational operator-(Rational left, Rational const& right) { return left -= right; }
inline Rational operator*(Rational left, Rational const& right) { return left *= right; }
inline Rational operator/(Rational left, Rational const& right) { return left /= right; }

} // namespace Quorvel::Types
