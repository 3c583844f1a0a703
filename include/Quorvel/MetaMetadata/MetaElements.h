#pragma once

#include <Quorvel/KLV/Key.h>
#include <Quorvel/MetaMetadata/MetaElement.h>
#include <Quorvel/Templates/SharedPtr.h>
#include <Quorvel/Types/BaseType.h>

#include <cstdint>
#include <limits>
#include <memory>
#include <vector>

namespace Quorvel::MetaMetadata {

// All constructors throw InvalidMetaElement for a type that the kind does not admit.

/// MetaCollectionElement is what the two kinds with many items have in common. Their data type is Array or Batch.
class MetaCollectionElement : public MetaElement {
public:
    /// CollectionSizeLimits tells how many items a collection may have.
    struct CollectionSizeLimits {
        std::uint32_t smallest = 0;
        std::uint32_t largest = std::numeric_limits<std::uint32_t>::max();

        CollectionSizeLimits() = default;
        CollectionSizeLimits(std::uint32_t least, std::uint32_t most) : smallest(least), largest(most) {}
        friend bool operator==(CollectionSizeLimits const&, CollectionSizeLimits const&) = default;
    };

    /// Returns the type of the items.
    Types::Identifiers::Identifier dataSubType() const { return dataSubType_; }
    CollectionSizeLimits collectionSizeLimits() const { return limits_; }

    friend bool operator==(MetaCollectionElement const& left, MetaCollectionElement const& right);

protected:
    /// Throws InvalidMetaElement also for a smallest count above the largest.
    MetaCollectionElement(Types::UniversalLabel const& label, CollectionSizeLimits limits,
        Types::Identifiers::Identifier dataType, Types::Identifiers::Identifier dataSubType);

private:
    Types::Identifiers::Identifier dataSubType_;
    CollectionSizeLimits limits_;
};

/// MetaValueHolder holds the values that a property may take; none when it may take any. Copies share them.
class MetaValueHolder {
public:
    explicit MetaValueHolder(std::vector<std::unique_ptr<Types::BaseType>> enumeration = {});

    /// Returns the allowed values, which the holder keeps owning.
    std::vector<Types::BaseType*> enumeration() const;

    /// All holders compare equal, whatever their values.
    friend bool operator==(MetaValueHolder const&, MetaValueHolder const&) { return true; }

private:
    std::vector<Templates::SharedPtr<Types::BaseType>> enumeration_;
};

/// MetaReferenceHolder holds the set classes that a reference may point at, by their keys.
class MetaReferenceHolder {
public:
    explicit MetaReferenceHolder(std::vector<KLV::Key> const& allowedSets) : allowedSets_(allowedSets) {}

    std::vector<KLV::Key> const& allowedMetadataSets() const { return allowedSets_; }
    /// Lets the property refer to sets of one more class. A property of the standard dictionary, such as the framework
    /// of a DMSegment, refers to a class of the host's own only after this call.
    void addAllowedMetadataSet(KLV::Key const& key) { allowedSets_.push_back(key); }

    friend bool operator==(MetaReferenceHolder const&, MetaReferenceHolder const&) = default;

private:
    std::vector<KLV::Key> allowedSets_;
};

/// MetaSimpleElement is a property that holds one value.
class MetaSimpleElement : public MetaElement, public MetaValueHolder {
public:
    MetaSimpleElement(Types::UniversalLabel const& label, Types::Identifiers::Identifier dataType);
    MetaSimpleElement(Types::UniversalLabel const& label, std::vector<std::unique_ptr<Types::BaseType>> enumeration,
        Types::Identifiers::Identifier dataType);

    void accept(Visitors::MetaElementVisitor& visitor) const override;
    void accept(Visitors::NonConstMetaElementVisitor& visitor) override;

    friend bool operator==(MetaSimpleElement const& left, MetaSimpleElement const& right);
};

/// MetaCollection is a property that holds many values.
class MetaCollection : public MetaCollectionElement, public MetaValueHolder {
public:
    MetaCollection(Types::UniversalLabel const& label, CollectionSizeLimits limits,
        Types::Identifiers::Identifier dataType, Types::Identifiers::Identifier dataSubType);
    MetaCollection(Types::UniversalLabel const& label, CollectionSizeLimits limits,
        std::vector<std::unique_ptr<Types::BaseType>> enumeration, Types::Identifiers::Identifier dataType,
        Types::Identifiers::Identifier dataSubType);

    void accept(Visitors::MetaElementVisitor& visitor) const override;
    void accept(Visitors::NonConstMetaElementVisitor& visitor) override;

    friend bool operator==(MetaCollection const& left, MetaCollection const& right);
};

/// MetaReferenceElement is a property that refers to one set.
class MetaReferenceElement : public MetaElement, public MetaReferenceHolder {
public:
    MetaReferenceElement(Types::UniversalLabel const& label, std::vector<KLV::Key> const& allowedSets,
        Types::Identifiers::Identifier dataType);

    void accept(Visitors::MetaElementVisitor& visitor) const override;
    void accept(Visitors::NonConstMetaElementVisitor& visitor) override;

    friend bool operator==(MetaReferenceElement const& left, MetaReferenceElement const& right);
};

/// MetaReferenceCollection is a property that refers to many sets.
class MetaReferenceCollection : public MetaCollectionElement, public MetaReferenceHolder {
public:
    MetaReferenceCollection(Types::UniversalLabel const& label, CollectionSizeLimits limits,
        std::vector<KLV::Key> const& allowedSets, Types::Identifiers::Identifier dataType,
        Types::Identifiers::Identifier dataSubType);

    void accept(Visitors::MetaElementVisitor& visitor) const override;
    void accept(Visitors::NonConstMetaElementVisitor& visitor) override;

    friend bool operator==(MetaReferenceCollection const& left, MetaReferenceCollection const& right);
};

} // namespace Quorvel::MetaMetadata
