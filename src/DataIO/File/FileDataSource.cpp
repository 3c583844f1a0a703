/*
 * Reads a file through one buffer, which only requests smaller than it fill; larger ones go
 * straight to the caller's memory. Skipping and seeking just move position_, so the buffered bytes
 * stay valid and a short step back can be served from them.
 */
#include <Quorvel/DataIO/File/FileDataSource.h>

#include <algorithm>

namespace Quorvel::DataIO::File {

FileDataSource::FileDataSource(wchar_t const* path, int bufferSize)
    : file_(path, FileOpenMode::READ),
      length_(file_.size()),
      capacity_(FileImpl::bufferSize(bufferSize)),
      buffer_(std::make_unique_for_overwrite<std::uint8_t[]>(capacity_))
{
}

std::uint64_t FileDataSource::read(std::uint8_t* buffer, std::uint64_t size)
{
    size = std::min(size, remaining());
    std::uint64_t count = copyBuffered(position_, buffer, size);
    if (count < size)
        count += readFile(position_ + count, buffer + count, size - count);
    // Moved only after both parts have succeeded, so a read that throws leaves the position where
    // it was.
    position_ += count;
    return count;
}

std::uint64_t FileDataSource::copyBuffered(
    std::uint64_t position, std::uint8_t* destination, std::uint64_t size) const noexcept
{
    std::uint64_t const offset = position - bufferStart_; // wraps beyond the buffer when the position is before it
    // With bufferStart_ at 100 and a position of 90, the offset wraps to 2^64 - 10, so one test
    // covers both sides.
    if (offset >= buffered_)
        return 0;
    std::uint64_t const count = std::min(size, buffered_ - offset);
    std::copy_n(buffer_.get() + offset, count, destination);
    return count;
}

std::uint64_t FileDataSource::readFile(std::uint64_t position, std::uint8_t* destination, std::uint64_t size)
{
    if (size >= capacity_)
        return file_.read(position, destination, size);
    // Emptied first, so that a read that throws cannot leave overwritten bytes counted under the
    // old bufferStart_.
    buffered_ = 0;
    buffered_ = file_.read(position, buffer_.get(), std::min<std::uint64_t>(capacity_, length_ - position));
    bufferStart_ = position;
    return copyBuffered(position, destination, size);
}

std::uint64_t FileDataSource::skip(std::uint64_t size)
{
    std::uint64_t const count = std::min(size, remaining());
    position_ += count;
    return count;
}

std::uint64_t FileDataSource::seek(std::uint64_t absolutePosition)
{
    return position_ = std::min(absolutePosition, length_);
}

} // namespace Quorvel::DataIO::File
