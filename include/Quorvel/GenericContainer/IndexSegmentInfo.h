#pragma once

#include <Quorvel/Templates/Rational.h>
#include <Quorvel/Utils/ClassAllocation.h>

#include <cstdint>
#include <vector>

namespace Quorvel::GenericContainer {

/// Describes the content packages of a container to the generator of its index table. All sizes are in bytes.
class IndexSegmentInfo {
public:
    QUORVEL_CLASS_ALLOCATION;

    enum ContentWrapKind : std::uint32_t { FRAME_WRAPPING = 0, CLIP_WRAPPING = 1 };

    /// Describes one element of the content package.
    struct IndexEntryData {
        /// The element takes this much of every package, with its key, length and fill; 0 means that it varies.
        unsigned int elementByteCount = 0;
        /// No value of the element is larger; 0 means that there is no bound.
        unsigned int boundedSize = 0;
        /// The element's item is padded to this size; 0 stands for the padded size of the package.
        unsigned int itemLimit = 0;
        unsigned int klLength = 0;
        bool temporalDependencies = false;
        bool posTable = false;
        /// A fill item follows the element, and the extended segment types give it a delta entry.
        bool fill = false;
        /// The element is the last of its item, and the fill behind it reaches to the item limit.
        bool itemClosing = false;
        /// Every value of the element has the bounded size.
        bool constantSize = false;
        /// The item limit counts from this element. It also counts from the start of the package, and anew behind each
        /// element that closes an item.
        bool itemOpening = false;
    };

    /// Takes a key and a length of four bytes as the size of key and length.
    IndexSegmentInfo(
        Templates::Rational<int> indexRate, unsigned int paddedSize, ContentWrapKind wrapKind, bool extendedTable);
    IndexSegmentInfo(Templates::Rational<int> indexRate, unsigned int klLength, unsigned int paddedSize,
        ContentWrapKind wrapKind, bool extendedTable);

    Templates::Rational<int> indexRate() const { return indexRate_; }
    unsigned int klLength() const { return klLength_; }
    /// Returns the size to which every content package is padded, or 0.
    unsigned int paddedSize() const { return paddedSize_; }
    ContentWrapKind wrapKind() const { return wrapKind_; }
    /// Tells whether index entries are needed even if all content packages have one size.
    bool extendedTable() const { return extendedTable_; }

    /// Appends the next element of the content package.
    void indexEntryData(IndexEntryData const& element) { elements_.push_back(element); }
    /// Returns null for an index that is out of range.
    IndexEntryData const* indexEntryData(unsigned int index) const;
    unsigned int indexEntryDataCount() const { return static_cast<unsigned int>(elements_.size()); }
    std::vector<IndexEntryData> const& elements() const { return elements_; }

private:
    Templates::Rational<int> indexRate_;
    unsigned int klLength_;
    unsigned int paddedSize_;
    ContentWrapKind wrapKind_;
    bool extendedTable_;
    std::vector<IndexEntryData> elements_;
};

} // namespace Quorvel::GenericContainer
