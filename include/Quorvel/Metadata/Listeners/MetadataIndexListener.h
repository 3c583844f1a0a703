#pragma once

#include <Quorvel/Metadata/Listeners/NullMetadataListener.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <cstddef>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// TargetElementULSet holds the properties by which sets refer to each other: InstanceUID, ThisGenerationUID, TrackID,
/// PackageUID and LinkedPackageUID.
class TargetElementULSet {
public:
    bool isTarget(Quorvel::Types::UniversalLabel const& label) const;
};

namespace Quorvel::Metadata::Listeners {

/// MetadataIndexListener finds sets by the values of their properties.
class MetadataIndexListener : public PartitionMetadataListener {
public:
    /// Returns the sets whose property has a value of the same bytes, whatever its type, in the order in which they got
    /// it.
    virtual std::vector<MetadataSet*> find(
        Types::UniversalLabel const& label, Types::SimpleDataType const& value) const = 0;
    /// Returns the first of these sets, or null.
    virtual MetadataSet* findFirst(Types::UniversalLabel const& label, Types::SimpleDataType const& value) const
    {
        auto const found = find(label, value);
        return found.empty() ? nullptr : found.front();
    }
    /// Tells whether sets can be found by this property.
    virtual bool isTarget(Types::UniversalLabel const& label) const = 0;
};

/// BaseMetadataIndexListener keeps an index of the properties that the derived class chooses. Collections are not part
/// of it.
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
    MetadataSet* findFirst(Types::UniversalLabel const& label, Types::SimpleDataType const& value) const override;

private:
    /// SetsByValue finds the sets by the value that one of their properties has, equal values in the order in which the
    /// sets got them. The values have one size and stand side by side, in a hash table with open addressing: with a
    /// node for each of them, large header metadata would take twice as long to load and to destroy.
    class SetsByValue {
    public:
        /// The capacity is a power of two.
        explicit SetsByValue(std::size_t valueSize, std::size_t capacity = 4);
        SetsByValue(SetsByValue const&) = delete;
        SetsByValue& operator=(SetsByValue const&) = delete;

        void add(std::string_view value, MetadataSet& set);
        void remove(std::string_view value, MetadataSet const& set);
        std::vector<MetadataSet*> find(std::string_view value) const;
        MetadataSet* findFirst(std::string_view value) const { return first_[placeOf(value)]; }

    private:
        using Further = std::multimap<std::string, MetadataSet*, std::less<>>;

        void addFurther(std::string_view value, MetadataSet& set);
        void removeFurther(std::string_view value, MetadataSet const& set);
        void grow();
        std::size_t next(std::size_t place) const { return (place + 1) & (first_.size() - 1); }
        /// Returns where the value is or, when it is nowhere, would be put.
        std::size_t placeOf(std::string_view value) const;
        std::string_view valueAt(std::size_t place) const { return {values_.data() + place * valueSize_, valueSize_}; }
        void put(std::size_t place, std::string_view value, MetadataSet* set);
        void clear(std::size_t place);

        std::size_t valueSize_;
        std::size_t count_ = 0;
        // Most values are identities, which only one set has.
        std::vector<MetadataSet*> first_; // null where there is no value
        std::vector<char> values_;
        Further further_;
        // This tells where each further set stands in its list, because a damaged file may have very many sets with one
        // value.
        std::multimap<std::pair<MetadataSet const*, std::string_view>, Further::iterator> furtherBySet_;
    };

    SetsByValue const* indexFor(Types::UniversalLabel const& label, Types::SimpleDataType const& value) const;

    std::map<std::pair<Types::UniversalLabel, std::size_t>, SetsByValue> index_; // by label and size of the values
};

/// DefaultMetadataIndexListener is the index that every partition has unless it is given another one. It knows the
/// properties of TargetElementULSet.
class DefaultMetadataIndexListener : public BaseMetadataIndexListener {
public:
    /// Does nothing: the index knows its properties from the start.
    void setupMap() {}
    bool isTarget(Types::UniversalLabel const& label) const override { return TargetElementULSet().isTarget(label); }
};

} // namespace Quorvel::Metadata::Listeners
