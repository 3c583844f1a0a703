#pragma once

#include <Quorvel/DataIO/DataSink.h>
#include <Quorvel/DataIO/DataSource.h>

namespace Quorvel::DataIO {

class RandomAccessible {
public:
    virtual ~RandomAccessible() = default;

    /// Moves to a position, at most to the end, and returns the position reached.
    virtual std::uint64_t seek(std::uint64_t absolutePosition) = 0;
};

class RandomAccessDataSource : public virtual BoundedDataSource, public virtual RandomAccessible {};

/// RandomAccessDataSink is a sink that can seek. What is written after a seek replaces the bytes there.
class RandomAccessDataSink : public virtual DataSink, public virtual RandomAccessible {};

} // namespace Quorvel::DataIO
