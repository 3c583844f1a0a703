#pragma once

#include <Quorvel/DataIO/Block.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <atomic>
#include <cstdint>

namespace Quorvel::GenericContainer::PelluxPacked {

/// A block over an array of the caller's, so that its bytes can travel as slices without a copy. The block begins with
/// one reference, which belongs into a holder: `DataIO::BlockHolder const holder(new BufferBlock(bytes, size, false))`.
class BufferBlock : public DataIO::Block {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// With `owning` the block frees the array with `delete[]`. Without it the array must outlive the block.
    BufferBlock(std::uint8_t const* buffer, std::uint64_t size, bool owning);
    ~BufferBlock() override;

    std::uint8_t* buffer() override { return const_cast<std::uint8_t*>(buffer_); }
    std::uint8_t const* buffer() const override { return buffer_; }
    std::uint64_t size() const override { return buffer_ ? size_ : 0; }
    std::int32_t addRef() override { return ++references_; }
    std::int32_t removeRef() override;
    /// Returns a block of the library's own memory.
    DataIO::BlockHolder clone(std::uint64_t size) const override;

private:
    std::uint8_t const* buffer_;
    std::uint64_t size_;
    std::atomic<std::int32_t> references_ = 1;
    bool owning_;
};

} // namespace Quorvel::GenericContainer::PelluxPacked
