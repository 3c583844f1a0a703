/*
 * Wraps a C file and remembers in position_ where the last transfer ended, so that transfers in
 * sequence need no seek. Opening and reading throw on failure, while writing returns false.
 */
#include <Quorvel/DataIO/File/FileImpl.h>

#include <Quorvel/Platform/File.h>
#include <Quorvel/Platform/LastError.h>
#include <Quorvel/Platform/WriteBoth.h>
#include <Quorvel/Templates/Enforcement.h>

#include <fcntl.h>
#include <linux/magic.h>
#include <sys/vfs.h>

namespace Quorvel::DataIO::File {

using Platform::withLastError;

void FileImpl::Close::operator()(std::FILE* file) const noexcept { Platform::fclose(file); }

FileImpl::FileImpl(wchar_t const* path, FileOpenMode mode) : file_(Platform::fopen(path, mode))
{
    QUORVEL_ENFORCE(IOError, file_, "file_ != 0", withLastError(L"Error opening: '", path, L"'. "));
    // Writes go to the descriptor past the stream, so a stdio buffer would let the two disagree
    // about the file position.
    Platform::setvbuf(file_.get(), nullptr, _IONBF, 0);
}

std::uint64_t FileImpl::size() const { return Platform::getFileSize(file_.get()); }

std::uint64_t FileImpl::read(std::uint64_t position, std::uint8_t* buffer, std::uint64_t size)
{
    QUORVEL_ENFORCE(IOError, position == position_ || Platform::fileSeek(file_.get(), position),
        "Platform::fileSeek (file_, position)", withLastError(L"Error seeking. "));
    // Should the read throw, the next call must seek instead of relying on an old position.
    position_ = UNKNOWN;
    std::uint64_t const count = Platform::fread(file_.get(), buffer, size);
    position_ = position + count;
    // A count of 0 throws even at the end of the file, so callers must ask only for bytes that are
    // there.
    QUORVEL_ENFORCE(IOError, count > 0, "(toRead > 0 && amountRead > 0) || (toRead == 0 && amountRead == 0)",
        withLastError(L"Error reading from file. "));
    return count;
}

bool FileImpl::write(
    std::uint64_t position, std::span<std::uint8_t const> first, std::span<std::uint8_t const> second) noexcept
{
    int const descriptor = ::fileno(file_.get());
    if (position != position_ && !Platform::fileSeek(descriptor, position))
        return false;
    bool const written = Platform::writeBoth(descriptor, first, second);
    // A failed write may have stored part of its bytes, so where the descriptor stands is unknown.
    position_ = written ? position + first.size() + second.size() : UNKNOWN;
    return written;
}

// The caller owns the new descriptor and must close it; -1 means that there is none.
int FileImpl::duplicate() const noexcept { return ::fcntl(::fileno(file_.get()), F_DUPFD_CLOEXEC, 0); }

bool FileImpl::isOnNFS() const noexcept
{
    struct statfs system;
    return ::fstatfs(::fileno(file_.get()), &system) == 0 && system.f_type == NFS_SUPER_MAGIC;
}

} // namespace Quorvel::DataIO::File
