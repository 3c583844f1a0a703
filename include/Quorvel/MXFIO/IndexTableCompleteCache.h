#pragma once

#include <Quorvel/MXFIO/IndexTableCache.h>

#include <map>

namespace Quorvel::MXFIO {

/// This cache never forgets a segment.
class IndexTableCompleteCache final : public IndexTableCache {
public:
    IndexTableCompleteCache(std::uint32_t indexSID, std::uint32_t bodySID) : indexSID_(indexSID), bodySID_(bodySID) {}

    SharedIndexSegment indexSegment(long long editUnit) override;
    SharedIndexSegment lastAvailableSegment() override { return last_; }
    /// Drops a segment that covers the same edit units as one before it, or that puts the same first edit unit
    /// elsewhere. Throws InvalidID for one with other SIDs.
    void cache(SharedIndexSegment segment) override;

private:
    SharedIndexSegment findBounded(long long editUnit) const;
    SharedIndexSegment findEndless(long long editUnit) const;

    std::uint32_t indexSID_;
    std::uint32_t bodySID_;
    // The key of both maps is the IndexStartPosition.
    std::multimap<long long, SharedIndexSegment> bounded_;
    std::map<long long, SharedIndexSegment> endless_;
    Templates::Int128 longestBounded_ = 0; // No segment that starts further back than this reaches an edit unit.
    SharedIndexSegment last_;
};

} // namespace Quorvel::MXFIO
