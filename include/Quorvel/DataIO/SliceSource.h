#pragma once

#include <Quorvel/Templates/SharedPtr.h>

#include <cstdint>
#include <memory>

namespace Quorvel::DataIO {

class Slice;

/// SliceSource is a stream of slices: views on shared memory blocks, handed over without copying a byte.
class SliceSource {
public:
    virtual ~SliceSource() = default;

    /// Returns the next slice. `size` is only a wish; SliceReader gives exact sizes. At the end, the result is null or
    /// an empty slice, and `endOfStream` is true.
    ///
    /// Any other empty slice says that there is none yet. Readers then ask again at once, and soon throw IOError if
    /// they get nothing else, so the source of a live stream waits in here until it has data. NotEnoughData counts as
    /// the end.
    virtual std::unique_ptr<Slice> read(std::uint64_t size) = 0;
    /// Returns the number of bytes read or skipped so far.
    virtual std::uint64_t absoluteOffset() const = 0;
    virtual bool endOfStream() const = 0;
    /// Passes over up to `size` bytes and returns how many.
    virtual std::uint64_t skip(std::uint64_t size) = 0;
};

class SliceSink {
public:
    virtual ~SliceSink() = default;
    virtual void write(std::unique_ptr<Slice> slice) = 0;
};

/// SliceSourceSwitcher names the next source of a stream that is joined from several.
class SliceSourceSwitcher {
public:
    virtual ~SliceSourceSwitcher() = default;

    /// Returns the source to go on with, or null at the end. It is asked with the number of bytes delivered so far and
    /// the present source, which is null at the start.
    virtual Templates::SharedPtr<SliceSource> timeToSwitch(
        unsigned long long position, Templates::SharedPtr<SliceSource> current) = 0;
};

} // namespace Quorvel::DataIO
