#pragma once

#include <Quorvel/DataIO/Slice.h>

#include <cstddef>
#include <cstdint>
#include <iterator>
#include <memory>
#include <utility>

namespace Quorvel::DataIO {

/// SliceIterator walks the slices of a chain: `for (Slice const* slice : chain)`.
class SliceIterator {
public:
    using iterator_category = std::input_iterator_tag;
    using value_type = Slice const*;
    using difference_type = std::ptrdiff_t;
    using pointer = Slice const*;
    using reference = Slice const*;

    SliceIterator() noexcept = default;
    explicit SliceIterator(Slice const* slice) noexcept : slice_(slice) {}

    Slice const* operator*() const noexcept { return slice_; }
    Slice const* operator->() const noexcept { return slice_; }
    SliceIterator& operator++() noexcept
    {
        slice_ = slice_->next_;
        return *this;
    }
    SliceIterator operator++(int) noexcept { return SliceIterator(std::exchange(slice_, slice_->next_)); }
    bool operator==(SliceIterator const&) const noexcept = default;

private:
    Slice const* slice_ = nullptr;
};

/// Chain is a sequence of bytes made of slices, which it owns. Bytes are moved and cut without copying them; a slice
/// that continues its neighbour on the same block becomes part of it.
class Chain {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Place is a slice and an offset into it.
    using Place = std::pair<SliceIterator, std::uint64_t>;

    Chain() noexcept { sentinel_.next_ = sentinel_.prev_ = &sentinel_; }
    Chain(Chain&& other) noexcept;
    Chain& operator=(Chain&& other) noexcept;
    ~Chain() { clear(); }

    std::uint64_t size() const noexcept { return size_; }
    bool empty() const noexcept { return sentinel_.next_ == &sentinel_; }
    SliceIterator begin() const noexcept { return SliceIterator(sentinel_.next_); }
    SliceIterator end() const noexcept { return SliceIterator(&sentinel_); }
    void clear() noexcept;

    /// Both add a slice. One that is empty or null is dropped.
    void push_back(std::unique_ptr<Slice> slice) noexcept;
    void push_front(std::unique_ptr<Slice> slice) noexcept;
    /// These move all slices of another chain, which is left empty.
    void push_back(Chain& other) noexcept;
    void push_back(Chain&& other) noexcept { push_back(other); }
    void push_front(Chain& other) noexcept;
    void push_front(Chain&& other) noexcept { push_front(other); }

    /// Takes the first slice out; null when there is none.
    std::unique_ptr<Slice> pop_front() noexcept { return empty() ? nullptr : take(*sentinel_.next_); }

    /// Moves the first `count` bytes, or all there are, to the end of `out`.
    void chopBegin(std::uint64_t count, Chain& out);
    /// Moves the last `count` bytes, or all there are, to the front of `out`.
    void chopEnd(std::uint64_t count, Chain& out);

    /// Returns the bytes from `offset` on, at most `size` of them, as one slice: a view where they lie in one slice,
    /// else a copy in a new block.
    std::unique_ptr<Slice> makeSlice(std::uint64_t offset, std::uint64_t size) const;
    /// Returns the slice that holds an offset, and the offset in it; `end()` and 0 beyond the chain. A boundary between
    /// two slices belongs to the first of them.
    Place findBase(std::uint64_t offset) const noexcept;
    /// Returns the bytes [begin, end) of a slice.
    std::unique_ptr<Slice> makeSliceFromSingleSlice(Slice const& slice, std::uint64_t begin, std::uint64_t end) const;
    /// Returns a copy of the bytes between two places, at most `size` of them, in a block of that size.
    std::unique_ptr<Slice> makeSliceFromSeveralSlices(Place start, Place finish, std::uint64_t size) const;

    /// Returns a chain that views the same bytes.
    Chain clone() const;

private:
    /// Puts the slices from `first` to `last`, which are linked to each other, before `next`.
    static void link(Slice& first, Slice& last, Slice& next) noexcept;
    static void unlink(Slice& first, Slice& last) noexcept;
    std::unique_ptr<Slice> take(Slice& slice) noexcept;
    /// Moves all slices of another chain before `next` as they are.
    void splice(Chain& other, Slice& next) noexcept;
    /// Returns the place `offset` bytes behind the start of a slice.
    Place find(SliceIterator from, std::uint64_t offset) const noexcept;

    Slice sentinel_; // before the first slice and behind the last
    std::uint64_t size_ = 0;
};

} // namespace Quorvel::DataIO
