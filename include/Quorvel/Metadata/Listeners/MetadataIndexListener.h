#pragma once

#include <Quorvel/Metadata/Listeners/NullMetadataListener.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace Quorvel::Metadata::Listeners {

/// Finds sets by the values of their properties.
class MetadataIndexListener : public PartitionMetadataListener {
public:
    /// The sets whose property has a value of the same bytes, whatever its type, in the order in which they got it.
    virtual std::vector<MetadataSet*> find(
        Types::UniversalLabel const& label, Types::SimpleDataType const& value) const = 0;
    /// Whether sets can be found by this property.
    virtual bool isTarget(Types::UniversalLabel const& label) const = 0;
};

/// Keeps an index of the properties that the derived class chooses. Collections are not part of it.
class BaseMetadataIndexListener : public Detail::NullListener<MetadataIndexListener> {
public:
    void addedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::BaseType const& value) override;
    using NullListener::updatedElement;
    void updatedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::SimpleDataType const& oldValue, Types::SimpleDataType const& newValue) override;
    void removedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::BaseType const& oldValue) override;

    std::vector<MetadataSet*> find(
        Types::UniversalLabel const& label, Types::SimpleDataType const& value) const override;

private:
    /// The sets by the value that one of their properties has, equal values in the order in which the sets got them.
    class SetsByValue {
    public:
        void add(std::string_view value, MetadataSet& set);
        void remove(std::string_view value, MetadataSet const& set);
        std::vector<MetadataSet*> find(std::string_view value) const;

    private:
        struct Hash {
            using is_transparent = void;
            // Without noexcept, so that the table keeps the results.
            std::size_t operator()(std::string_view value) const { return std::hash<std::string_view>()(value); }
        };

        // Most values are identities, which only one set has.
        std::unordered_map<std::string, MetadataSet*, Hash, std::equal_to<>> first_;
        std::multimap<std::string, MetadataSet*, std::less<>> further_;
    };

    std::map<Types::UniversalLabel, SetsByValue> index_;
};

/// The index that every partition has unless it is given another one. It knows the properties by which sets refer to
/// each other: InstanceUID, ThisGenerationUID, TrackID, PackageUID and LinkedPackageUID.
class DefaultMetadataIndexListener : public BaseMetadataIndexListener {
public:
    bool isTarget(Types::UniversalLabel const& label) const override;
};

} // namespace Quorvel::Metadata::Listeners
