#pragma once

#include <cstdint>

/// WAVE and AVI files are both made of RIFF chunks.
namespace Quorvel::Essence::Riff {

inline constexpr std::uint32_t LABEL_SIZE = 4;

/// The header of a chunk is its label and the size of its payload.
inline constexpr std::uint32_t CHUNK_HEADER_SIZE = 8;

} // namespace Quorvel::Essence::Riff
