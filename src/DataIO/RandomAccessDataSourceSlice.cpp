#include <Quorvel/DataIO/RandomAccessDataSourceSlice.h>

#include <algorithm>

namespace Quorvel::DataIO {

std::uint64_t RandomAccessDataSourceSlice::read(std::uint8_t* buffer, std::uint64_t size)
{
    std::uint64_t const count = std::min(size, windowLeft());
    return count == 0 ? 0 : source_.read(buffer, count);
}

std::uint64_t RandomAccessDataSourceSlice::skip(std::uint64_t size)
{
    return source_.skip(std::min(size, windowLeft()));
}

std::uint64_t RandomAccessDataSourceSlice::remaining() const { return std::min(windowLeft(), source_.remaining()); }

/// Returns the size of what is left of the window, whether or not the source has as much.
std::uint64_t RandomAccessDataSourceSlice::windowLeft() const
{
    return end_ - std::min(source_.absoluteOffset(), end_);
}

std::uint64_t RandomAccessDataSourceSlice::seek(std::uint64_t absolutePosition)
{
    return source_.seek(begin_ + std::min(absolutePosition, end_ - begin_)) - begin_;
}

} // namespace Quorvel::DataIO
