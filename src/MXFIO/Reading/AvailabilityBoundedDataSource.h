#pragma once

#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <algorithm>

namespace Quorvel::MXFIO {

/// This is a view of a source that grows. It ends where the data end just now, so that nobody waits for more.
class AvailabilityBoundedDataSource final : public DataIO::DataSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    explicit AvailabilityBoundedDataSource(DataIO::RandomAccessDataSource& source) : source_(source) {}

    std::uint64_t absoluteOffset() const override { return source_.absoluteOffset(); }
    bool endOfStream() const override { return source_.remaining() == 0; }
    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override
    {
        return source_.read(buffer, std::min(size, source_.remaining()));
    }
    std::uint64_t skip(std::uint64_t size) override { return source_.skip(std::min(size, source_.remaining())); }

private:
    DataIO::RandomAccessDataSource& source_;
};

} // namespace Quorvel::MXFIO
