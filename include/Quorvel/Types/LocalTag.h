#pragma once

#include <Quorvel/Types/Concrete.h>

#include <string>

namespace Quorvel::Types {

/// LocalTag is the 2-byte tag of an item of a local set. It has the dotted and the plain (preferred) form.
class LocalTag : public Detail::Concrete<LocalTag, Detail::FixedBytes<2>> {
public:
    constexpr explicit LocalTag(std::uint8_t const* bytes) : Concrete(bytes) {}
    explicit LocalTag(KLV::Value& value) : Concrete(value) {}
    LocalTag(wchar_t const* text, StringRepresentationEncodingType form);
    constexpr ~LocalTag() override {} // g++ 12 makes no constants of a class with an implicit one

    std::uint8_t operator[](int i) const { return wire_.bytes[static_cast<std::size_t>(i)]; }
    std::uint8_t& operator[](int i) { return wire_.bytes[static_cast<std::size_t>(i)]; }
    virtual std::uint16_t size() const { return 2; }
    virtual std::wstring toString(StringRepresentationEncodingType form) const;

    /// Returns true for the tags that the standards assign, false for those that each file assigns for itself.
    bool isStaticLocalTag() const { return wire_.bytes[0] >= 0x01 && wire_.bytes[0] <= 0x7F; }
};

} // namespace Quorvel::Types
