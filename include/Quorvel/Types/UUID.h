#pragma once

#include <Quorvel/Types/IdentifierValue.h>

namespace Quorvel::Types {

/// UUID is an identifier of RFC 4122, above all the InstanceUID of a metadata set. It has the dotted, the RFC 4122
/// (preferred) and the URN form.
class UUID final : public Detail::IdentifierValue<UUID, 16> {
public:
    using IdentifierValue::IdentifierValue;
};

} // namespace Quorvel::Types
