#pragma once

#include <memory>
#include <vector>

namespace Quorvel::MetaMetadata {
class MetaElement;
}

namespace Quorvel::Types {

class BaseType;
class Collection;
class SimpleDataType;
class UniversalLabel;

} // namespace Quorvel::Types

namespace Quorvel::Metadata {

class Element;
class MetadataSet;
class PartitionDictionary;

/// What metadata sets belong to. It hears of every change to their elements and finds other sets for them.
class MetadataSetOwner {
public:
    virtual ~MetadataSetOwner() = default;

    // These mean the same as the events of PartitionMetadataListener.
    virtual void addedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::BaseType const& value) = 0;
    virtual void updatedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::SimpleDataType const& oldValue, Types::SimpleDataType const& newValue) = 0;
    virtual void updatedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::Collection const& oldCollection, Types::Collection const& newCollection) = 0;
    virtual void updatedElementCollection(MetadataSet& set, MetaMetadata::MetaElement const* metaElement,
        Element& element, Types::Collection const& collection, unsigned int index, Types::BaseType const* item) = 0;
    virtual void removedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::BaseType const& oldValue) = 0;

    /// Takes over a copy of a set that has no values yet.
    virtual void metadataSetCloned(MetadataSet const& source, std::unique_ptr<MetadataSet> clone, bool deep) = 0;
    /// The sets whose property has that value, as far as the owner keeps an index of the property.
    virtual std::vector<MetadataSet*> find(
        Types::UniversalLabel const& label, Types::SimpleDataType const& value) const = 0;
    virtual PartitionDictionary* partitionDictionary() = 0;
    virtual PartitionDictionary const* partitionDictionary() const = 0;

    /// An element dies with its value. That is a removedElement which nobody can prevent any more.
    virtual void destroyedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::BaseType const& value) noexcept
    {
        try {
            removedElement(set, metaElement, element, value);
        } catch (...) {
        }
    }
    /// A set will be written in another way although none of its elements has changed.
    virtual void changedSerialization() noexcept {}
};

} // namespace Quorvel::Metadata
