#pragma once

#include <Quorvel/Types/IdentifierValue.h>

namespace Quorvel::Types {

/// UMID32 is a basic UMID (SMPTE ST 330), the identity of a package. It has the dotted, the plain (preferred), the
/// SMPTE URN and the URN body form.
class UMID32 final : public Detail::IdentifierValue<UMID32, 32> {
public:
    using IdentifierValue::IdentifierValue;
    constexpr ~UMID32() override {} // as in UniversalLabel
};

/// UMID64 is an extended UMID, with the same forms.
class UMID64 final : public Detail::IdentifierValue<UMID64, 64> {
public:
    using IdentifierValue::IdentifierValue;
    constexpr ~UMID64() override {} // as in UniversalLabel
};

} // namespace Quorvel::Types
