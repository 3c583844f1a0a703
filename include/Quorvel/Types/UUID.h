#pragma once

#include <Quorvel/Types/IdentifierValue.h>

namespace Quorvel::Types {

/// A UUID, the identity of a metadata set above all. It has the dotted, the RFC 4122 (preferred) and the URN form.
class UUID final : public Detail::IdentifierValue<UUID, 16> {
public:
    using IdentifierValue::IdentifierValue;
};

} // namespace Quorvel::Types
