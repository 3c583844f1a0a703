#pragma once

#include <Quorvel/DataIO/Memory/BytesDataSource.h>

#include <span>

namespace Quorvel::DataIO {

/// Reads bytes that the caller keeps alive, without copying them.
class BorrowedDataSource final : public Memory::BytesDataSource<std::span<std::uint8_t const>> {
public:
    BorrowedDataSource(std::uint8_t const* data, std::uint64_t size) : BytesDataSource({data, size}) {}
};

} // namespace Quorvel::DataIO
