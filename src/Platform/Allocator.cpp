#include <Quorvel/Platform/Allocator.h>

#include <Quorvel/Platform/SpareMemory.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cwchar>
#include <iterator>

namespace {

std::atomic<void (*)()> outOfMemoryHandler{nullptr};

/// Is called when the heap has refused. It frees the library's own spare memory or else asks the host's handler, and
/// throws when there is none.
void findMemory(std::size_t size)
{
    if (Quorvel::Platform::SpareMemory::release() > 0)
        return;
    auto* const handler = outOfMemoryHandler.load();
    if (!handler) {
        wchar_t message[64]; // not a std::wstring, which would need memory too
        std::swprintf(message, std::size(message), L"Failed to allocate %zu bytes.", size);
        QUORVEL_THROW(BadAlloc, message);
    }
    handler();
}

} // namespace

void (*__set_malloc_handler(void (*handler)()))() { return outOfMemoryHandler.exchange(handler); }

namespace Quorvel {

// The heap may answer a request for 0 bytes with null, and a resize to 0 by freeing the block: both ask for one byte.

void* Platform::malloc_alloc::allocate(std::size_t size)
{
    for (;;) {
        if (void* const block = std::malloc(std::max<std::size_t>(size, 1)))
            return block;
        findMemory(size);
    }
}

void* Platform::malloc_alloc::reallocate(void* block, std::size_t, std::size_t newSize)
{
    for (;;) {
        if (void* const resized = std::realloc(block, std::max<std::size_t>(newSize, 1)))
            return resized;
        findMemory(newSize);
    }
}

void Platform::malloc_alloc::deallocate(void* block, std::size_t) noexcept { std::free(block); }

void* Utils::doNew(std::size_t size) { return Platform::malloc_alloc::allocate(size); }

} // namespace Quorvel
