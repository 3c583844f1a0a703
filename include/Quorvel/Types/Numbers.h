#pragma once

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Types/Concrete.h>

namespace Quorvel::Types {

namespace Detail {

/// Number is an integer in its wire form, which every access decodes.
template <std::integral T>
class Number : public FixedBytes<sizeof(T)> {
public:
    constexpr explicit Number(T value) { ByteCoders::storeBigEndian(value, this->wire_.bytes.data()); }
    explicit Number(KLV::Value& value) : FixedBytes<sizeof(T)>(value) {}

    T value() const { return ByteCoders::loadBigEndian<T>(this->wire_.bytes.data()); }

protected:
    bool equals(Number const& other) const { return value() == other.value(); }
    bool less(Number const& other) const { return value() < other.value(); }
};

} // namespace Detail

class Int8 : public Detail::Concrete<Int8, Detail::Number<signed char>> {
public:
    using Concrete::Concrete;
};

class Int16 : public Detail::Concrete<Int16, Detail::Number<short>> {
public:
    using Concrete::Concrete;
};

class Int32 : public Detail::Concrete<Int32, Detail::Number<int>> {
public:
    using Concrete::Concrete;
};

class Int64 : public Detail::Concrete<Int64, Detail::Number<long long>> {
public:
    using Concrete::Concrete;
};

class UInt8 : public Detail::Concrete<UInt8, Detail::Number<unsigned char>> {
public:
    using Concrete::Concrete;
};

class UInt16 : public Detail::Concrete<UInt16, Detail::Number<unsigned short>> {
public:
    using Concrete::Concrete;
};

class UInt32 : public Detail::Concrete<UInt32, Detail::Number<unsigned int>> {
public:
    using Concrete::Concrete;
};

class UInt64 : public Detail::Concrete<UInt64, Detail::Number<unsigned long long>> {
public:
    using Concrete::Concrete;
};

/// Length is a duration in edit units.
class Length : public Detail::Concrete<Length, Int64> {
public:
    using Concrete::Concrete;
};

/// Position is a place in edit units.
class Position : public Detail::Concrete<Position, Int64> {
public:
    using Concrete::Concrete;
};

/// Orientation tells in which direction a picture is scanned.
class Orientation : public Detail::Concrete<Orientation, UInt8> {
public:
    using Concrete::Concrete;
};

/// SignalStandard tells which signal standard a picture comes from.
class SignalStandard : public Detail::Concrete<SignalStandard, UInt8> {
public:
    using Concrete::Concrete;
};

/// Boolean keeps the byte that it was read from. Any byte but 0 is true.
class Boolean : public Detail::Concrete<Boolean, Detail::FixedBytes<1>> {
public:
    explicit Boolean(bool value) { wire_.bytes[0] = value; }
    explicit Boolean(KLV::Value& value) : Concrete(value) {}

    bool value() const { return wire_.bytes[0] != 0; }

private:
    friend class Detail::Concrete<Boolean, Detail::FixedBytes<1>>;
    bool equals(Boolean const& other) const { return value() == other.value(); }
    bool less(Boolean const& other) const { return value() < other.value(); }
};

} // namespace Quorvel::Types
