#pragma once

#include <Quorvel/IndexTables/IndexTableSegmentWithGOPInfo.h>
#include <Quorvel/Templates/SharedPtr.h>

namespace Quorvel::MXFIO {

using SharedIndexSegment = Templates::SharedPtr<IndexTables::IndexTableSegmentWithGOPInfo const>;

/// A provider finds the index table segments of one essence container. An empty pointer means that there is none, or
/// none yet.
class IndexTableProvider {
public:
    QUORVEL_CLASS_ALLOCATION;

    virtual ~IndexTableProvider() = default;

    /// Returns the segment that covers the edit unit. A segment without a duration covers its index entries or, when it
    /// has none, every edit unit.
    virtual SharedIndexSegment indexSegment(long long editUnit) = 0;
    /// Returns the segment that ends last, of those that are known.
    virtual SharedIndexSegment lastAvailableSegment() = 0;
};

} // namespace Quorvel::MXFIO
