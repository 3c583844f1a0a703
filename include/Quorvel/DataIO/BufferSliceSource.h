#pragma once

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/DataIO/SliceSource.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <memory>

namespace Quorvel::DataIO {

/// BufferSliceSource is a queue of slices: what one side writes the other reads, in order. Slices that continue each
/// other on one block arrive as one.
class BufferSliceSource : public SliceSource, public SliceSink {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Returns the next slice, whole, or an empty one when the queue is empty, be it still open or not.
    std::unique_ptr<Slice> read(std::uint64_t size) override;
    std::uint64_t absoluteOffset() const override { return position_; }
    /// Returns true once the queue is closed and empty.
    bool endOfStream() const override { return accessible() == 0 && closed(); }
    std::uint64_t skip(std::uint64_t size) override;

    /// Throws IOError after close().
    void write(std::unique_ptr<Slice> slice) override;
    /// Says that no more will be written. What is queued can still be read.
    virtual void close() { closed_ = true; }
    virtual bool closed() const { return closed_; }
    /// Returns the number of bytes that are queued.
    virtual std::uint64_t accessible() const { return queue_.size(); }

private:
    Chain queue_;
    bool closed_ = false;
    std::uint64_t position_ = 0;
};

} // namespace Quorvel::DataIO
