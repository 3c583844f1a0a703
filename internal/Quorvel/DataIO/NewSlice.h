#pragma once

#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>
#include <Quorvel/DataIO/Slice.h>

#include <algorithm>
#include <cstdint>
#include <memory>
#include <span>

namespace Quorvel::DataIO {

/// Makes a slice of `size` bytes on a new memory block. The caller fills the bytes.
inline std::unique_ptr<Slice> newSlice(std::uint64_t size)
{
    return std::make_unique<Slice>(Memory::MemoryBlockFactory::instance()->create(size).block(), 0, size);
}

/// Makes a slice that holds a copy of the bytes.
inline std::unique_ptr<Slice> newSlice(std::span<std::uint8_t const> bytes)
{
    auto slice = newSlice(bytes.size());
    std::copy(bytes.begin(), bytes.end(), slice->data());
    return slice;
}

} // namespace Quorvel::DataIO
