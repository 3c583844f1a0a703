#include <Quorvel/IndexTables/GOPInfo.h>

#include <algorithm>

namespace Quorvel::IndexTables {

int GOPInfo::gopGap(std::map<int, GOPStructuralInfo> const& gops) const
{
    if (gopIndex == displayGopIndex || gopIndex == UNSET_INDEX || displayGopIndex == UNSET_INDEX)
        return 0;
    auto const earlier = gops.find(std::min(gopIndex, displayGopIndex));
    auto const later = gops.find(std::max(gopIndex, displayGopIndex));
    if (earlier == gops.end() || later == gops.end())
        return 0;

    int gap = 0;
    for (auto gop = earlier; gop != later; ++gop)
        gap += static_cast<int>(gop->second.size);
    return gopIndex > displayGopIndex ? gap : -gap;
}

} // namespace Quorvel::IndexTables
