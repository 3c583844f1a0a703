#pragma once

#include <cstdint>

namespace Quorvel::DataIO {
class DataSink;
}

/// These functions write fill items and keep to the KLV alignment grid (KAG). Every multiple of the KAG size is a grid
/// line.
namespace Quorvel::Utils {

/// Returns how many bytes must follow `position` to reach a grid line when the gap has to hold `minimumSize` bytes; 0
/// on a grid line, and without a grid (size 0).
std::uint64_t alignBytes(std::uint32_t kagSize, std::uint64_t position, std::uint32_t minimumSize);

/// Writes a fill item of `fillSize` bytes in all, `berSize` of them for its length.
void writeFillKLV(DataIO::DataSink& sink, std::uint64_t fillSize, std::uint8_t berSize);

/// Pads the sink with a fill item up to the next grid line that leaves room for one.
void kagAlign(DataIO::DataSink& sink, std::uint32_t kagSize, std::uint8_t berSize);

} // namespace Quorvel::Utils
