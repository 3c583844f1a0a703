#pragma once

#include <Quorvel/DataIO/File/FileImpl.h>
#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/Utils/ClassAllocation.h>

namespace Quorvel::DataIO::File {

/// FileDataSource reads a file of the length that it has when it is opened. A failure throws IOError and leaves the
/// position as it was.
class FileDataSource : public RandomAccessDataSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Buffers `bufferSize` bytes; 0 for none, -1 for the system's usual number. A path that is no Unicode text throws
    /// std::range_error.
    FileDataSource(wchar_t const* path, int bufferSize);

    std::uint64_t absoluteOffset() const override { return position_; }
    bool endOfStream() const override { return position_ == length_; }
    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override;
    std::uint64_t skip(std::uint64_t size) override;
    std::uint64_t remaining() const override { return length_ - position_; }
    void discard() override { position_ = length_; }
    std::uint64_t seek(std::uint64_t absolutePosition) override;

private:
    /// Copies what the buffer has of the bytes from a position on, and returns how many.
    std::uint64_t copyBuffered(std::uint64_t position, std::uint8_t* destination, std::uint64_t size) const noexcept;
    /// Reads bytes that are not buffered: small pieces through the buffer, others past it.
    std::uint64_t readFile(std::uint64_t position, std::uint8_t* destination, std::uint64_t size);

    FileImpl file_;
    std::uint64_t length_;
    std::uint64_t position_ = 0;
    std::size_t capacity_;
    std::unique_ptr<std::uint8_t[]> buffer_;
    std::uint64_t bufferStart_ = 0; // in the file
    std::uint64_t buffered_ = 0;
};

} // namespace Quorvel::DataIO::File
