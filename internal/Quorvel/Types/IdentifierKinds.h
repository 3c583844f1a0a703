/*
 * Sorts type identifiers into collections and references, at compile time if needed.
 */
#pragma once

#include <Quorvel/Types/Identifiers.h>

namespace Quorvel::Types::Identifiers {

constexpr bool isCollection(Identifier type) { return type == Array || type == Batch; }
// False for an array or batch, even of references.
constexpr bool isReference(Identifier type) { return type == StrongReference || type == WeakReference; }

} // namespace Quorvel::Types::Identifiers
