#pragma once

#include <algorithm>
#include <cstddef>

namespace Quorvel::MXFIO {

/// This is what one item of an ordered list says about the place of what is searched.
enum class Whereabouts { HERE, EARLIER, LATER, NO_IDEA };

/// Searches the items from `low` up to, but not including, `high`, where looking at an item costs a read of the file.
/// It probes the guess, then its neighbour, and then bisects. Items that have no idea are stepped over. Returns true
/// as soon as a probe says HERE.
template <typename Probe>
bool guessThenBisect(std::size_t low, std::size_t high, std::size_t guess, Probe probe)
{
    for (int attempt = 0; low < high; ++attempt) {
        std::size_t const first = attempt < 2 ? std::clamp(guess, low, high - 1) : low + (high - low) / 2;
        std::size_t item = first;
        Whereabouts answer = probe(item);
        while (answer == Whereabouts::NO_IDEA && item + 1 < high)
            answer = probe(++item);

        if (answer == Whereabouts::HERE)
            return true;
        if (answer == Whereabouts::LATER)
            low = item + 1;
        else
            high = first;
    }
    return false;
}

/// Tells where an edit unit is, seen from a partition that does not index it and whose first edit unit is given, or -1.
inline Whereabouts seenFrom(long long firstEditUnit, long long editUnit)
{
    if (firstEditUnit < 0)
        return Whereabouts::NO_IDEA;
    return editUnit < firstEditUnit ? Whereabouts::EARLIER : Whereabouts::LATER;
}

} // namespace Quorvel::MXFIO
