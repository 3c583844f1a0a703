#include <Quorvel/DataIO/File/FileDataSink.h>

#include <Quorvel/DataIO/File/FlushOrThrow.h>
#include <Quorvel/Platform/LastError.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>

namespace Quorvel::DataIO::File {

using Platform::withLastError;

namespace {

void checkWritten(bool written)
{
    QUORVEL_ENFORCE(IOError, written, "writeResult == howMuch", withLastError(L"Error writing to file. "));
}

} // namespace

FileDataSink::FileDataSink(wchar_t const* path, bool append, int bufferSize)
    : file_(path, append ? FileOpenMode::UPDATE : FileOpenMode::CREATE),
      length_(file_.size()),
      position_(length_),
      capacity_(FileImpl::bufferSize(bufferSize))
{
    pending_.reserve(capacity_);
}

void FileDataSink::write(std::uint8_t const* data, std::uint64_t size)
{
    if (size > capacity_ - pending_.size())
        checkWritten(flush());
    if (size > capacity_)
        checkWritten(file_.write(position_, data, size));
    else
        pending_.insert(pending_.end(), data, data + size);
    position_ += size;
    length_ = std::max(length_, position_);
}

std::uint64_t FileDataSink::seek(std::uint64_t absolutePosition)
{
    std::uint64_t const target = std::min(absolutePosition, length_);
    if (target != position_) {
        QUORVEL_ENFORCE(IOError, flush(), "Platform::fileSeek (file_, position)", withLastError(L"Error seeking. "));
        position_ = target;
    }
    return target;
}

bool FileDataSink::flush() noexcept
{
    if (!pending_.empty() && !file_.write(position_ - pending_.size(), pending_.data(), pending_.size()))
        return false;
    pending_.clear();
    return true;
}

void flushOrThrow(FileDataSink& sink)
{
    if (!sink.flush())
        QUORVEL_THROW(IOError, withLastError(L"Error writing to file. "));
}

} // namespace Quorvel::DataIO::File
