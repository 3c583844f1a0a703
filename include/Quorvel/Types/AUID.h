#pragma once

#include <Quorvel/Types/Identifier.h>

namespace Quorvel::Types {

/// 16 bytes that are either a label or a UUID. It has the dotted and the RFC 4122 (preferred) form.
class AUID final : public Detail::Identifier<AUID, 16> {
public:
    using Identifier::Identifier;
};

} // namespace Quorvel::Types
