#include <Quorvel/DataIO/BufferSliceSource.h>

#include <Quorvel/Templates/Enforcement.h>

#include <utility>

namespace Quorvel::DataIO {

std::unique_ptr<Slice> BufferSliceSource::read(std::uint64_t)
{
    if (queue_.empty())
        return std::make_unique<Slice>();
    auto slice = queue_.pop_front();
    position_ += slice->size();
    return slice;
}

std::uint64_t BufferSliceSource::skip(std::uint64_t size)
{
    Chain skipped;
    queue_.chopBegin(size, skipped);
    position_ += skipped.size();
    return skipped.size();
}

void BufferSliceSource::write(std::unique_ptr<Slice> slice)
{
    QUORVEL_ENFORCE(IOError, !closed(), "this -> closed () == false", "BufferSliceSource already closed.");
    queue_.push_back(std::move(slice));
}

} // namespace Quorvel::DataIO
