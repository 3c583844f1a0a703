#pragma once

namespace Quorvel::MetaMetadata {
class MetaElement;
}

namespace Quorvel::Types {

class BaseType;
class Collection;
class SimpleDataType;

} // namespace Quorvel::Types

namespace Quorvel::Metadata {

class Element;
class MetadataSet;

/// ElementListener hears of every change to elements before it takes place, while the element still has its old value.
/// An exception prevents the change. The meta element is null for a property that the dictionary does not know.
class ElementListener {
public:
    virtual ~ElementListener() = default;

    /// An empty element gets a value.
    virtual void addedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::BaseType const& value) = 0;
    virtual void updatedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::SimpleDataType const& oldValue, Types::SimpleDataType const& newValue) = 0;
    virtual void updatedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::Collection const& oldCollection, Types::Collection const& newCollection) = 0;
    /// The item is inserted at the index or, when it is null, the item there is removed.
    virtual void updatedElementCollection(MetadataSet& set, MetaMetadata::MetaElement const* metaElement,
        Element& element, Types::Collection const& collection, unsigned int index, Types::BaseType const* item) = 0;
    /// The element becomes empty, or dies with its value.
    virtual void removedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::BaseType const& oldValue) = 0;
};

} // namespace Quorvel::Metadata
