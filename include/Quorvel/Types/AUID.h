#pragma once

#include <Quorvel/Types/IdentifierValue.h>

namespace Quorvel::Types {

/// AUID holds 16 bytes that are either a label or a UUID. It has the dotted and the RFC 4122 (preferred) form.
class AUID final : public Detail::IdentifierValue<AUID, 16> {
public:
    using IdentifierValue::IdentifierValue;
};

} // namespace Quorvel::Types
