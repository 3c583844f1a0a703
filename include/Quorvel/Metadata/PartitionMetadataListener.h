#pragma once

namespace Quorvel::KLV {
class Key;
}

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

/// Hears of every change to the header metadata of a partition.
///
/// Events about elements come before the change: the element still has its old value. An exception prevents the change
/// and keeps it from the listeners that have not heard of it yet. The meta element is null for a property that the
/// dictionary does not know. Listeners may register, deregister and change sets during an event.
class PartitionMetadataListener {
public:
    virtual ~PartitionMetadataListener() = default;

    /// A set is about to be made; the listener may replace the key, and thereby the class, that it will have.
    virtual void metadataSetKey(KLV::Key& key) = 0;
    /// The set is complete and stored. The values that it was read with have been reported before.
    virtual void createdMetadataSet(MetadataSet* set) = 0;
    /// The set is about to be removed. Its elements report their values once more when it dies.
    virtual void removedMetadataSet(MetadataSet* set) = 0;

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
