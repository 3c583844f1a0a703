#include <Quorvel/DataIO/BufferAlignDataSource.h>

#include <Quorvel/DataIO/WaitForBytes.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>

namespace Quorvel::DataIO {

BufferAlignDataSource::BufferAlignDataSource(
    RandomAccessDataSource& source, unsigned int alignment, unsigned int bufferSize)
    : source_(source),
      alignment_(alignment),
      position_(source.absoluteOffset())
{
    QUORVEL_ENFORCE(InvalidValue, alignment > 0, "align_ > 0", "Alignment must be higher than zero");
    QUORVEL_ENFORCE(
        InvalidValue, bufferSize > 0 || alignment == 1, "align_ == 1", "Alignment must be one if no buffer.");
    QUORVEL_ENFORCE(InvalidValue, alignment - 1 <= bufferSize, "align_ - 1 <= bufferSize",
        "Alignment size must be smaller than buffer size.");
    buffer_.resize(bufferSize);
}

std::uint64_t BufferAlignDataSource::read(std::uint8_t* buffer, std::uint64_t size)
{
    std::uint64_t done = 0;
    while (done < size) {
        std::uint64_t const count = readSome(position_ + done, buffer + done, size - done);
        done += count;
        if (count > 0)
            continue;
        if (source_.endOfStream())
            break;
        waitForBytes();
    }
    position_ += done;
    return done;
}

/// Reads from the buffer or, when that does not reach so far, either fills it first or passes it by.
std::uint64_t BufferAlignDataSource::readSome(std::uint64_t position, std::uint8_t* buffer, std::uint64_t size)
{
    approach(position);
    if (!isBuffered(position)) {
        if (source_.absoluteOffset() != position)
            return 0; // It has not got that byte yet.
        if (size > buffer_.size())
            return source_.read(buffer, size - size % alignment_);
        fill();
    }
    std::uint64_t const used = position - bufferStart_;
    std::uint64_t const count = std::min(size, filled_ - used);
    std::copy_n(buffer_.data() + used, count, buffer);
    return count;
}

/// Gets the byte at a position into the buffer, unless the source stands in front of it.
void BufferAlignDataSource::approach(std::uint64_t position)
{
    if (isBuffered(position) || source_.absoluteOffset() == position)
        return;
    source_.seek(position - position % alignment_);
    try {
        fill();
    } catch (...) {
        if (source_.absoluteOffset() + source_.remaining() > position)
            throw;
        source_.discard(); // No byte is wanted at the end, so it does not matter that those in front cannot be read.
    }
}

void BufferAlignDataSource::fill()
{
    bufferStart_ = source_.absoluteOffset();
    filled_ = 0;
    std::uint64_t const size = std::min<std::uint64_t>(source_.remaining(), buffer_.size());
    while (filled_ < size) {
        std::uint64_t const count = source_.read(buffer_.data() + filled_, size - filled_);
        if (count == 0)
            break;
        filled_ += count;
    }
}

std::uint64_t BufferAlignDataSource::skip(std::uint64_t size)
{
    std::uint64_t const start = position_;
    return seek(start + std::min(size, remaining())) - start;
}

std::uint64_t BufferAlignDataSource::seek(std::uint64_t absolutePosition)
{
    position_ = std::min(absolutePosition, position_ + remaining());
    try {
        approach(position_);
        if (!isBuffered(position_)) // The source may have fewer bytes than it counts.
            position_ = source_.absoluteOffset();
    } catch (...) { // The next read approaches it again.
    }
    return position_;
}

} // namespace Quorvel::DataIO
