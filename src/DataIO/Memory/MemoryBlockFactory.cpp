/*
 * Hands out reference-counted blocks whose memory comes from SpareMemory and returns there when
 * the last reference is removed.
 */
#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>

#include <Quorvel/Platform/SpareMemory.h>
#include <Quorvel/Platform/Synchronization.h>
#include <Quorvel/Utils/Immortal.h>

namespace Quorvel::DataIO::Memory {

namespace {

// Initialized at compile time, so constructors of other static objects can already use it.
constinit Utils::Immortal<MemoryBlockFactory> theFactory;

} // namespace

MemoryBlock::MemoryBlock(std::uint64_t size)
    : size_(size),
      data_(static_cast<std::uint8_t*>(Platform::SpareMemory::allocate(size)))
{
}

MemoryBlock::~MemoryBlock() { Platform::SpareMemory::deallocate(data_, size_); }

std::int32_t MemoryBlock::addRef() { return Platform::Synchronization::interlockedIncrement(count_); }

std::int32_t MemoryBlock::removeRef()
{
    // Kept in a local because count_ no longer exists after the delete.
    std::int32_t const count = Platform::Synchronization::interlockedDecrement(count_);
    if (count == 0)
        delete this;
    return count;
}

// Takes over no bytes: the result is a new block of the given size.
BlockHolder MemoryBlock::clone(std::uint64_t size) const { return MemoryBlockFactory::instance()->create(size); }

MemoryBlockFactory* MemoryBlockFactory::instance() noexcept { return &theFactory.value; }

// Releases the spare memory but leaves the factory itself in place.
void MemoryBlockFactory::destroy() noexcept { Platform::SpareMemory::release(); }

BlockHolder MemoryBlockFactory::create(std::uint64_t size) { return BlockHolder(new MemoryBlock(size)); }

} // namespace Quorvel::DataIO::Memory
