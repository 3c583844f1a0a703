#pragma once

#include <cstdint>

namespace Quorvel::ByteCoders {

/// Writes `value` as an unsigned Exp-Golomb code, ue(v) of H.264, from bit `bitOffset` of the first byte on, where 0 is
/// the top bit. Other bits stay as they are. Throws IndexOutOfBounds for an offset above 7, and InvalidLength when the
/// code does not fit; nothing is written then.
void encodeExpGolomb(std::uint8_t* buffer, std::uint64_t bufferSize, std::uint64_t value, std::uint8_t bitOffset);

} // namespace Quorvel::ByteCoders
