#pragma once

#include <Quorvel/DataIO/Block.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <compare>
#include <cstdint>

namespace Quorvel::DataIO {

/// Slice is a view on a part of a block, to which it holds a reference. A copy views the same bytes and is in no chain.
class Slice {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Makes an empty slice.
    Slice() : Slice(&emptyBlock()) {}
    /// Views the whole block and adds a reference to it.
    explicit Slice(Block* block) : Slice(block, 0, block->size()) {}
    /// Views `size` bytes from `offset` on, which must lie in the block, and adds a reference to it.
    Slice(Block* block, std::uint64_t offset, std::uint64_t size)
        : block_(block),
          offset_(offset),
          size_(size),
          buffer_(block->buffer())
    {
        block_->addRef();
    }
    Slice(Slice const& other) : block_(other.block_), offset_(other.offset_), size_(other.size_), buffer_(other.buffer_)
    {
        block_->addRef();
    }
    Slice& operator=(Slice const&) = delete;
    ~Slice() { block_->removeRef(); }

    Block* block() const noexcept { return block_; }
    std::uint64_t offset() const noexcept { return offset_; }
    std::uint64_t size() const noexcept { return size_; }
    /// Returns the start of the block's bytes.
    std::uint8_t* buffer() const noexcept { return buffer_; }
    /// Returns the start of the viewed bytes.
    std::uint8_t* data() const noexcept { return buffer_ + offset_; }

    /// Both shorten the view by `count` bytes, at most `size()`.
    void removePrefix(std::uint64_t count) noexcept
    {
        offset_ += count;
        size_ -= count;
    }
    void removeSuffix(std::uint64_t count) noexcept { size_ -= count; }

    /// Takes in the bytes of `other` when they follow this view in the same block; says whether they did.
    bool merge(Slice const& other) noexcept;

    /// Equal slices view the same bytes of the same block, not just bytes of equal value.
    friend bool operator==(Slice const& left, Slice const& right) noexcept;
    friend std::strong_ordering operator<=>(Slice const& left, Slice const& right) noexcept;

private:
    friend class Chain;
    friend class SliceIterator;

    bool continues(Slice const& other) const noexcept
    {
        return block_ == other.block_ && offset_ == other.offset_ + other.size_;
    }

    Block* block_;
    std::uint64_t offset_;
    std::uint64_t size_;
    std::uint8_t* buffer_;
    Slice* next_ = nullptr;
    Slice* prev_ = nullptr;
};

} // namespace Quorvel::DataIO
