#include <Quorvel/DataIO/BufferAlignDataSource.h>

#include <Quorvel/DataIO/WaitForBytes.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>

namespace Quorvel::DataIO {

BufferAlignDataSource::BufferAlignDataSource(
    RandomAccessDataSource& source, unsigned int alignment, unsigned int bufferSize)
    : source_(source),
      alignment_(alignment)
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
        std::uint64_t const count = readSome(buffer + done, size - done);
        done += count;
        if (count > 0)
            continue;
        if (source_.endOfStream())
            break;
        waitForBytes();
    }
    return done;
}

/// Reads from the buffer or, when it is used up, either fills it first or passes it by.
std::uint64_t BufferAlignDataSource::readSome(std::uint8_t* buffer, std::uint64_t size)
{
    if (buffered() == 0) {
        if (size > buffer_.size()) {
            filled_ = used_ = 0;
            return source_.read(buffer, size - size % alignment_);
        }
        fill();
    }
    std::uint64_t const count = std::min(size, buffered());
    std::copy_n(buffer_.data() + used_, count, buffer);
    used_ += count;
    return count;
}

void BufferAlignDataSource::fill()
{
    filled_ = used_ = 0;
    if (std::uint64_t const size = std::min<std::uint64_t>(source_.remaining(), buffer_.size()); size > 0)
        filled_ = source_.read(buffer_.data(), size);
}

std::uint64_t BufferAlignDataSource::skip(std::uint64_t size)
{
    std::uint64_t const start = absoluteOffset();
    return seek(start + std::min(size, remaining())) - start;
}

std::uint64_t BufferAlignDataSource::seek(std::uint64_t absolutePosition)
{
    std::uint64_t const bufferEnd = source_.absoluteOffset();
    std::uint64_t const bufferStart = bufferEnd - filled_;
    std::uint64_t const target = std::min(absolutePosition, bufferEnd + source_.remaining());
    if (bufferStart <= target && target <= bufferEnd) {
        used_ = target - bufferStart;
        return target;
    }
    std::uint64_t const beyond = target % alignment_;
    source_.seek(target - beyond);
    fill();
    used_ = std::min(beyond, filled_);
    return absoluteOffset();
}

} // namespace Quorvel::DataIO
