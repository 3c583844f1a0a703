#pragma once

namespace Quorvel::Types {

/// Returns the number that an optional property has, or `fallback` when the property is absent.
template <typename Value, typename Number>
Number valueOr(Value const* value, Number fallback)
{
    return value ? value->value() : fallback;
}

} // namespace Quorvel::Types
