#pragma once

#include <Quorvel/DataIO/Memory/BytesDataSource.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <vector>

namespace Quorvel::DataIO::Memory {

/// MemoryDataSource reads a copy of the bytes it is given.
class MemoryDataSource : public BytesDataSource<std::vector<std::uint8_t>> {
public:
    QUORVEL_CLASS_ALLOCATION;

    MemoryDataSource(std::uint8_t const* data, std::uint64_t size) : BytesDataSource({data, data + size}) {}
};

} // namespace Quorvel::DataIO::Memory
