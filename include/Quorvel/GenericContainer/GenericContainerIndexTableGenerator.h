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

    // The index entries get this many PosTable values and slice offsets.
    virtual unsigned char posTableCount() const = 0;
    virtual unsigned char sliceCount() const = 0;
    /// Takes the entry of the next edit unit. `vbeByteCount` is the size of its last element if that varies, or 0.
    virtual void writeIndexEntry(IndexTables::IndexEntry const& entry, unsigned long long vbeByteCount) = 0;
};

} // namespace Quorvel::GenericContainer
