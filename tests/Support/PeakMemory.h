#pragma once

#include <fstream>

#include <malloc.h>
#include <sys/resource.h>

namespace Quorvel::Tests {

/// How many MiB the process takes at most during an action, beyond what it takes before.
template <typename Action>
long peakMemoryOf(Action action)
{
    auto const peak = [] {
        rusage usage{};
        getrusage(RUSAGE_SELF, &usage);
        return usage.ru_maxrss / 1024;
    };
    malloc_trim(0);                              // gives back what earlier tests have freed
    std::ofstream("/proc/self/clear_refs") << 5; // makes the system forget the earlier peak
    long const before = peak();
    action();
    return peak() - before;
}

} // namespace Quorvel::Tests
