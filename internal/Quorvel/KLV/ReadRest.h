#pragma once

#include <cstdint>
#include <vector>

namespace Quorvel::KLV {

class Value;

/// Reads everything that is left of a value. The memory grows with the bytes that arrive, whatever length the file
/// claims; when fewer arrive, throws InvalidLength with all of them.
std::vector<std::uint8_t> readRest(Value& value);

} // namespace Quorvel::KLV
