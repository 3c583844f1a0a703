/*
 * Finds the elements of a set or a partition that are open, incomplete or in need of validation,
 * and derives the partition status from them. Each query is an Analysis with one Condition, which
 * first picks attributes by their properties and then elements by whether they have no value, the
 * distinguished one or another. The query methods are generated in pairs by a macro, for one set
 * and for a partition.
 */
#include <Quorvel/Metadata/PartitionMetadata.h>

#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/MetaMetadata/MetaMetadataSet.h>
#include <Quorvel/Metadata/ElementAccess.h>
#include <Quorvel/Metadata/Structural/UntimedSets.h>

#include <algorithm>

namespace Quorvel::Metadata {

namespace {

using MetaMetadata::AttributeRequiredStatus;
using MetaMetadata::MetaAttribute;

// True for a text with at least one character, whatever it says. getProperty throws when the
// property is absent, so attributes that reach this need to have it.
bool needsValidation(MetaAttribute const& attribute) { return *attribute.getProperty(L"RequiresSemanticsValidation"); }

bool isRequired(MetaAttribute const& attribute)
{
    auto const status = attribute.requiredStatus();
    // Keeps OPEN and POSSIBLY_OPEN apart: an element without a value can meet one of them, not
    // both.
    return !needsValidation(attribute) &&
           (status == AttributeRequiredStatus::REQUIRED || status == AttributeRequiredStatus::ENCODER_REQUIRED);
}

bool isBestEffort(MetaAttribute const& attribute)
{
    return attribute.requiredStatus() == AttributeRequiredStatus::BEST_EFFORT;
}

/// What an analysis looks for.
struct Condition {
    /// Which properties it is about, whatever their values are.
    bool (*concerns)(MetaAttribute const& attribute);
    /// Whether elements meet it that have no value, the one that stands for a value not known yet, or another one.
    bool empty, unknown, known;
    /// Whether some of those without a value are validated first.
    bool validates = false;
};

constexpr Condition OPEN{isRequired, true, false, false};
// Covers best-effort attributes with and without validation; the last flag drops those that need
// it and that the set may lack.
constexpr Condition INCOMPLETE{isBestEffort, true, true, false, true};
constexpr Condition POSSIBLY_OPEN{needsValidation, true, false, false};
constexpr Condition POSSIBLY_INCOMPLETE{needsValidation, false, true, false};
constexpr Condition POSSIBLY_FORBIDDEN{needsValidation, false, true, true};
constexpr Condition TO_BE_VALIDATED{needsValidation, true, true, false};

/// Whether the element has the value that stands for one not known yet. References have none.
bool isUnknown(Element const& element, MetaAttribute const& attribute)
{
    if (!attribute.getDistinguishedValue() || dynamic_cast<ReferenceElement const*>(&element) ||
        dynamic_cast<CollectionReferenceElement const*>(&element))
        return false;
    // The values are compared by their serialized bytes, so their types need not be known here. A
    // different length means unequal.
    DataIO::Memory::MemoryDataSink value;
    DataIO::Memory::MemoryDataSink unknown;
    element.serializeValue(value);
    attribute.getDistinguishedValue()->serialize(unknown);
    return std::equal(value.rawBuffer(), value.rawBuffer() + value.serializedSize(), unknown.rawBuffer(),
        unknown.rawBuffer() + unknown.serializedSize());
}

/// Finds the elements that meet a condition.
class Analysis {
public:
    Analysis(Condition const& condition, std::vector<Element*>& found) : condition_(condition), found_(found) {}

    /// Takes the sets of a class one after the other, as only the first one needs a look at every attribute.
    void add(MetadataSet const& set)
    {
        // The flags are indexed by attribute position, so they mean nothing for another
        // MetaMetadataSet.
        if (set.metaMetadataSet() != metaMetadataSet_) {
            metaMetadataSet_ = set.metaMetadataSet();
            isConcerned_.clear();
        }
        for (std::uint32_t i = 0; i < set.size(); ++i) {
            auto const& [label, attribute] = metaMetadataSet_->metaAttributesBegin()[i];
            // Holds just the first time a position is reached. In the next set of the class i
            // starts at 0 again while the flags are already there, so concerns is not asked twice.
            if (i == isConcerned_.size())
                isConcerned_.push_back(condition_.concerns(*attribute));
            // The result is looked up by label because the element from valued is null when there
            // is no value.
            if (isConcerned_[i] && isMet(set, *attribute, ElementAccess::valued(set, i)))
                found_.push_back(set.findOrNull(label));
        }
    }

private:
    bool isMet(MetadataSet const& set, MetaAttribute const& attribute, Element const* element)
    {
        // known covers the distinguished value too, so POSSIBLY_FORBIDDEN takes each value without
        // comparing bytes.
        if (element)
            return condition_.known || (condition_.unknown && isUnknown(*element, attribute));
        if (condition_.validates && needsValidation(attribute) && untimedSets_.mayLack(set, attribute))
            return false;
        return condition_.empty;
    }

    // Borrowed like found_, so both must outlive the analysis.
    Condition const& condition_;
    std::vector<Element*>& found_;
    MetaMetadata::MetaMetadataSet const* metaMetadataSet_ = nullptr;
    std::vector<bool> isConcerned_;
    Structural::UntimedSets untimedSets_;
};

} // namespace

// The partition version uses one Analysis for its sets, so the flags carry over between neighbours
// of a class. Elements are appended and the vector is not cleared.
#define X(name, CONDITION)                                                                                             \
    void MetadataSet::name(std::vector<Element*>& elements) const { Analysis(CONDITION, elements).add(*this); }        \
    void PartitionMetadata::name(std::vector<Element*>& elements) const                                                \
    {                                                                                                                  \
        Analysis analysis(CONDITION, elements);                                                                        \
        for (auto const& [key, set] : sets_)                                                                           \
            analysis.add(*set);                                                                                        \
    }
X(openElements, OPEN)
X(incompleteElements, INCOMPLETE)
X(possiblyOpenElements, POSSIBLY_OPEN)
X(possiblyIncompleteElements, POSSIBLY_INCOMPLETE)
X(possiblyForbiddenElements, POSSIBLY_FORBIDDEN)
X(getSemanticsValidationElements, TO_BE_VALIDATED)
#undef X

Packs::PartitionPack::PartitionStatus verifyPartitionMetadataStatus(PartitionMetadata const& metadata, bool checkOpen)
{
    using Packs::PartitionPack;
    std::vector<Element*> incomplete;
    std::vector<Element*> open;
    metadata.incompleteElements(incomplete);
    // Without this check the status is one of the open ones, even if no element is open.
    if (checkOpen)
        metadata.openElements(open);
    bool const isClosed = checkOpen && open.empty();
    if (incomplete.empty())
        return isClosed ? PartitionPack::CLOSED_COMPLETE : PartitionPack::OPEN_COMPLETE;
    return isClosed ? PartitionPack::CLOSED_INCOMPLETE : PartitionPack::OPEN_INCOMPLETE;
}

} // namespace Quorvel::Metadata
