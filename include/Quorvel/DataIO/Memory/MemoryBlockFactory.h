#pragma once

#include <Quorvel/DataIO/Block.h>
#include <Quorvel/Utils/ClassAllocation.h>

namespace Quorvel::DataIO::Memory {

/// MemoryBlock is a block whose bytes come from the library's allocator.
class MemoryBlock final : public Block {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// The new block has one reference, which `BlockHolder(block)` takes over; a slice adds its own. Hosts get blocks
    /// from `MemoryBlockFactory::create`, which does that.
    explicit MemoryBlock(std::uint64_t size);
    MemoryBlock(MemoryBlock const&) = delete;
    MemoryBlock& operator=(MemoryBlock const&) = delete;
    ~MemoryBlock() override;

    std::uint8_t* buffer() override { return data_; }
    std::uint8_t const* buffer() const override { return data_; }
    std::uint64_t size() const override { return size_; }
    std::int32_t addRef() override;
    std::int32_t removeRef() override;
    BlockHolder clone(std::uint64_t size) const override;

private:
    std::int32_t count_ = 1;
    std::uint64_t size_;
    std::uint8_t* data_;
};

/// MemoryBlockFactory is the factory that the library takes its blocks from unless it is given another one. It keeps up
/// to 32 MiB of the large blocks that were freed for reuse, and gives them up before the out-of-memory handler is
/// called.
class MemoryBlockFactory final : public BlockFactory {
public:
    /// Returns the one factory of the process. It is never deleted, so that blocks may outlive everything else.
    static MemoryBlockFactory* instance() noexcept;
    /// Gives the memory that the factory keeps for reuse back to the heap. The factory stays usable.
    static void destroy() noexcept;

    /// Throws BadAlloc when there is no memory.
    BlockHolder create(std::uint64_t size) override;
    /// Deletes a block, whatever its count.
    void reuse(MemoryBlock* block) noexcept { delete block; }
};

} // namespace Quorvel::DataIO::Memory
