#pragma once

namespace Quorvel::Metadata {

/// Hands a temporary value to the setter of a property, which takes a pointer and stores a copy:
/// `track.trackID(pointerTo(Types::UInt32(1)))`. The pointer is valid until the end of the statement.
template <typename Value>
Value const* pointerTo(Value const& value)
{
    return &value;
}

} // namespace Quorvel::Metadata
