#pragma once

#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/MetadataSet.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Templates/Enforcement.h>

#include <typeinfo>

// Properties of any set as values and sets, without their elements: what the typed operations of the set classes are
// made of. When the dictionary does not declare a property for the class of the set, or declares one of another kind,
// what reads it finds nothing. What changes it throws NotFound or InvalidMetaAttribute.

namespace Quorvel::Metadata {

/// The object as a T, or null when it is of any other class, derived ones included. Faster than a cast.
template <typename T, typename Base>
T const* exactly(Base const* object)
{
    return object && typeid(*object) == typeid(T) ? static_cast<T const*>(object) : nullptr;
}

/// The element as one of that kind, to change it.
template <typename Kind>
Kind& elementToChange(MetadataSet& set, Types::UniversalLabel const& label)
{
    auto* const element = dynamic_cast<Kind*>(set.find(label));
    if (!element)
        QUORVEL_THROW(InvalidMetaAttribute, "The dictionary declares the property as one of another kind.");
    return *element;
}

// One value

/// Null also for a value of another type.
template <typename T>
T const* getValue(MetadataSet const& set, Types::UniversalLabel const& label)
{
    auto const* const element = exactly<SimpleElement>(set.findOrNull(label));
    return element ? exactly<T>(element->value()) : nullptr;
}

/// Stores a copy.
void setValue(MetadataSet& set, Types::UniversalLabel const& label, Types::SimpleDataType const* value);

// One reference

/// The first set of the partition whose property has that value, or null.
MetadataSet* findSet(MetadataSet const& set, Types::UniversalLabel const& label, Types::SimpleDataType const& value);

/// The same, but null also when that first set is no S.
template <typename S>
S* findSet(MetadataSet const& set, Types::UniversalLabel const& label, Types::SimpleDataType const& value)
{
    return dynamic_cast<S*>(findSet(set, label, value));
}

/// The set that a reference of that strength refers to, or null.
template <typename S, typename Strength>
S* resolve(MetadataSet const& set, Types::SimpleDataType const* value)
{
    auto const* const reference = exactly<Strength>(value);
    return reference ? findSet<S>(set, MetadataULs::instanceUID(), reference->uuid()) : nullptr;
}

template <typename S, typename Strength>
S* getReference(MetadataSet const& set, Types::UniversalLabel const& label)
{
    auto const* const element = exactly<ReferenceElement>(set.findOrNull(label));
    return element ? resolve<S, Strength>(set, element->value()) : nullptr;
}

/// Throws Assertion for a property that the class does not declare.
void setReference(MetadataSet& set, Types::UniversalLabel const& label, MetadataSet const* target);

// Lists. Kind is CollectionElement for values and CollectionReferenceElement for references. Only where items are
// inserted does it matter whether the dictionary declares an array or a batch.

template <typename Kind>
unsigned int countItems(MetadataSet const& set, Types::UniversalLabel const& label)
{
    auto const* const list = dynamic_cast<Kind const*>(set.findOrNull(label));
    return list ? list->size() : 0;
}

template <typename Kind>
void removeItem(MetadataSet& set, Types::UniversalLabel const& label, unsigned int index)
{
    elementToChange<Kind>(set, label).remove(index);
}

/// Throws NotFound for a property that the class does not declare.
template <typename T>
T const* getItem(MetadataSet const& set, Types::UniversalLabel const& label, unsigned int index)
{
    auto const* const list = dynamic_cast<CollectionElement const*>(set.find(label));
    return list ? exactly<T>(&list->at(index)) : nullptr;
}

void appendItem(MetadataSet& set, Types::UniversalLabel const& label, Types::SimpleDataType const& value);
/// Throws Assertion for a property that the class does not declare.
void insertItem(
    MetadataSet& set, Types::UniversalLabel const& label, unsigned int index, Types::SimpleDataType const& value);

template <typename S>
S* getReferenceItem(MetadataSet const& set, Types::UniversalLabel const& label, unsigned int index)
{
    auto const* const list = dynamic_cast<CollectionReferenceElement const*>(set.findOrNull(label));
    return list ? resolve<S, Types::StrongReference>(set, &list->at(index)) : nullptr;
}

// Nothing happens for a null target.
void appendReference(MetadataSet& set, Types::UniversalLabel const& label, MetadataSet const* target);
void insertReference(
    MetadataSet& set, Types::UniversalLabel const& label, unsigned int index, MetadataSet const* target);

} // namespace Quorvel::Metadata
