#pragma once

#include <Quorvel/DataIO/DataSink.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <memory>

namespace Quorvel::DataIO::Memory {

/// MemoryDataSink collects what is written in one piece of memory, at most 4 GiB less one byte; more throws IOError.
class MemoryDataSink : public DataSink {
public:
    QUORVEL_CLASS_ALLOCATION;

    MemoryDataSink() = default;
    /// Reserves room for `capacity` bytes.
    explicit MemoryDataSink(std::uint64_t capacity);

    void write(std::uint8_t const* data, std::uint64_t size) override;
    std::uint64_t absoluteOffset() const override { return size_; }
    /// Returns what was written, null when nothing was. Valid until the next write.
    std::uint8_t const* rawBuffer() const noexcept { return size_ ? bytes_.get() : nullptr; }
    std::uint64_t serializedSize() const noexcept { return size_; }

private:
    struct Free {
        void operator()(std::uint8_t* bytes) const noexcept { Platform::malloc_alloc::deallocate(bytes, 0); }
    };

    void reserve(std::uint64_t capacity);

    std::unique_ptr<std::uint8_t[], Free> bytes_;
    std::uint64_t size_ = 0;
    std::uint64_t capacity_ = 0;
};

} // namespace Quorvel::DataIO::Memory
