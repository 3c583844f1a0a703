/*
 * Presents a plain byte buffer as a block with a reference count, which deletes itself when the
 * last reference goes.
 */
#include <Quorvel/GenericContainer/PelluxPacked/BufferBlock.h>

#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>

namespace Quorvel::GenericContainer::PelluxPacked {

BufferBlock::BufferBlock(std::uint8_t const* buffer, std::uint64_t size, bool owning)
    : buffer_(buffer),
      size_(size),
      owning_(owning)
{
}

BufferBlock::~BufferBlock()
{
    // An owned buffer must come from new[], and a borrowed one has to outlive the block.
    if (owning_)
        delete[] buffer_;
}

std::int32_t BufferBlock::removeRef()
{
    // The count is kept in a local variable, because members are gone after the deletion.
    std::int32_t const remaining = --references_;
    if (remaining == 0)
        delete this;
    return remaining;
}

DataIO::BlockHolder BufferBlock::clone(std::uint64_t size) const
{
    return DataIO::Memory::MemoryBlockFactory::instance()->create(size);
}

} // namespace Quorvel::GenericContainer::PelluxPacked
