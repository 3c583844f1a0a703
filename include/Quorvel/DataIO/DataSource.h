#pragma once

#include <cstdint>

namespace Quorvel::DataIO {

/// DataSource is a stream of bytes to read from. The end of the data is never an error: counts come back short instead.
/// A source that fails throws IOError or an exception of the host's own. NotEnoughData would pass for the end of the
/// data. One that cannot seek then throws at every later call. Otherwise the lost bytes may go unnoticed.
class DataSource {
public:
    virtual ~DataSource() = default;

    /// Returns the position of the next byte, counted from the origin of the source.
    virtual std::uint64_t absoluteOffset() const = 0;
    virtual bool endOfStream() const = 0;
    /// Copies up to `size` bytes and returns how many. The library's sources return fewer only when the data ends
    /// sooner. Those of a host may do so anywhere, and return 0 only at the end.
    virtual std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) = 0;
    /// Passes over up to `size` bytes and returns how many.
    virtual std::uint64_t skip(std::uint64_t size) = 0;
};

/// BoundedDataSource is a source that knows where it ends.
class BoundedDataSource : public DataSource {
public:
    virtual std::uint64_t remaining() const = 0;
    /// Passes over everything that remains.
    virtual void discard() = 0;
};

} // namespace Quorvel::DataIO
