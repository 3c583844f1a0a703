#pragma once

#include <optional>

namespace Quorvel::Metadata {

/// Sets one property of any set from a plain value: `setProperty(descriptor, &WAVEAudioEssenceDescriptor::blockAlign,
/// 6)`.
template <typename Set, typename Owner, typename Value, typename Plain>
void setProperty(Set& set, void (Owner::*setter)(Value const*), Plain const& plain)
{
    Value const value(plain);
    (set.*setter)(&value);
}

/// Does the same if there is a value.
template <typename Set, typename Owner, typename Value, typename Plain>
void setProperty(Set& set, void (Owner::*setter)(Value const*), std::optional<Plain> const& plain)
{
    if (plain)
        setProperty(set, setter, *plain);
}

} // namespace Quorvel::Metadata
