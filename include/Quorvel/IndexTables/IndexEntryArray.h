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
        : IndexEntryArray(value, value, sliceCount, posTableCount)
    {
    }
    /// Reads the array of an item, at which the set stands. An array of more than 65,535 bytes may go on behind the end
    /// of its item, since its writer could not state its length.
    IndexEntryArray(KLV::Value const& item, KLV::Value& set, std::uint8_t sliceCount, std::uint8_t posTableCount)
        : IndexTableSegmentCommonArray(item, set, sliceCount, posTableCount)
    {
    }
};

} // namespace Quorvel::IndexTables
