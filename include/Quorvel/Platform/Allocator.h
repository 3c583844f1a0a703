#pragma once

#include <cstddef>

/// Installs the function that is called while memory cannot be had, and returns the one installed before; null removes
/// it. The allocator tries again after each call, for as long as a handler is installed.
void (*__set_malloc_handler(void (*handler)()))();

namespace Quorvel::Platform {

/// malloc_alloc is the allocator behind every object of the library: the system heap with an out-of-memory handler.
class malloc_alloc {
public:
    /// Never returns null; throws BadAlloc when the heap refuses and no handler is installed.
    static void* allocate(std::size_t size);
    /// Fails like `allocate`; the old block is then still valid.
    static void* reallocate(void* block, std::size_t oldSize, std::size_t newSize);
    static void deallocate(void* block, std::size_t size) noexcept;
};

/// BasicHeap offers `malloc_alloc` as an object, for callers that want one.
class BasicHeap {
public:
    void* malloc(std::size_t size) { return malloc_alloc::allocate(size); }
    void free(void* block) { malloc_alloc::deallocate(block, 0); }
};

} // namespace Quorvel::Platform
