/*
 * Wraps the streams of the C library and the file descriptors of POSIX for wide paths, which
 * utf8Path() converts before the system sees them. Failures come back in two ways: opening a
 * stream, closing, seeking and unlinking report them by their result, while opening a descriptor,
 * reading and asking for the size throw an IOError with the text of errno.
 */
#include <Quorvel/Platform/File.h>

#include <Quorvel/Platform/Environment.h>
#include <Quorvel/Platform/LastError.h>
#include <Quorvel/Templates/Enforcement.h>

#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <memory>
#include <stdexcept>
#include <string_view>
#include <sys/stat.h>
#include <unistd.h>

namespace Quorvel::Platform {

namespace {

// Throws std::range_error, not IOError, so callers that pass a path have to expect both.
std::string utf8Path(wchar_t const* path)
{
    for (wchar_t const wide : std::wstring_view(path)) {
        // The cast turns a negative wchar_t into a number above 0x10FFFF, which the test then
        // refuses.
        auto const character = static_cast<std::uint32_t>(wide);
        if ((character >= 0xD800 && character < 0xE000) || character > 0x10FFFF)
            throw std::range_error("The path holds a character that UTF-8 cannot carry.");
    }
    return wstringToString(path);
}

struct Close {
    void operator()(std::FILE* file) const { std::fclose(file); }
};
using OwnedFile = std::unique_ptr<std::FILE, Close>;

// Compares device and inode, so links and other spellings of a path are seen through. A
// destination that does not exist yet yields false.
bool isSameFile(std::FILE* file, wchar_t const* path)
{
    struct stat one, other;
    return ::fstat(::fileno(file), &one) == 0 && ::stat(utf8Path(path).c_str(), &other) == 0 &&
           one.st_dev == other.st_dev && one.st_ino == other.st_ino;
}

} // namespace

// Must run before any other call that may change errno.
std::wstring lastErrorMessage() { return stringToWstring(std::strerror(errno)); }

std::wstring withLastError(wchar_t const* text, wchar_t const* path, wchar_t const* afterPath)
{
    // Fetched first, since building the string allocates memory and could overwrite errno.
    std::wstring const reason = lastErrorMessage();
    return std::wstring(text) + path + afterPath + reason;
}

// In the modes of fopen, "e" keeps the file from the host's child processes.
std::FILE* fopen(wchar_t const* path, DataIO::File::FileOpenMode mode)
{
    using enum DataIO::File::FileOpenMode;
    // "x" fails if the file exists, "w" empties an existing file, and "r+" needs one and keeps its
    // content.
    switch (mode) {
    case READ:
        return fopen(path, L"rbe");
    case CREATE_NEW:
        return fopen(path, L"wbxe");
    case CREATE:
        return fopen(path, L"wbe");
    case UPDATE:
        return fopen(path, L"r+be");
    }
    return nullptr;
}

std::FILE* fopen(wchar_t const* path, wchar_t const* mode)
{
    return std::fopen(utf8Path(path).c_str(), wstringToString(mode).c_str());
}

bool fclose(std::FILE* file) { return std::fclose(file) == 0; }

bool fflush(std::FILE* file) { return std::fflush(file) == 0; }

std::int64_t ftell(std::FILE* file) { return ::ftello(file); }

bool fileSeek(std::FILE* file, std::int64_t position) { return ::fseeko(file, position, SEEK_SET) == 0; }

std::uint64_t fread(std::FILE* file, void* destination, std::uint64_t count)
{
    std::uint64_t const result = std::fread(destination, 1, count, file);
    // A short count without an error is the end of the file and is returned as it is.
    if (result < count && std::ferror(file))
        QUORVEL_THROW(IOError, withLastError(L"Error reading from file. "));
    return result;
}

std::uint64_t fwrite(std::FILE* file, void const* source, std::uint64_t count)
{
    return std::fwrite(source, 1, count, file);
}

bool setvbuf(std::FILE* file, char* buffer, int mode, std::size_t size)
{
    return std::setvbuf(file, buffer, mode, size) == 0;
}

// Asks the system, so bytes that still wait in the buffer of the stream are not counted until
// fflush().
std::int64_t getFileSize(std::FILE* file) { return getFileSize(::fileno(file)); }

int open(wchar_t const* path, bool, bool readOnly)
{
    int const descriptor = ::open(utf8Path(path).c_str(), (readOnly ? O_RDONLY : O_RDWR) | O_CLOEXEC);
    if (descriptor < 0)
        QUORVEL_THROW(IOError, withLastError(L"Error opening file: ('", path, L"'): "));
    return descriptor;
}

int close(int descriptor) { return ::close(descriptor); }

// May deliver fewer bytes than asked for, and 0 at the end of the file.
std::int64_t read(int descriptor, void* destination, std::uint32_t count)
{
    std::int64_t const result = ::read(descriptor, destination, count);
    if (result < 0)
        QUORVEL_THROW(IOError, withLastError(L"Error reading from file: "));
    return result;
}

// lseek returns the new position, not 0, on success.
bool fileSeek(int descriptor, std::int64_t position) { return ::lseek(descriptor, position, SEEK_SET) >= 0; }

std::int64_t getFileSize(int descriptor)
{
    struct stat status;
    if (::fstat(descriptor, &status) != 0)
        QUORVEL_THROW(IOError, withLastError(L"Error getting file size: "));
    return status.st_size;
}

bool unlink(wchar_t const* path) { return ::unlink(utf8Path(path).c_str()) == 0; }

void copyFile(wchar_t const* source, wchar_t const* destination)
{
    OwnedFile const from(fopen(source, L"rbe"));
    QUORVEL_ENFORCE(IOError, from, "fi != 0", "Error opening file");
    // Opening with "w" would empty the source if both paths lead to one file. The null pointer
    // makes the next check throw instead.
    OwnedFile to(isSameFile(from.get(), destination) ? nullptr : fopen(destination, L"wbe"));
    QUORVEL_ENFORCE(IOError, to, "fo != 0", "Error opening file");

    char buffer[65536];
    while (std::size_t const count = std::fread(buffer, 1, sizeof buffer, from.get()))
        QUORVEL_ENFORCE(
            IOError, std::fwrite(buffer, 1, count, to.get()) == count, "writeResult >= 0", "Error writing file");
    // fread returns 0 at the end and on errors alike, so only this tells a full copy from a broken
    // one.
    QUORVEL_ENFORCE(IOError, !std::ferror(from.get()), "readResult >= 0", "Error reading file");
    // Buffered bytes may be written only on closing, so a full disk can show up here. release()
    // keeps the deleter from closing the file again.
    QUORVEL_ENFORCE(IOError, std::fclose(to.release()) == 0, "writeResult >= 0", "Error writing file");
}

std::wstring tempDir()
{
    std::wstring directory;
    // The first variable that is set wins: with TEMP and TMPDIR set, TEMP is used.
    for (auto const* name : {L"TMP", L"TEMP", L"TMPDIR"}) {
        if (getenv(name, directory))
            return directory;
    }
    return L"/tmp";
}

bool tempDir(std::wstring& directory)
{
    directory = tempDir();
    return true;
}

} // namespace Quorvel::Platform
