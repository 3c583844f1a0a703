#pragma once

#include <Quorvel/DataIO/DataSink.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <vector>

namespace Quorvel::DataIO::Memory {

/// Collects what is written in one piece of memory, at most 4 GiB less one byte; more throws IOError.
class MemoryDataSink : public DataSink {
public:
    QUORVEL_CLASS_ALLOCATION;

    MemoryDataSink() = default;
    /// Reserves room for `capacity` bytes.
    explicit MemoryDataSink(std::uint64_t capacity);

    void write(std::uint8_t const* data, std::uint64_t size) override;
    std::uint64_t absoluteOffset() const override { return bytes_.size(); }
    /// What was written, null when nothing was. Valid until the next write.
    std::uint8_t const* rawBuffer() const noexcept { return bytes_.empty() ? nullptr : bytes_.data(); }
    std::uint64_t serializedSize() const noexcept { return bytes_.size(); }

private:
    std::vector<std::uint8_t> bytes_;
};

} // namespace Quorvel::DataIO::Memory
