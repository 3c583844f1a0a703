#pragma once

#include <Quorvel/Types/BaseType.h>
#include <Quorvel/Types/StringRepresentationEncodingType.h>

#include <string>

namespace Quorvel::Types {

/// UID is an identifier as a metadata value: a label, a UUID, an AUID or a UMID.
class UID : public SimpleDataType {
public:
    virtual std::uint8_t operator[](int i) const = 0;
    virtual std::uint8_t& operator[](int i) = 0;
    virtual std::uint16_t size() const = 0;
    virtual std::wstring toString(StringRepresentationEncodingType form) const = 0;
};

} // namespace Quorvel::Types
