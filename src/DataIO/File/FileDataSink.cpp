#include <Quorvel/DataIO/File/FileDataSink.h>

#include <Quorvel/DataIO/File/FlushOrThrow.h>
#include <Quorvel/Platform/File.h>
#include <Quorvel/Platform/LastError.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <cerrno>

namespace Quorvel::DataIO::File {

using Platform::withLastError;

namespace {

void checkWritten(bool written)
{
    QUORVEL_ENFORCE(IOError, written, "writeResult == howMuch", withLastError(L"Error writing to file. "));
}

[[noreturn]] void throwLastError() { QUORVEL_THROW(IOError, withLastError(L"Error writing to file. ")); }

} // namespace

FileDataSink::FileDataSink(wchar_t const* path, bool append, int bufferSize)
    : file_(path, append ? FileOpenMode::UPDATE : FileOpenMode::CREATE),
      length_(file_.size()),
      position_(length_),
      capacity_(FileImpl::bufferSize(bufferSize))
{
    pending_.reserve(capacity_);
    spareDescriptor_ = file_.duplicate(); // This comes after what can throw.
}

FileDataSink::~FileDataSink()
{
    writeOut({});
    if (spareDescriptor_ >= 0)
        Platform::close(spareDescriptor_);
}

void FileDataSink::write(std::uint8_t const* data, std::uint64_t size)
{
    checkWritten(!isLost());
    std::uint64_t direct = 0;
    if (size > capacity_ - pending_.size()) {
        // The system takes bytes much faster in pieces that begin and end at round positions. So what lies behind the
        // last multiple of the buffer's size waits for the next write, and all else goes out together.
        std::uint64_t const rest = capacity_ == 0 ? 0 : (position_ + size) % capacity_;
        direct = size - std::min(rest, size);
        checkWritten(writeOut({data, direct}));
    }
    pending_.insert(pending_.end(), data + direct, data + size);
    position_ += size;
    length_ = std::max(length_, position_);
}

std::uint64_t FileDataSink::seek(std::uint64_t absolutePosition)
{
    std::uint64_t const target = std::min(absolutePosition, length_);
    if (target != position_) {
        QUORVEL_ENFORCE(
            IOError, writeOut({}), "Platform::fileSeek (file_, position)", withLastError(L"Error seeking. "));
        position_ = target;
    }
    return target;
}

bool FileDataSink::flush() noexcept { return writeOut({}) && isKept(); }

bool FileDataSink::writeOut(std::span<std::uint8_t const> more) noexcept
{
    if (isLost())
        return false;
    if (pending_.empty() && more.empty())
        return true;
    if (file_.write(position_ - pending_.size(), pending_, more)) {
        pending_.clear();
        return true;
    }
    // NFS clients take writes before the server does. When it has no space for them, their bytes are gone, and a later
    // write that is refused in their place is the only sign of it.
    int const reason = errno;
    if ((reason == ENOSPC || reason == EDQUOT) && file_.isOnNFS())
        lossReason_ = reason;
    errno = reason;
    return false;
}

bool FileDataSink::isLost() const noexcept
{
    if (lossReason_ != 0)
        errno = lossReason_;
    return lossReason_ != 0;
}

/// A file server may take every write although it is full, and say so only when a descriptor of the file is closed;
/// some say it only once. A descriptor is kept ready for this, so that a process that has no other left gets its answer
/// too.
bool FileDataSink::isKept() noexcept
{
    while (lossReason_ == 0) {
        if (spareDescriptor_ < 0 && (spareDescriptor_ = file_.duplicate()) < 0)
            return false; // Nothing need be lost, so the next call asks again.
        int const error = Platform::close(spareDescriptor_) == 0 ? 0 : errno;
        spareDescriptor_ = file_.duplicate();
        if (error == 0)
            return true;
        if (error != EINTR)
            lossReason_ = error;
    }
    errno = lossReason_;
    return false;
}

void flushOrThrow(FileDataSink& sink)
{
    if (!sink.flush())
        throwLastError();
}

void flushIfFile(DataSink& sink)
{
    if (auto* const file = dynamic_cast<FileDataSink*>(&sink))
        flushOrThrow(*file);
}

void writeOutIfFile(DataSink& sink)
{
    auto* const file = dynamic_cast<FileDataSink*>(&sink);
    if (file && !file->writeOut({}))
        throwLastError();
}

} // namespace Quorvel::DataIO::File
