#pragma once

#include <Quorvel/IndexTables/DeltaEntry.h>
#include <Quorvel/IndexTables/IndexTableSegmentCommonArray.h>

namespace Quorvel::IndexTables {

extern template class IndexTableSegmentCommonArray<DeltaEntry>;

/// The DeltaEntryArray of an index table segment has an entry for each element of the content package.
class DeltaEntryArray final : public IndexTableSegmentCommonArray<DeltaEntry> {
public:
    DeltaEntryArray() : IndexTableSegmentCommonArray(DeltaEntry::SIZE) {}
    /// Reads the array from the value of its item. Throws InvalidLength when its lengths do not agree.
    explicit DeltaEntryArray(KLV::Value& value) : IndexTableSegmentCommonArray(value, value, 0, 0) {}
};

} // namespace Quorvel::IndexTables
