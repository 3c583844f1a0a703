#pragma once

#include <Quorvel/DataIO/MemoryBitReader.h>
#include <Quorvel/DataIO/SliceReader.h>

#include <cstdint>
#include <span>
#include <utility>

namespace Quorvel::DataIO {

/// Appends the next `size` bytes to the chain without copying them. When there are fewer it throws NotEnoughData and
/// consumes nothing.
void readExactly(SliceReader& reader, std::uint64_t size, Chain& chain);

/// Moves the next `size` bytes to the end of `chain` and returns them in one piece, which is valid while a chain holds
/// them. Bytes that lie in several slices are copied, so this is for headers. Throws NotEnoughData, and consumes
/// nothing, when there are fewer.
inline std::span<std::uint8_t const> readBytes(SliceReader& reader, std::uint64_t size, Chain& chain)
{
    auto slice = reader.readAligned(size);
    std::span<std::uint8_t const> const bytes(slice->data(), slice->size());
    chain.push_back(std::move(slice));
    return bytes;
}

/// Reads as readBytes does, and returns a reader of the bit fields in those bytes.
inline MemoryBitReader readFields(SliceReader& reader, std::uint64_t size, Chain& chain)
{
    return MemoryBitReader(readBytes(reader, size, chain));
}

} // namespace Quorvel::DataIO
