#include "Streams.h"

namespace Quorvel::Tests {

std::string startCode(int value) { return {0, 0, 1, static_cast<char>(value)}; }

std::vector<int> flagsOf(Analysis const& analysis)
{
    std::vector<int> flags;
    for (auto const& unit : analysis.units)
        flags.push_back(unit.index.flags);
    return flags;
}

} // namespace Quorvel::Tests
