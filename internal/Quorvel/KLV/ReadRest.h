#pragma once

#include <cstdint>
#include <vector>

namespace Quorvel::KLV {

class Value;

/// Reads everything that is left of a value. When there is less than the file claims, throws InvalidLength with all of
/// it.
std::vector<std::uint8_t> readRest(Value& value);

/// Reads up to `size` bytes of a value and returns how many: 0 only when all of it has been read. A call that throws
/// has taken none. Throws InvalidLength when the source ends before the value does.
std::uint64_t readSome(Value& value, std::uint8_t* buffer, std::uint64_t size);

/// Appends the next `size` bytes of a value, or those there are, and says whether there were as many. The memory grows
/// with the bytes that arrive, whatever length the file claims.
bool readMore(Value& value, std::uint64_t size, std::vector<std::uint8_t>& bytes);

} // namespace Quorvel::KLV
