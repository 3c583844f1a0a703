#pragma once

#include <Quorvel/DataIO/File/FileImpl.h>
#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <vector>

namespace Quorvel::DataIO::File {

/// FileDataSink writes a file. A failure throws IOError and leaves the position as it was; what was written before is
/// kept, so that the caller may free space on the disk and go on. An open sink takes two file descriptors.
///
/// Only a file server may lose bytes that it had taken. The file must then be written anew, and every later call fails.
/// On NFS this is so as soon as a write is refused for lack of space, since that may be said of earlier bytes.
///
/// Destroying the sink writes what is still buffered but cannot report a failure: call `flush()` after the last write
/// and look at its result.
class FileDataSink : public RandomAccessDataSink {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Creates or empties the file, or with `append` goes on behind the bytes of a file that must exist. Buffers
    /// `bufferSize` bytes; 0 for none, -1 for the system's usual number. Essence is written fastest with 64 or 128 KiB.
    /// A path that is no Unicode text throws std::range_error.
    FileDataSink(wchar_t const* path, bool append, int bufferSize);
    FileDataSink(FileDataSink const&) = delete;
    FileDataSink& operator=(FileDataSink const&) = delete;
    ~FileDataSink() override;

    void write(std::uint8_t const* data, std::uint64_t size) override;
    std::uint64_t absoluteOffset() const override { return position_; }
    std::uint64_t seek(std::uint64_t absolutePosition) override;
    /// Hands all that was written to the system, and learns from it whether all is kept. Returns false when the system
    /// refuses some of it or a file server has lost some. This closes a second descriptor of the file, so the process
    /// loses the record locks of `fcntl` that it holds on the file.
    bool flush() noexcept;

private:
    friend void writeOutIfFile(DataSink& sink);

    /// Writes what is pending and `more` behind it.
    bool writeOut(std::span<std::uint8_t const> more) noexcept;
    /// Leaves the reason as the last error.
    bool isLost() const noexcept;
    bool isKept() noexcept;

    FileImpl file_;
    std::uint64_t length_;
    std::uint64_t position_;
    std::size_t capacity_;
    std::vector<std::uint8_t> pending_; // the bytes before position_ that are not yet in the file
    int spareDescriptor_;               // of the same file, or -1
    int lossReason_ = 0;                // the system's error number once written bytes are lost
};

} // namespace Quorvel::DataIO::File
