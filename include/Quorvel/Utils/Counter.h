#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>

namespace Quorvel::Utils {

/// Counter counts from 0. The named counters are process-wide; use them while holding the initializer's singleton
/// mutex.
class Counter {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Returns the counter of that name, made at the first request and alive until the process ends.
    static Counter* counter(char const* name);

    /// Returns the count and then adds 1.
    std::uint32_t next() { return count_++; }
    void reset() { count_ = 0; }

private:
    std::uint32_t count_ = 0;
};

} // namespace Quorvel::Utils
