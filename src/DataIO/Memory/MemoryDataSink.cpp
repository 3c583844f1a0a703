#include <Quorvel/DataIO/Memory/MemoryDataSink.h>

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Templates/SafeCast.h>

namespace Quorvel::DataIO::Memory {

namespace {

/// Throws IOError when a sink cannot hold so many bytes.
std::uint32_t checkedSize(std::uint64_t size) { return Templates::safeCast<std::uint32_t, Exceptions::IOError>(size); }

} // namespace

MemoryDataSink::MemoryDataSink(std::uint64_t capacity) { bytes_.reserve(checkedSize(capacity)); }

void MemoryDataSink::write(std::uint8_t const* data, std::uint64_t size)
{
    checkedSize(checkedSize(size) + bytes_.size());
    bytes_.insert(bytes_.end(), data, data + size);
}

} // namespace Quorvel::DataIO::Memory
