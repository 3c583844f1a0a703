#pragma once

#include <Quorvel/DataIO/File/FileOpenMode.h>

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <string>

/// These functions work on files by their wide paths. Where nothing else is said a failure shows in the result. A path
/// that is no Unicode text throws std::range_error.
namespace Quorvel::Platform {

/// Returns the system's text for the last call that failed.
std::wstring lastErrorMessage();

/// Returns null when the file cannot be opened. Child processes do not inherit it.
std::FILE* fopen(wchar_t const* path, DataIO::File::FileOpenMode mode);
/// Does the same, but leaves it to the mode text whether child processes inherit the file.
std::FILE* fopen(wchar_t const* path, wchar_t const* mode);
bool fclose(std::FILE* file);
bool fflush(std::FILE* file);
/// Returns the position, or -1.
std::int64_t ftell(std::FILE* file);
bool fileSeek(std::FILE* file, std::int64_t position);
/// Returns the number of bytes read, fewer at the end; throws IOError when the medium fails.
std::uint64_t fread(std::FILE* file, void* destination, std::uint64_t count);
/// Returns the number of bytes written, fewer after a failure.
std::uint64_t fwrite(std::FILE* file, void const* source, std::uint64_t count);
bool setvbuf(std::FILE* file, char* buffer, int mode, std::size_t size);
std::int64_t getFileSize(std::FILE* file);

/// Opens an existing file and returns its descriptor, which child processes do not inherit, or throws IOError. The
/// first flag means nothing.
int open(wchar_t const* path, bool, bool readOnly);
/// Returns 0 when the file is closed.
int close(int descriptor);
/// Returns the number of bytes read, 0 at the end, or throws IOError.
std::int64_t read(int descriptor, void* destination, std::uint32_t count);
bool fileSeek(int descriptor, std::int64_t position);
/// Throws IOError when the system cannot tell.
std::int64_t getFileSize(int descriptor);

bool unlink(wchar_t const* path);
/// Throws IOError when the copy is not complete.
void copyFile(wchar_t const* source, wchar_t const* destination);

/// Returns the directory that TMP, TEMP or TMPDIR names, else "/tmp".
std::wstring tempDir();
/// Stores that directory in `directory` and always returns true.
bool tempDir(std::wstring& directory);

} // namespace Quorvel::Platform
