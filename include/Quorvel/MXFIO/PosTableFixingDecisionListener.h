#pragma once

#include <cstdint>

namespace Quorvel::IndexTables {
class IndexTableSegmentWithGOPInfo;
}

namespace Quorvel::MXFIO {

/// PosTable values are fractions of an edit unit, but some writers store seconds. A host implements this to decide how
/// values are read that are small enough to be seconds.
class PosTableFixingDecisionListener {
public:
    virtual ~PosTableFixingDecisionListener() = default;

    /// This is asked at most once for each element, whose track number comes without its element count. True takes
    /// the element's values as seconds.
    virtual bool shouldFixPosTable(
        std::uint32_t trackNumber, IndexTables::IndexTableSegmentWithGOPInfo const& segment) = 0;
};

} // namespace Quorvel::MXFIO
