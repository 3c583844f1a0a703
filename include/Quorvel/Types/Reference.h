#pragma once

#include <Quorvel/Types/Concrete.h>
#include <Quorvel/Types/UUID.h>

namespace Quorvel::Types {

/// Reference is the instance identifier of another set of the same header metadata.
class Reference : public SimpleDataType {
public:
    virtual UUID const& uuid() const = 0;
    virtual std::uint16_t size() const = 0;
    /// Returns the identifier in the dotted form.
    virtual std::wstring toString() const = 0;
};

namespace Detail {

class ReferenceBytes : public Reference {
public:
    explicit ReferenceBytes(wchar_t const* text) : uuid_(text, DOTTED_HEXADECIMAL_REPRESENTATION) {}
    explicit ReferenceBytes(std::uint8_t const* bytes) : uuid_(bytes) {}
    explicit ReferenceBytes(KLV::Value& value) : uuid_(value) {}
    explicit ReferenceBytes(UUID const& uuid) : uuid_(uuid) {}

    std::uint8_t const* rawBuffer() const final { return uuid_.rawBuffer(); }
    std::uint64_t serializedSize() const final { return uuid_.serializedSize(); }
    UUID const& uuid() const final { return uuid_; }
    std::uint16_t size() const final { return uuid_.size(); }
    std::wstring toString() const final { return uuid_.toString(DOTTED_HEXADECIMAL_REPRESENTATION); }
    std::uint8_t operator[](int i) const { return uuid_[i]; }

protected:
    bool equals(ReferenceBytes const& other) const { return uuid_ == other.uuid_; }
    bool less(ReferenceBytes const& other) const { return uuid_ < other.uuid_; }

private:
    UUID uuid_;
};

} // namespace Detail

/// StrongReference names a set that the property owns.
class StrongReference final : public Detail::Concrete<StrongReference, Detail::ReferenceBytes> {
public:
    using Concrete::Concrete;
};

/// WeakReference names a set that the property only points to.
class WeakReference final : public Detail::Concrete<WeakReference, Detail::ReferenceBytes> {
public:
    using Concrete::Concrete;
};

} // namespace Quorvel::Types
