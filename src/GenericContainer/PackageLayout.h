#pragma once

#include <Quorvel/GenericContainer/IndexSegmentInfo.h>
#include <Quorvel/MXFIO/IndexTableGenerator.h>

#include <cstdint>
#include <optional>
#include <vector>

namespace Quorvel::GenericContainer {

/// Tells whether segments of that type have an index entry for each edit unit.
constexpr bool isVariableSize(MXFIO::IndexTableSegmentType type) { return type >= MXFIO::SEGMENT_VBE; }

/// Returns the type that an automatic one stands for with these content packages, and any other type as it is.
MXFIO::IndexTableSegmentType resolvedType(MXFIO::IndexTableSegmentType type, IndexSegmentInfo const& info);

/// Says where an index table finds each element of a content package. The generator makes its delta entries from this,
/// and the worker records an offset wherever it says that a slice starts, so the two cannot disagree.
class PackageLayout {
public:
    /// The place of a key, as a delta entry gives it.
    struct Place {
        unsigned int slice = 0;
        std::uint64_t delta = 0;
        bool startsSlice = false;
    };

    struct Element {
        Place place;
        /// This is the place of the fill item behind the element, if that has a delta entry.
        std::optional<Place> fill;
        /// -1 marks a reordered element. A value above 0 is the number of the element's PosTable value.
        int posTableIndex = 0;

        /// Returns the distance from the element's key to that of its fill item, if the delta entries fix it.
        std::optional<std::uint64_t> fixedFillDelta() const
        {
            return fill && !fill->startsSlice ? std::optional(fill->delta - place.delta) : std::nullopt;
        }
    };

    PackageLayout(IndexSegmentInfo const& info, MXFIO::IndexTableSegmentType type);

    MXFIO::IndexTableSegmentType type() const { return type_; }
    std::vector<Element> const& elements() const { return elements_; }
    /// Returns the number of slice offsets in an index entry, which is 0 for a type without index entries.
    unsigned int sliceCount() const { return isVariableSize(type_) ? next_.slice : 0; }
    unsigned int posTableCount() const { return posTableCount_; }
    /// Returns the size of every content package, or 0 when it varies.
    std::uint64_t editUnitByteCount() const { return editUnitByteCount_; }

private:
    using ElementData = IndexSegmentInfo::IndexEntryData;

    void add(ElementData const& data, unsigned int paddedSize);
    int takePosTableIndex(ElementData const& data);
    std::optional<Place> placeFill(ElementData const& data);
    Place takePlace();

    MXFIO::IndexTableSegmentType type_;
    std::vector<Element> elements_;
    unsigned int posTableCount_ = 0;
    std::uint64_t editUnitByteCount_ = 0;

    Place next_; // The next key goes here; if it starts a slice, that is not yet counted.
    std::uint64_t packageSize_ = 0;
    std::uint64_t itemSize_ = 0;
    bool itemSizeIsFixed_ = true;
};

} // namespace Quorvel::GenericContainer
