#pragma once

#include <Quorvel/Types/Identifier.h>

namespace Quorvel::Types {

/// A UUID, the identity of a metadata set above all. It has the dotted, the RFC 4122 (preferred) and the URN form.
class UUID final : public Detail::Identifier<UUID, 16> {
public:
    using Identifier::Identifier;
};

} // namespace Quorvel::Types
