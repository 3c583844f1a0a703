#pragma once

#include <Quorvel/IndexTables/IndexTableSegment.h>

#include <map>
#include <memory>

namespace Quorvel::IndexTables {

/// An index table owns the segments of one IndexSID, for hosts that gather segments themselves.
class IndexTable {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// The segments are ordered by IndexStartPosition, and those with the same one as they were added.
    using Segments = std::multimap<long long, std::unique_ptr<IndexTableSegment>>;

    IndexTable(std::uint32_t indexSID, std::uint32_t bodySID) : indexSID_(indexSID), bodySID_(bodySID) {}
    virtual ~IndexTable() = default;

    std::uint32_t indexSID() const { return indexSID_; }
    std::uint32_t bodySID() const { return bodySID_; }
    std::size_t size() const { return segments_.size(); }

    /// Throws InvalidID for a segment with other SIDs. Without `allowDuplicates` the segment is dropped when the table
    /// has one with the same start and duration.
    void add(std::unique_ptr<IndexTableSegment> segment, bool allowDuplicates);
    /// Returns the last segment that covers the edit unit, or null.
    IndexTableSegment const* find(long long editUnit) const;

    Segments::const_iterator segmentIteratorBegin() const { return segments_.begin(); }
    Segments::const_iterator segmentIteratorEnd() const { return segments_.end(); }

private:
    std::uint32_t indexSID_;
    std::uint32_t bodySID_;
    Segments segments_;
};

} // namespace Quorvel::IndexTables
