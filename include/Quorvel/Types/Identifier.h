#pragma once

#include <Quorvel/Types/Concrete.h>
#include <Quorvel/Types/UID.h>

namespace Quorvel::Types::Detail {

/// An identifier value of N bytes.
template <typename Self, std::size_t N>
class Identifier : public Concrete<Self, FixedBytes<N, UID>> {
    using Base = Concrete<Self, FixedBytes<N, UID>>;

public:
    constexpr explicit Identifier(std::uint8_t const* bytes) : Base(bytes) {}
    explicit Identifier(KLV::Value& value) : Base(value) {}
    Identifier(wchar_t const* text, StringRepresentationEncodingType form);

    std::uint8_t operator[](int i) const final { return this->id_.bytes[static_cast<std::size_t>(i)]; }
    std::uint8_t& operator[](int i) final { return this->id_.bytes[static_cast<std::size_t>(i)]; }
    std::uint16_t size() const final { return N; }
    std::wstring toString(StringRepresentationEncodingType form) const final;
};

} // namespace Quorvel::Types::Detail
