#include <Quorvel/DataIO/Memory/MemoryDataSink.h>

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Templates/SafeCast.h>

#include <algorithm>

namespace Quorvel::DataIO::Memory {

namespace {

/// Throws IOError when a sink cannot hold so many bytes.
std::uint32_t checkedSize(std::uint64_t size) { return Templates::safeCast<std::uint32_t, Exceptions::IOError>(size); }

} // namespace

MemoryDataSink::MemoryDataSink(std::uint64_t capacity) { reserve(checkedSize(capacity)); }

void MemoryDataSink::write(std::uint8_t const* data, std::uint64_t size)
{
    std::uint64_t const newSize = checkedSize(size_ + checkedSize(size));
    if (newSize > capacity_)
        reserve(std::max(newSize, 2 * capacity_));
    std::copy_n(data, size, bytes_.get() + size_);
    size_ = newSize;
}

void MemoryDataSink::reserve(std::uint64_t capacity)
{
    // Not a std::vector: the system grows a large block by moving its pages, without copying a byte.
    void* const grown = Platform::malloc_alloc::reallocate(bytes_.get(), capacity_, capacity);
    bytes_.release();
    bytes_.reset(static_cast<std::uint8_t*>(grown));
    capacity_ = capacity;
}

} // namespace Quorvel::DataIO::Memory
