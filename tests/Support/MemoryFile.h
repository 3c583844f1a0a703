#pragma once

#include <Quorvel/DataIO/RandomAccess.h>

#include <algorithm>
#include <string>

namespace Quorvel::Tests {

/// A sink in memory that can be rewritten as a file can.
class MemoryFile : public DataIO::RandomAccessDataSink {
public:
    void write(std::uint8_t const* data, std::uint64_t size) override
    {
        bytes.replace(position_, size, reinterpret_cast<char const*>(data), size);
        position_ += size;
    }
    std::uint64_t absoluteOffset() const override { return position_; }
    std::uint64_t seek(std::uint64_t position) override
    {
        return position_ = std::min<std::uint64_t>(position, bytes.size());
    }

    std::string bytes;

private:
    std::uint64_t position_ = 0;
};

} // namespace Quorvel::Tests
