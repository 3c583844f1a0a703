#pragma once

#include <cstdint>
#include <utility>

namespace Quorvel::DataIO {

class BlockHolder;

/// Block is a piece of memory with a count of references, which slices share. It deletes itself with its last
/// reference.
class Block {
public:
    virtual ~Block() = default;

    virtual std::uint8_t* buffer() = 0;
    virtual std::uint8_t const* buffer() const = 0;
    virtual std::uint64_t size() const = 0;
    /// Both return the new count and may be called from any thread.
    virtual std::int32_t addRef() = 0;
    virtual std::int32_t removeRef() = 0;
    /// Returns a new block of the same kind and of the given size; the bytes are not copied.
    virtual BlockHolder clone(std::uint64_t size) const = 0;
};

/// Returns the block behind every empty slice: it has no bytes and is never deleted.
Block& emptyBlock() noexcept;

/// BlockHolder owns one reference to a block.
class BlockHolder {
public:
    BlockHolder() noexcept : block_(&emptyBlock()) {}
    /// Takes over a reference that the caller holds.
    explicit BlockHolder(Block* block) noexcept : block_(block) {}
    BlockHolder(BlockHolder const& other) : block_(other.block_) { block_->addRef(); }
    BlockHolder(BlockHolder&& other) noexcept : block_(std::exchange(other.block_, &emptyBlock())) {}
    BlockHolder& operator=(BlockHolder other) noexcept
    {
        std::swap(block_, other.block_);
        return *this;
    }
    ~BlockHolder() { block_->removeRef(); }

    Block* block() const noexcept { return block_; }

private:
    Block* block_;
};

class BlockFactory {
public:
    virtual ~BlockFactory() = default;
    /// Returns a new block to which the holder has the only reference.
    virtual BlockHolder create(std::uint64_t size) = 0;
};

} // namespace Quorvel::DataIO
