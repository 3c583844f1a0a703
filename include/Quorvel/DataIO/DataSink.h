#pragma once

#include <cstdint>

namespace Quorvel::DataIO {

/// DataSink is a stream of bytes to write to.
class DataSink {
public:
    virtual ~DataSink() = default;

    /// Stores all the bytes, or throws and has taken none. Whoever repeats a call that has failed gives them again.
    virtual void write(std::uint8_t const* data, std::uint64_t size) = 0;
    /// Returns the position at which the next byte will be stored.
    virtual std::uint64_t absoluteOffset() const = 0;
};

} // namespace Quorvel::DataIO
