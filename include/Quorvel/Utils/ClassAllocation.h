#pragma once

#include <Quorvel/Platform/Allocator.h>

#include <type_traits>

namespace Quorvel::Utils {

/// Allocates the memory of every object whose class declares QUORVEL_CLASS_ALLOCATION.
void* doNew(std::size_t size);

} // namespace Quorvel::Utils

/// QUORVEL_CLASS_ALLOCATION stands in a class body and makes `new` and `delete` of that class, and of all that derive
/// from it, use the library's allocator. A class with two bases that both have it must repeat it.
///
/// Giving memory back is constexpr only so that classes with a virtual destructor can have constants.
#define QUORVEL_CLASS_ALLOCATION                                                                                       \
    static void* operator new(std::size_t size) { return ::Quorvel::Utils::doNew(size); }                              \
    static void* operator new[](std::size_t size) { return ::Quorvel::Utils::doNew(size); }                            \
    static void* operator new(std::size_t, void* place) noexcept { return place; }                                     \
    static void* operator new[](std::size_t, void* place) noexcept { return place; }                                   \
    static void operator delete(void*, void*) noexcept {}                                                              \
    static void operator delete[](void*, void*) noexcept {}                                                            \
    static constexpr void operator delete(void* block, std::size_t size) noexcept                                      \
    {                                                                                                                  \
        if (!std::is_constant_evaluated())                                                                             \
            ::Quorvel::Platform::malloc_alloc::deallocate(block, size);                                                \
    }                                                                                                                  \
    static constexpr void operator delete[](void* block, std::size_t size) noexcept { operator delete(block, size); }  \
    static_assert(true)
