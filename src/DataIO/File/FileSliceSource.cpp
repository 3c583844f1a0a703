/*
 * Reads a file as slices, each in a new block from the factory. The limits override the size asked
 * for, so a slice may be longer or shorter than the request.
 */
#include <Quorvel/DataIO/File/FileSliceSource.h>

#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>
#include <Quorvel/DataIO/Slice.h>

#include <algorithm>

namespace Quorvel::DataIO::File {

FileSliceSource::FileSliceSource(wchar_t const* path, std::uint64_t minimum, std::uint64_t maximum)
    : FileSliceSource(
          path, Templates::SharedPtr<BlockFactory>(Memory::MemoryBlockFactory::instance(), false), minimum, maximum)
{
}

FileSliceSource::FileSliceSource(
    wchar_t const* path, Templates::SharedPtr<BlockFactory> factory, std::uint64_t minimum, std::uint64_t maximum)
    : file_(path, -1),
      factory_(std::move(factory)),
      minimum_(minimum ? minimum : 64 * 1024),
      maximum_(maximum ? maximum : 2 * 1024 * 1024)
{
}

std::unique_ptr<Slice> FileSliceSource::read(std::uint64_t size)
{
    // By default a request for 10 bytes becomes 64 KiB and one for 10 MiB becomes 2 MiB. The
    // maximum wins when the limits conflict.
    std::uint64_t const wanted = std::min(std::max(size, minimum_), maximum_);
    BlockHolder const block = factory_->create(wanted); // may have more room, as blocks from a pool do
    std::uint64_t const count = file_.read(block.block()->buffer(), wanted);
    // A count of 0 gives an empty slice, not null.
    return std::make_unique<Slice>(block.block(), 0, count);
}

} // namespace Quorvel::DataIO::File
