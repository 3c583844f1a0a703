#pragma once

#include <cstdint>
#include <limits>
#include <map>

namespace Quorvel::IndexTables {

/// This describes one group of pictures (GOP) of an index table segment.
struct GOPStructuralInfo {
    /// The GOP has this many index entries.
    std::uint32_t size = 0;
    /// A GOP is closed when none of its pictures has a key frame that lies before the GOP.
    bool closed = true;
};

/// This tells where the edit unit of one index entry stands in its group of pictures (GOP).
struct GOPInfo {
    static constexpr int UNSET_INDEX = std::numeric_limits<int>::min();

    /// The edit unit is stored this many edit units behind the key frame of its GOP. A negative number is unset.
    signed char gopPosition = -1;
    /// This is the `gopPosition` of the entry whose TemporalOffset leads to this one. A negative number is unset.
    signed char displayGopPosition = -1;
    /// The edit unit is stored in this GOP of its segment.
    int gopIndex = UNSET_INDEX;
    /// The edit unit is displayed in this GOP. The GOPs of the previous segment have negative numbers.
    int displayGopIndex = UNSET_INDEX;

    /// Returns by how many edit units the GOP in which the edit unit is stored starts after the one in which it is
    /// displayed, or 0 when one of them is unknown.
    int gopGap(std::map<int, GOPStructuralInfo> const& gops) const;
};

} // namespace Quorvel::IndexTables
