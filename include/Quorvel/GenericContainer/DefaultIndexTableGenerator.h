#pragma once

#include <Quorvel/GenericContainer/GenericContainerIndexTableGenerator.h>
#include <Quorvel/Templates/SharedPtr.h>

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

namespace Quorvel::IndexTables {
class IndexTableSegment;
}

namespace Quorvel::GenericContainer {

/// The index table generator that every container starts with. Content packages of one size get a single segment. All
/// others get an index entry each, in segments that end with a partition or when they are full.
///
/// The first operation that needs a segment makes it. That throws InvalidState without `setupIndexSegments`,
/// NotImplemented for more than one clip-wrapped element, and InvalidValue for more slices or PosTable values than a
/// delta entry can number.
class DefaultIndexTableGenerator : public GenericContainerIndexTableGenerator {
public:
    QUORVEL_CLASS_ALLOCATION;

    using SegmentList = std::vector<Templates::SharedPtr<IndexTables::IndexTableSegment>>;

    void indexSID(unsigned int indexSID) override { indexSID_ = indexSID; }
    void bodySID(unsigned int bodySID) override { bodySID_ = bodySID; }
    void indexStrategies(MXFIO::IndexTableGeneration headerAndBody, MXFIO::IndexTableGeneration footer,
        MXFIO::IndexTableSegmentType type) override;
    void serializeVBEByteCountIfApplicable(bool serialize) override { serializeVBEByteCount_ = serialize; }
    /// Throws InvalidState when it is called again.
    void setupIndexSegments(IndexSegmentInfo const& info) override;

    MXFIO::IndexTableSegmentType indexSegmentType() const override { return type_; }
    bool indexesAfterEndOfEssence() const override;
    unsigned char posTableCount() const override;
    unsigned char sliceCount() const override;
    /// Tells whether no partition is to get an index table.
    bool noIndex() const;

    void currentContentInfo(unsigned long long position, unsigned long long byteCount) override;
    void writeIndexEntry(IndexTables::IndexEntry const& entry, unsigned long long vbeByteCount) override;
    void updateIndex() override;
    /// Tells whether the next entry needs a new segment, because the current one exceeds 64,512 bytes.
    virtual bool isCurrentFull() const;

    unsigned long long rawIndexByteCount(bool footer) const override;
    void writeIndexSegments(bool footer, DataIO::DataSink& sink) override;
    /// Writes one segment; `writeIndexSegments` calls it for each.
    virtual void writeIndexSegment(IndexTables::IndexTableSegment& segment, DataIO::DataSink& sink);
    /// With false, all segments that the generator still has count as not yet written.
    virtual void setAnySerialized(bool anySerialized) { anySerialized_ = anySerialized; }

    SegmentList::const_iterator beginOfSegmentList() const { return segments().begin(); }
    SegmentList::const_iterator endOfSegmentList() const { return segments().end(); }
    std::size_t sizeOfSegmentList() const { return segments().size(); }

private:
    bool hasIndexEntries() const;
    SegmentList const& segments() const;
    SegmentList::value_type newSegment() const;
    void dropWrittenSegments();
    std::span<SegmentList::value_type const> dueSegments(bool footer) const;

    std::optional<IndexSegmentInfo> info_;
    unsigned int indexSID_ = 0;
    unsigned int bodySID_ = 0;
    MXFIO::IndexTableGeneration bodyGeneration_ = MXFIO::INDEX_NONE;
    MXFIO::IndexTableGeneration footerGeneration_ = MXFIO::INDEX_NONE;
    MXFIO::IndexTableSegmentType type_ = MXFIO::SEGMENT_CBE_SINGLE_ELEMENT;
    bool serializeVBEByteCount_ = false;

    unsigned long long position_ = 0;
    mutable SegmentList segments_;    // The first segment is made on demand. Only the last one can be without entries.
    std::size_t serializedCount_ = 0; // So many segments at the front have been written.
    bool anySerialized_ = false;
};

} // namespace Quorvel::GenericContainer
