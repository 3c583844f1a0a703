#pragma once

#include <cstdint>

namespace Quorvel::DataIO {

/// StreamingDataSource is what a host implements beside DataSource for a source that still grows. Where the library
/// needs an exact number of bytes from such a source it waits for them instead of failing at the present end.
///
/// Until `complete()` returns true, `endOfStream()` of the source returns false, also where no byte is left. Otherwise
/// the library takes the present end for the last one, and the rest of the stream is lost without an exception.
class StreamingDataSource {
public:
    virtual ~StreamingDataSource() = default;

    /// Returns true, with the length of the whole stream in `size`, once that is known.
    virtual bool finalSize(std::uint64_t& size) = 0;
    /// Returns true once the stream grows no further.
    virtual bool complete() = 0;
};

} // namespace Quorvel::DataIO
