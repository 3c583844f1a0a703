#pragma once

#include <Quorvel/IndexTables/IndexTableSegmentEntry.h>

namespace Quorvel::IndexTables {

/// A delta entry tells where one element lies inside every edit unit (SMPTE ST 377-1).
class DeltaEntry final : public IndexTableSegmentEntry {
public:
    /// A delta entry takes this many bytes in a file.
    static constexpr std::uint16_t SIZE = 6;

    DeltaEntry(signed char posTableIndex, std::uint8_t slice, std::uint32_t elementDelta)
        : posTableIndex_(posTableIndex),
          slice_(slice),
          elementDelta_(elementDelta)
    {
    }
    /// Reads the entry from the value, and throws InvalidLength when that ends before.
    explicit DeltaEntry(KLV::Value& value);

    /// A PosTableIndex of -1 marks an element that is stored out of display order. One above 0 names the element's
    /// value in the PosTable of each index entry, counted from 1.
    signed char posTableIndex() const { return posTableIndex_; }
    /// Returns the slice of the edit unit that holds the element.
    std::uint8_t slice() const { return slice_; }
    /// Returns the offset of the element in its slice, in bytes.
    std::uint32_t elementDelta() const { return elementDelta_; }

    void serialize(DataIO::DataSink& sink) const override;
    std::uint16_t serializedSize() const override { return SIZE; }

private:
    friend class IndexTableSegmentCommonArray<DeltaEntry>;
    explicit DeltaEntry(std::uint8_t const* bytes);

    signed char posTableIndex_;
    std::uint8_t slice_;
    std::uint32_t elementDelta_;
};

} // namespace Quorvel::IndexTables
