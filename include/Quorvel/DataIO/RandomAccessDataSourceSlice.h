#pragma once

#include <Quorvel/DataIO/RandomAccess.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>

namespace Quorvel::DataIO {

/// RandomAccessDataSourceSlice is a window on a source, with positions that count from its start. The source must
/// outlive it; the window uses the position of the source and does not move it at first, so `seek(0)` before reading.
class RandomAccessDataSourceSlice : public RandomAccessDataSource {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// The window covers the bytes [begin, end) of the source, which may end before.
    RandomAccessDataSourceSlice(RandomAccessDataSource& source, std::uint64_t begin, std::uint64_t end)
        : source_(source),
          begin_(begin),
          end_(end)
    {
    }

    std::uint64_t absoluteOffset() const override { return source_.absoluteOffset() - begin_; }
    bool endOfStream() const override { return windowLeft() == 0 || source_.endOfStream(); }
    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override;
    std::uint64_t skip(std::uint64_t size) override;
    std::uint64_t remaining() const override;
    void discard() override { source_.seek(end_); }
    std::uint64_t seek(std::uint64_t absolutePosition) override;

private:
    std::uint64_t windowLeft() const;

    RandomAccessDataSource& source_;
    std::uint64_t begin_;
    std::uint64_t end_;
};

} // namespace Quorvel::DataIO
