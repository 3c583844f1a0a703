#pragma once

#include <cstdint>
#include <limits>

namespace Quorvel::Templates {

/// Adds offsets or lengths that come from a file. A sum that does not fit becomes the largest number, which lies beyond
/// the end of every source.
constexpr std::uint64_t saturatingSum(std::uint64_t a, std::uint64_t b)
{
    constexpr std::uint64_t LARGEST = std::numeric_limits<std::uint64_t>::max();
    return b > LARGEST - a ? LARGEST : a + b;
}

/// Multiplies in the same way.
constexpr std::uint64_t saturatingProduct(std::uint64_t a, std::uint64_t b)
{
    constexpr std::uint64_t LARGEST = std::numeric_limits<std::uint64_t>::max();
    return a != 0 && b > LARGEST / a ? LARGEST : a * b;
}

/// Returns by how much `a` exceeds `b`, which is 0 when it does not.
constexpr std::uint64_t saturatingDifference(std::uint64_t a, std::uint64_t b) { return a > b ? a - b : 0; }

} // namespace Quorvel::Templates
