#pragma once

#include <Quorvel/Metadata/ElementListener.h>

#include <memory>
#include <vector>

namespace Quorvel::Types {
class UniversalLabel;
}

namespace Quorvel::Metadata {

class PartitionDictionary;

/// MetadataSetOwner is what metadata sets belong to. It hears of every change to their elements and finds other sets
/// for them.
class MetadataSetOwner : public ElementListener {
public:
    /// Takes over a copy of a set that has no values yet.
    virtual void metadataSetCloned(MetadataSet const& source, std::unique_ptr<MetadataSet> clone, bool deep) = 0;
    /// Returns the sets whose property has that value, as far as the owner keeps an index of the property.
    virtual std::vector<MetadataSet*> find(
        Types::UniversalLabel const& label, Types::SimpleDataType const& value) const = 0;
    /// Returns the first of these sets, or null: in damaged files there may be very many.
    virtual MetadataSet* findFirst(Types::UniversalLabel const& label, Types::SimpleDataType const& value) const
    {
        auto const found = find(label, value);
        return found.empty() ? nullptr : found.front();
    }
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
