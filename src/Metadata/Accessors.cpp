/*
 * Changes elements of a set by label, through elementToChange with the element class that the
 * operation needs. Values are cloned, so the caller keeps its own, while targets of references are
 * passed as pointers.
 */
#include <Quorvel/Metadata/Accessors.h>

#include <Quorvel/Metadata/MetadataSetOwner.h>
#include <Quorvel/Templates/Enforcement.h>

namespace Quorvel::Metadata {

void setValue(MetadataSet& set, Types::UniversalLabel const& label, Types::SimpleDataType const* value)
{
    // A null value is passed on as null instead of being cloned.
    elementToChange<SimpleElement>(set, label).set(value ? value->clone() : nullptr);
}

MetadataSet* findSet(MetadataSet const& set, Types::UniversalLabel const& label, Types::SimpleDataType const& value)
{
    // The search runs in the owner, so a set without one gives null.
    return set.owner() ? set.owner()->findFirst(label, value) : nullptr;
}

void setReference(MetadataSet& set, Types::UniversalLabel const& label, MetadataSet const* target)
{
    // Comes before elementToChange, so a missing element ends in an Assertion with nothing
    // changed.
    if (!set.findOrNull(label))
        QUORVEL_THROW(Assertion, "Element not found in Metadata Set! Check Dictionary.");
    elementToChange<ReferenceElement>(set, label).set(target);
}

void appendItem(MetadataSet& set, Types::UniversalLabel const& label, Types::SimpleDataType const& value)
{
    elementToChange<CollectionElement>(set, label).append(value.clone());
}

void insertItem(
    MetadataSet& set, Types::UniversalLabel const& label, unsigned int index, Types::SimpleDataType const& value)
{
    if (!set.findOrNull(label))
        QUORVEL_THROW(Assertion, "Element not found in Metadata Set! Check Metadata Set builder.");
    elementToChange<ArrayElement>(set, label).insertAt(index, value.clone());
}

void appendReference(MetadataSet& set, Types::UniversalLabel const& label, MetadataSet const* target)
{
    // A null target is ignored here, whereas setReference passes it on.
    if (target)
        elementToChange<CollectionReferenceElement>(set, label).append(target);
}

void insertReference(
    MetadataSet& set, Types::UniversalLabel const& label, unsigned int index, MetadataSet const* target)
{
    if (target)
        elementToChange<ArrayReferenceElement>(set, label).insertAt(index, target);
}

} // namespace Quorvel::Metadata
