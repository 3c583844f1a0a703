#pragma once

#include <Quorvel/Types/Concrete.h>
#include <Quorvel/Types/UID.h>

namespace Quorvel::Types::Detail {

/// IdentifierValue is an identifier value of N bytes.
template <typename Self, std::size_t N>
class IdentifierValue : public Concrete<Self, FixedBytes<N, UID>> {
    using Base = Concrete<Self, FixedBytes<N, UID>>;

public:
    constexpr explicit IdentifierValue(std::uint8_t const* bytes) : Base(bytes) {}
    explicit IdentifierValue(KLV::Value& value) : Base(value) {}
    IdentifierValue(wchar_t const* text, StringRepresentationEncodingType form);

    std::uint8_t operator[](int i) const final { return this->wire_.bytes[static_cast<std::size_t>(i)]; }
    std::uint8_t& operator[](int i) final { return this->wire_.bytes[static_cast<std::size_t>(i)]; }
    std::uint16_t size() const final { return N; }
    std::wstring toString(StringRepresentationEncodingType form) const final;
};

} // namespace Quorvel::Types::Detail
