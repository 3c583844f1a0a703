#pragma once

#include <Quorvel/DataIO/Memory/BytesDataSource.h>

#include <span>

namespace Quorvel::DataIO {

/// Reads bytes that the caller keeps alive, without copying them.
using BorrowedDataSource = Memory::BytesDataSource<std::span<std::uint8_t const>>;

} // namespace Quorvel::DataIO
