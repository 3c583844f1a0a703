#pragma once

#include <Quorvel/DataIO/File/FileOpenMode.h>

#include <cstdint>
#include <cstdio>
#include <memory>
#include <span>

namespace Quorvel::DataIO::File {

/// FileImpl is the open file behind the file streams, which buffer its bytes themselves: the system's stream drops what
/// it holds when the disk is full, so that a writer who frees space and goes on would leave a hole.
class FileImpl {
public:
    /// Throws IOError when the file cannot be opened, and std::range_error for a path that is no Unicode text.
    FileImpl(wchar_t const* path, FileOpenMode mode);

    std::uint64_t size() const;
    /// Reads from a position on and returns how many bytes there were; throws IOError when there were none.
    std::uint64_t read(std::uint64_t position, std::uint8_t* buffer, std::uint64_t size);
    /// Writes the two pieces one behind the other, with one call of the system. Returns false, with the system's reason
    /// as the last error, when not all bytes were written. A file is either read or written.
    bool write(
        std::uint64_t position, std::span<std::uint8_t const> first, std::span<std::uint8_t const> second) noexcept;
    /// Returns another descriptor of the open file, which child processes do not inherit, or -1 when none is free.
    int duplicate() const noexcept;
    bool isOnNFS() const noexcept;

    /// Returns the bytes to buffer for a host that asks for `bufferSize`: a negative number leaves it to the system.
    static std::size_t bufferSize(int bufferSize) noexcept
    {
        return bufferSize < 0 ? BUFSIZ : static_cast<std::size_t>(bufferSize);
    }

private:
    struct Close {
        void operator()(std::FILE* file) const noexcept;
    };

    static constexpr std::uint64_t UNKNOWN = ~std::uint64_t{0};

    std::unique_ptr<std::FILE, Close> file_;
    std::uint64_t position_ = 0; // the system's; UNKNOWN after a failure
};

} // namespace Quorvel::DataIO::File
