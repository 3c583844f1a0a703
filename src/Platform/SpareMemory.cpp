#include <Quorvel/Platform/SpareMemory.h>

#include <Quorvel/Platform/Allocator.h>
#include <Quorvel/Utils/Immortal.h>

#include <algorithm>
#include <array>
#include <bit>
#include <mutex>
#include <new>

// This symbol has an address only when the process runs under the address sanitizer.
extern "C" [[gnu::weak]] void __asan_init();

namespace Quorvel::Platform::SpareMemory {

namespace {

// The store has a shelf for each power of two from SMALLEST to LARGEST bytes.
constexpr std::size_t SMALLEST = 32 << 10;
constexpr std::size_t LARGEST = 4 << 20;
constexpr std::size_t SHELVES = std::countr_zero(LARGEST / SMALLEST) + 1;

/// The address sanitizer must see every release and the exact size of every piece, so nothing is stored under it.
bool isStored(std::size_t size) { return size > SMALLEST / 2 && size <= LARGEST && !&__asan_init; }

class Store {
public:
    /// Returns the piece of this capacity that was stored last, which the processor may still have cached, or null.
    void* take(std::size_t capacity) noexcept
    {
        std::lock_guard const lock(mutex_);
        Shelf& shelf = shelfFor(capacity);
        return shelf.top ? pop(shelf) : nullptr;
    }

    void put(void* piece, std::size_t capacity) noexcept
    {
        std::lock_guard const lock(mutex_);
        while (bytes_ + capacity > LIMIT)
            freeFromFullestShelf();
        Shelf& shelf = shelfFor(capacity);
        shelf.top = new (piece) Spare{shelf.top, capacity};
        shelf.bytes += capacity;
        bytes_ += capacity;
    }

    std::size_t clear() noexcept
    {
        std::lock_guard const lock(mutex_);
        std::size_t const held = bytes_;
        while (bytes_ > 0)
            freeFromFullestShelf();
        return held;
    }

private:
    /// A spare piece begins with its own entry in the list of its shelf.
    struct Spare {
        Spare* below;
        std::size_t capacity;
    };

    struct Shelf {
        Spare* top = nullptr;
        std::size_t bytes = 0;
    };

    Shelf& shelfFor(std::size_t capacity) { return shelves_[std::countr_zero(capacity / SMALLEST)]; }

    Spare* pop(Shelf& shelf)
    {
        Spare* const spare = shelf.top;
        shelf.top = spare->below;
        shelf.bytes -= spare->capacity;
        bytes_ -= spare->capacity;
        return spare;
    }

    void freeFromFullestShelf()
    {
        auto const hasFewerBytes = [](Shelf const& left, Shelf const& right) { return left.bytes < right.bytes; };
        Spare* const spare = pop(*std::max_element(shelves_.begin(), shelves_.end(), hasFewerBytes));
        malloc_alloc::deallocate(spare, spare->capacity);
    }

    std::mutex mutex_;
    std::array<Shelf, SHELVES> shelves_{};
    std::size_t bytes_ = 0;
};

constinit Utils::Immortal<Store> store;

} // namespace

void* allocate(std::size_t size)
{
    if (!isStored(size))
        return malloc_alloc::allocate(size);
    std::size_t const capacity = std::bit_ceil(size);
    void* const piece = store.value.take(capacity);
    return piece ? piece : malloc_alloc::allocate(capacity);
}

void deallocate(void* piece, std::size_t size) noexcept
{
    if (isStored(size))
        store.value.put(piece, std::bit_ceil(size));
    else
        malloc_alloc::deallocate(piece, size);
}

std::size_t release() noexcept { return store.value.clear(); }

} // namespace Quorvel::Platform::SpareMemory
