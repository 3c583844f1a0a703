#pragma once

#include <Quorvel/IndexTables/GOPInfo.h>
#include <Quorvel/IndexTables/IndexTableSegment.h>

namespace Quorvel::IndexTables {

/// This is an index table segment that has been read, with what its entries tell about groups of pictures (GOP).
///
/// The GOP information is derived state: the two const functions that complete it take no lock.
class IndexTableSegmentWithGOPInfo : public IndexTableSegment {
public:
    IndexTableSegmentWithGOPInfo(KLV::Packet& packet, IndexTableSegmentListener* listener);

    /// Throws IndexOutOfBounds for an entry that is not there.
    GOPInfo const* gopInfo(std::uint32_t index) const { return &record(index); }
    /// Returns the GOPs by their index. Entries before the first key frame are a GOP of their own.
    std::map<int, GOPStructuralInfo> const& gopIndex2SizeMap() const { return gops_; }

    /// Completes the GOP information of this segment and its neighbours, either of which may be null, across their
    /// borders. Throws InvalidIndexSegment when the segments are not consecutive, and NotImplemented when the earlier
    /// segment of a border ends more than 127 entries behind its last key frame or has none.
    void updateMissingInfo(
        IndexTableSegmentWithGOPInfo const* previous, IndexTableSegmentWithGOPInfo const* next) const;
    /// Estimates the `displayGopPosition` of an entry when there is no neighbour, as if the edit unit were displayed
    /// right behind the end of `segment`.
    void updateMissingIndex(std::uint32_t index, IndexTableSegmentWithGOPInfo const* segment) const;

private:
    void buildGOPInfo();
    GOPInfo& record(std::uint32_t index) const;
    int entryCount() const { return static_cast<int>(gopInfoVector_.size()); }
    /// Returns the index of the entry to which the TemporalOffset of entry `index` leads. It may lie outside.
    int storedIndex(int index) const { return index + indexEntry(static_cast<std::uint32_t>(index)).temporalOffset(); }
    bool hasEntryForEachEditUnit() const;
    bool isFollowedBy(IndexTableSegmentWithGOPInfo const& next) const;

    void completeBorderTo(IndexTableSegmentWithGOPInfo const& next) const;
    void carryLastGOPInto(IndexTableSegmentWithGOPInfo const& next, int lastPosition) const;
    void continueLastGOPOf(IndexTableSegmentWithGOPInfo const& previous, int lastPosition) const;

    mutable std::vector<GOPInfo> gopInfoVector_;
    mutable std::map<int, GOPStructuralInfo> gops_;
    int gopCount_ = 0; // The GOPs of the previous segment that `gops_` gains do not count.
    int firstKeyFrameIndex_ = -1;
};

} // namespace Quorvel::IndexTables
