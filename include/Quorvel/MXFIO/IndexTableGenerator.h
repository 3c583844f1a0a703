#pragma once

#include <cstdint>

namespace Quorvel::DataIO {
class DataSink;
}

namespace Quorvel::MXFIO {

/// Says which index table segments a partition gets.
enum IndexTableGeneration : std::uint32_t {
    INDEX_NONE = 0,
    /// The partition gets the segments that no earlier partition has.
    INDEX_NEW_SEGMENTS = 1,
    /// The partition gets all segments so far.
    INDEX_ALL_SEGMENTS = 2,
    /// The partition gets all segments so far, but a footer gets them only when the edit units vary in size.
    INDEX_ALL_SEGMENTS_IF_VBE = 3,
};

/// The form of the index table segments of an essence container. CBE stands for a constant and VBE for a variable
/// number of bytes per edit unit. The extended forms index the fill items too. A CBE form that is forced on edit units
/// of varying size has an EditUnitByteCount of 0, and so helps no reader to seek.
enum IndexTableSegmentType : std::uint32_t {
    /// One segment has an EditUnitByteCount and nothing else.
    SEGMENT_CBE_SINGLE_ELEMENT = 0,
    /// One segment has an EditUnitByteCount and delta entries.
    SEGMENT_CBE = 1,
    SEGMENT_CBE_EXTENDED = 2,
    /// The segments have delta entries, and an index entry for each edit unit.
    SEGMENT_VBE = 3,
    SEGMENT_VBE_EXTENDED = 4,
    /// The generator chooses the simplest form without fill items that describes the essence.
    SEGMENT_AUTOMATIC = 5,
    /// The generator chooses between the two extended forms.
    SEGMENT_AUTOMATIC_EXTENDED = 6,
};

/// Builds the index table segments of one essence container, and writes them where the partition writer asks for them.
/// In all operations `footer` is true for the footer partition, and false for the header and the body partitions.
class IndexTableGenerator {
public:
    virtual ~IndexTableGenerator() = default;

    /// Closes the current segment and starts the next one.
    virtual void updateIndex() = 0;
    /// Returns the number of bytes that `writeIndexSegments` would write now.
    virtual unsigned long long rawIndexByteCount(bool footer) const = 0;
    /// Writes the segments that are due, without fill.
    virtual void writeIndexSegments(bool footer, DataIO::DataSink& sink) = 0;

    // The partition writer calls these three once, before anything else.
    virtual void indexSID(unsigned int indexSID) = 0;
    virtual void bodySID(unsigned int bodySID) = 0;
    virtual void indexStrategies(
        IndexTableGeneration headerAndBody, IndexTableGeneration footer, IndexTableSegmentType type) = 0;

    /// Returns the form in use, which is never one of the automatic ones once the essence is known.
    virtual IndexTableSegmentType indexSegmentType() const = 0;
    /// Tells whether segments are to be written behind the last essence.
    virtual bool indexesAfterEndOfEssence() const = 0;
    /// Says whether segments with index entries carry the property VBEByteCount.
    virtual void serializeVBEByteCountIfApplicable(bool serialize) = 0;
};

} // namespace Quorvel::MXFIO
