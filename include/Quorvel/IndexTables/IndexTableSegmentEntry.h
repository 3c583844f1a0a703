#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>

namespace Quorvel::DataIO {
class DataSink;
}

namespace Quorvel::KLV {
class Value;
}

namespace Quorvel::IndexTables {

template <typename Entry>
class IndexTableSegmentCommonArray;

/// An entry of one of the two arrays of an index table segment.
class IndexTableSegmentEntry {
public:
    QUORVEL_CLASS_ALLOCATION;

    virtual ~IndexTableSegmentEntry() = default;

    virtual void serialize(DataIO::DataSink& sink) const = 0;
    /// Returns the number of bytes that `serialize` writes.
    virtual std::uint16_t serializedSize() const = 0;

protected:
    IndexTableSegmentEntry() = default;
    IndexTableSegmentEntry(IndexTableSegmentEntry const&) = default;
    IndexTableSegmentEntry& operator=(IndexTableSegmentEntry const&) = default;
};

} // namespace Quorvel::IndexTables
