#pragma once

#include <Quorvel/Metadata/Listeners/NullMetadataListener.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <array>
#include <compare>
#include <cstdint>
#include <map>
#include <string>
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
    /// A copy of a value: the whole of an identifier stands in the object itself.
    struct Bytes {
        explicit Bytes(Types::SimpleDataType const& value);
        friend auto operator<=>(Bytes const&, Bytes const&) = default;

        std::uint64_t size;
        std::array<std::uint8_t, 32> start{};
        std::string rest;
    };
    using SetsByValue = std::multimap<Bytes, MetadataSet*>;

    std::map<Types::UniversalLabel, SetsByValue> index_;
};

/// The index that every partition has unless it is given another one. It knows the properties by which sets refer to
/// each other: InstanceUID, ThisGenerationUID, TrackID, PackageUID and LinkedPackageUID.
class DefaultMetadataIndexListener : public BaseMetadataIndexListener {
public:
    bool isTarget(Types::UniversalLabel const& label) const override;
};

} // namespace Quorvel::Metadata::Listeners
