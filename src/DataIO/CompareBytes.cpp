#include <Quorvel/DataIO/CompareBytes.h>

#include <Quorvel/DataIO/Slice.h>

#include <algorithm>
#include <cstdint>
#include <span>

namespace Quorvel::DataIO {

bool haveSameBytes(Chain const& left, Chain const& right)
{
    if (left.size() != right.size())
        return false;
    auto const leftBytes = left.makeSlice(0, left.size());
    auto const rightBytes = right.makeSlice(0, right.size());
    return std::equal(leftBytes->data(), leftBytes->data() + leftBytes->size(), rightBytes->data());
}

bool isAllZero(Chain const& bytes)
{
    return std::all_of(bytes.begin(), bytes.end(), [](Slice const* slice) {
        // A loop without an early exit becomes vector code, and encoders of a constant bit rate write much stuffing.
        std::uint8_t bits = 0;
        for (std::uint8_t const byte : std::span(slice->data(), slice->size()))
            bits |= byte;
        return bits == 0;
    });
}

} // namespace Quorvel::DataIO
