#pragma once

#include <Quorvel/Platform/Allocator.h>

#include <cstddef>
#include <memory>
#include <type_traits>
#include <utility>

namespace Quorvel::Templates {

/// LockedCounter is the counting policy of SharedPtr: atomic, so that copies may be released from any thread.
class LockedCounter;

/// SharedPtr shares the ownership of an object, with the count in the library's own memory. Only the count is
/// thread-safe.
template <typename T, typename Counter = LockedCounter>
class SharedPtr {
public:
    using element_type = T;

    SharedPtr() noexcept = default;
    SharedPtr(std::nullptr_t) noexcept {}

    /// Takes over the object; with `owns` false it is never deleted. Deletes it when there is no memory for the count.
    template <typename U>
    requires std::is_convertible_v<U*, T*>
    explicit SharedPtr(U* pointee, bool owns = true)
        : pointer_(static_cast<T*>(pointee), Release{owns}, CountAllocator<T>())
    {
    }

    /// Shares the object as one of its base classes, or as const.
    template <typename U>
    requires std::is_convertible_v<U*, T*> SharedPtr(SharedPtr<U, Counter> const& other)
    noexcept : pointer_(other.pointer_) {}

    template <typename U>
    requires std::is_convertible_v<U*, T*> SharedPtr(SharedPtr<U, Counter>&& other)
    noexcept : pointer_(std::move(other.pointer_)) {}

    /// Takes over another object; what was held before is released.
    template <typename U>
    requires std::is_convertible_v<U*, T*>
    void reset(U* pointee) { *this = SharedPtr(pointee); }
    void reset() noexcept { pointer_.reset(); }

    T* get() const noexcept { return pointer_.get(); }
    T* operator->() const noexcept { return pointer_.get(); }
    std::add_lvalue_reference_t<T> operator*() const noexcept { return *pointer_; }
    explicit operator bool() const noexcept { return pointer_ != nullptr; }

    template <typename U>
    friend bool operator==(SharedPtr const& left, SharedPtr<U, Counter> const& right) noexcept
    {
        return left.get() == right.get();
    }
    friend bool operator==(SharedPtr const& left, std::nullptr_t) noexcept { return !left; }

private:
    template <typename, typename>
    friend class SharedPtr;

    struct Release {
        bool owns;
        void operator()(T* pointee) const
        {
            if (owns)
                delete pointee;
        }
    };

    template <typename Cell>
    struct CountAllocator {
        using value_type = Cell;
        CountAllocator() = default;
        template <typename Other>
        CountAllocator(CountAllocator<Other> const&) noexcept
        {
        }
        Cell* allocate(std::size_t n) { return static_cast<Cell*>(Platform::malloc_alloc::allocate(n * sizeof(Cell))); }
        void deallocate(Cell* cell, std::size_t n) noexcept
        {
            Platform::malloc_alloc::deallocate(cell, n * sizeof(Cell));
        }
        template <typename Other>
        bool operator==(CountAllocator<Other> const&) const noexcept
        {
            return true;
        }
    };

    std::shared_ptr<T> pointer_;
};

} // namespace Quorvel::Templates
