/*
 * Chooses the element class for a property and reads property values from a stream. The choice
 * rests on two questions put to the definition: whether the property is a single value, an array
 * or a batch, and whether the value or its items are references. New elements start without a
 * value; readValue supplies the one that an element takes in when it is loaded.
 */
#include <Quorvel/Metadata/ElementFactory.h>

#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/ReadValue.h>
#include <Quorvel/Types/Factories/BaseTypeFactory.h>
#include <Quorvel/Types/IdentifierKinds.h>

namespace Quorvel::Metadata {

namespace {

using Types::Identifiers::Identifier;

/// Null when the property holds one value.
MetaMetadata::MetaCollectionElement const* asCollection(MetaMetadata::MetaElement const& metaElement)
{
    return isCollection(metaElement.dataType()) // which no other kind of meta element may have
               ? static_cast<MetaMetadata::MetaCollectionElement const*>(&metaElement)
               : nullptr;
}

template <typename Value, typename Reference>
std::unique_ptr<Element> make(bool isReference, Element::Attribute attribute, MetadataSet& set)
{
    if (isReference)
        return std::make_unique<Reference>(nullptr, std::move(attribute), set);
    return std::make_unique<Value>(nullptr, std::move(attribute), set);
}

} // namespace

std::unique_ptr<Element> ElementFactory::create(
    Templates::SharedPtr<MetaMetadata::MetaAttribute> attribute, MetadataSet& set)
{
    // Taken before the move, since attribute can no longer be asked for it afterwards.
    auto const& metaElement = attribute->metaElement();
    return create(std::move(attribute), set, metaElement);
}

std::unique_ptr<Element> ElementFactory::create(
    Element::Attribute attribute, MetadataSet& set, MetaMetadata::MetaElement const& metaElement)
{
    auto const* const list = asCollection(metaElement);
    if (!list)
        return make<SimpleElement, ReferenceElement>(isReference(metaElement.dataType()), std::move(attribute), set);
    // For collections the sub type tells whether the items are references. The data type tells
    // arrays from batches, and whatever is not an array counts as a batch.
    if (list->dataType() == Types::Identifiers::Array)
        return make<ArrayElement, ArrayReferenceElement>(isReference(list->dataSubType()), std::move(attribute), set);
    return make<BatchElement, BatchReferenceElement>(isReference(list->dataSubType()), std::move(attribute), set);
}

std::unique_ptr<Element> ElementFactory::create(Element::Attribute attribute, MetadataSet& set)
{
    auto const* const metaElement = MetaMetadata::Helpers::abstractMetaAttributeToMetaElement(attribute);
    if (metaElement)
        return create(std::move(attribute), set, *metaElement);
    // A property without a definition has no known type, so it becomes a plain single value.
    return std::make_unique<SimpleElement>(nullptr, std::move(attribute), set);
}

std::unique_ptr<Types::BaseType> readValue(MetaMetadata::MetaElement const& metaElement, KLV::Value& value)
{
    auto const& factory = Types::Factories::BaseTypeFactory::instance();
    // A collection needs its item type as well, which the data type alone does not tell.
    if (auto const* const list = asCollection(metaElement))
        return factory.create(value, list->dataType(), list->dataSubType());
    return factory.create(value, metaElement.dataType());
}

} // namespace Quorvel::Metadata
