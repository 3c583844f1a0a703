#pragma once

#include <Quorvel/GenericContainer/IndexSegmentInfo.h>
#include <Quorvel/MXFIO/IndexTableGenerator.h>

namespace Quorvel::IndexTables {
class IndexEntry;
}

namespace Quorvel::GenericContainer {

/// An index table generator that the container tells about its layout and about each content package.
class GenericContainerIndexTableGenerator : public MXFIO::IndexTableGenerator {
public:
    /// The container calls this once, when it is given the generator.
    virtual void setupIndexSegments(IndexSegmentInfo const& info) = 0;
    /// Says how many edit units and how many bytes of essence have been written.
    virtual void currentContentInfo(unsigned long long position, unsigned long long byteCount) = 0;

    /// Returns the number of PosTable values in an index entry.
    virtual unsigned char posTableCount() const = 0;
    /// Returns the number of slice offsets in an index entry. The container gives them in the order of the package, and
    /// leaves out any further ones.
    ///
    /// A slice starts behind each element that does not always reach equally far: one whose `elementByteCount` is 0,
    /// one that fills up an item with such an element in it, and one with a PosTable value. In the extended segment
    /// types a slice also starts at an indexed fill item, and another behind it, unless the element before the fill
    /// item has a `constantSize`, an `elementByteCount` and no PosTable value.
    virtual unsigned char sliceCount() const = 0;
    /// Takes the entry of the next edit unit. `vbeByteCount` is the size of its last element if that varies, or 0.
    virtual void writeIndexEntry(IndexTables::IndexEntry const& entry, unsigned long long vbeByteCount) = 0;
};

} // namespace Quorvel::GenericContainer
