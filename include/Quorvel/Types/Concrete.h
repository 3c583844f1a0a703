#pragma once

#include <Quorvel/KLV/FixedLengthIdentificationType.h>
#include <Quorvel/Types/BaseType.h>
#include <Quorvel/Types/Visitors.h>

#include <cstddef>
#include <utility>

namespace Quorvel::KLV {
class Value;
}

/// This namespace holds what the value classes are made of. Hosts need nothing of it.
namespace Quorvel::Types::Detail {

/// Reads exactly `size` bytes of a KLV value, or throws InvalidLength.
void readBytes(KLV::Value& value, std::uint8_t* bytes, std::size_t size);

/// FixedBytes is a value of N bytes, held in the object itself.
template <std::size_t N, typename Base = SimpleDataType>
class FixedBytes : public Base {
public:
    std::uint8_t const* rawBuffer() const final { return wire_.bytes.data(); }
    std::uint64_t serializedSize() const final { return N; }

protected:
    constexpr FixedBytes() = default;
    constexpr explicit FixedBytes(std::uint8_t const* bytes) : wire_(bytes) {}
    explicit FixedBytes(KLV::Value& value) { readBytes(value, wire_.bytes.data(), N); }

    constexpr bool equals(FixedBytes const& other) const { return wire_ == other.wire_; }
    constexpr bool less(FixedBytes const& other) const { return wire_ < other.wire_; }

    KLV::FixedLengthIdentificationType<N> wire_;
};

/// Concrete gives a value class what depends on the class itself: visits, copies and comparison with its own kind. The
/// base has `equals` and `less`.
template <typename Self, typename Base>
class Concrete : public Base {
public:
    using Base::Base;

    void accept(Visitors::Visitor& visitor) const override { visitor.visit(static_cast<Self const&>(*this)); }
    void accept(Visitors::NonConstVisitor& visitor) override { visitor.visit(static_cast<Self&>(*this)); }
    auto clone() const -> decltype(std::declval<Base const&>().clone()) override
    {
        // This avoids std::make_unique, which whoever includes the values would have to compile for each of them.
        return decltype(clone())(new Self(static_cast<Self const&>(*this)));
    }

    friend constexpr bool operator==(Self const& left, Self const& right) { return isEqual(left, right); }
    friend constexpr bool operator<(Self const& left, Self const& right) { return isLess(left, right); }

private:
    // These are members, since a class whose own `equals` and `less` are private can befriend only this one.
    static constexpr bool isEqual(Self const& left, Self const& right) { return left.equals(right); }
    static constexpr bool isLess(Self const& left, Self const& right) { return left.less(right); }
};

} // namespace Quorvel::Types::Detail
