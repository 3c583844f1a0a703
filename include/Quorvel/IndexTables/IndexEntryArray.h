#pragma once

#include <Quorvel/IndexTables/IndexEntry.h>
#include <Quorvel/IndexTables/IndexTableSegmentCommonArray.h>

namespace Quorvel::IndexTables {

extern template class IndexTableSegmentCommonArray<IndexEntry>;

/// The IndexEntryArray of an index table segment has an entry for each edit unit.
class IndexEntryArray final : public IndexTableSegmentCommonArray<IndexEntry> {
public:
    /// Makes an empty array for entries with so many slice offsets and PosTable values.
    IndexEntryArray(std::uint8_t sliceCount, std::uint8_t posTableCount)
        : IndexTableSegmentCommonArray(IndexEntry::sizeFor(sliceCount, posTableCount))
    {
    }
    /// Reads the array from the value of its item. Throws InvalidLength when its lengths do not agree.
    IndexEntryArray(KLV::Value& value, std::uint8_t sliceCount, std::uint8_t posTableCount)
        : IndexTableSegmentCommonArray(value, sliceCount, posTableCount)
    {
    }
};

} // namespace Quorvel::IndexTables
