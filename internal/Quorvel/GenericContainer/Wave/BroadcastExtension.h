#pragma once

#include <Quorvel/Types/Timestamp.h>

#include <optional>
#include <string>

namespace Quorvel::GenericContainer::Wave {

class WaveExtendedReader;

/// Returns the origination date and time of the "bext" chunk, or nothing when a field is out of range. A field that is
/// no number counts as 0.
std::optional<Types::Timestamp> originationOf(WaveExtendedReader const& reader);

/// Widens a text of the "bext" chunk, which should be ASCII: as UTF-8 if it is that, and else as Latin-1. The result is
/// cut to the length that a property can have.
std::wstring widenedText(char const* text);

} // namespace Quorvel::GenericContainer::Wave
