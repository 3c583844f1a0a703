#pragma once

#include <cstddef>

/// A small, process-wide store of large pieces of memory that were given back. Essence passes through such pieces one
/// after another. Without the store, the C library would return them to the system whenever a frame is done, and the
/// page faults of the next frame would cost more than reading it. Any thread may call these functions.
namespace Quorvel::Platform::SpareMemory {

/// The store never holds more bytes than this.
inline constexpr std::size_t LIMIT = 32 << 20;

/// Returns at least `size` bytes, from the store or else from `malloc_alloc`, which throws BadAlloc.
void* allocate(std::size_t size);
/// Takes back what `allocate` returned for the same `size`.
void deallocate(void* piece, std::size_t size) noexcept;
/// Gives all that the store holds to the heap, and returns how many bytes that were.
std::size_t release() noexcept;

} // namespace Quorvel::Platform::SpareMemory
