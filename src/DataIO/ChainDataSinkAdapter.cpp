/*
 * Packs successive writes into a shared block and appends each to the chain as one contiguous
 * slice.
 */
#include <Quorvel/DataIO/ChainDataSinkAdapter.h>

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>

#include <algorithm>

namespace Quorvel::DataIO {

void ChainDataSinkAdapter::write(std::uint8_t const* data, std::uint64_t size)
{
    if (size == 0)
        return;
    // With 10 bytes left, a write of 20 abandons them, since a slice cannot span two blocks.
    if (size > block_.block()->size() - used_) {
        block_ = Memory::MemoryBlockFactory::instance()->create(std::max(blockSize_, size));
        used_ = 0;
    }
    auto slice = std::make_unique<Slice>(block_.block(), used_, size);
    std::copy_n(data, size, slice->data());
    chain_.push_back(std::move(slice));
    used_ += size;
    offset_ += size;
}

} // namespace Quorvel::DataIO
