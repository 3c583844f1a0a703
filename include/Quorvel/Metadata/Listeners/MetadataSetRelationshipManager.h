#pragma once

#include <Quorvel/Metadata/Listeners/NullMetadataListener.h>
#include <Quorvel/Templates/SharedPtr.h>
#include <Quorvel/Types/UUID.h>

#include <cstdint>
#include <map>
#include <set>

namespace Quorvel::Types {
class Reference;
}

namespace Quorvel::Metadata {
class PartitionMetadata;
}

namespace Quorvel::Metadata::Listeners {

/// ReferenceEntry holds the properties that refer to one set.
struct ReferenceEntry {
    QUORVEL_CLASS_ALLOCATION;

    std::set<Element*> weakReferences;
    std::set<Element*> strongReferences;
};

/// MetadataSetRelationshipManager knows which sets refer to each other. It removes a set with all that it owns, and
/// keeps sets from being removed while others still refer to them. It must hear of everything that is there already, so
/// a host registers it with `PartitionMetadata::addMetadataListener(manager, true)`.
class MetadataSetRelationshipManager final : public NullMetadataListener {
public:
    using References = std::map<Types::UUID, Templates::SharedPtr<ReferenceEntry>>;
    using Referrers = std::multimap<Element*, Types::UUID>;

    /// The partition must outlive all removals of sets through the manager.
    explicit MetadataSetRelationshipManager(PartitionMetadata* metadata) : metadata_(metadata) {}

    /// Returns the referring properties by the InstanceUID that they refer to.
    References const& uuid2ReferencesMap() const { return references_; }
    /// Returns the InstanceUIDs by the properties that refer to them.
    Referrers const& references2UUIDMap() const { return referrers_; }

    /// Both add the properties that refer to the set, and return how many `elements` then has.
    std::uint32_t metadataSetStrongRefs(MetadataSet const* set, std::set<Element*>& elements) const;
    std::uint32_t metadataSetWeakRefs(MetadataSet const* set, std::set<Element*>& elements) const;
    /// Tells whether nothing refers to the set.
    bool canDeleteMetadataSet(MetadataSet const* set) const;
    /// Returns the set that owns this one, or null.
    MetadataSet* parentSet(MetadataSet* set);
    MetadataSet const* parentSet(MetadataSet const* set) const;

    /// Chooses whether a set is kept from being removed while others refer to it. At first it is.
    void enforceReferentialIntegrity(bool enforce) { enforceReferentialIntegrity_ = enforce; }
    /// Removes the set with all that it owns and every reference to these sets. Throws InvalidFormat when they own each
    /// other; what was removed by then stays removed.
    bool cascadeDelete(MetadataSet* set);

    /// Throws OperationNotAllowed for a set that must stay.
    void removedMetadataSet(MetadataSet* set) override;
    void addedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::BaseType const& value) override;
    void updatedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::SimpleDataType const& oldValue, Types::SimpleDataType const& newValue) override;
    void updatedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::Collection const& oldCollection, Types::Collection const& newCollection) override;
    void updatedElementCollection(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::Collection const& collection, unsigned int index, Types::BaseType const* item) override;
    void removedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::BaseType const& oldValue) override;

private:
    /// Cascade is the removal of a set with all that it owns.
    struct Cascade {
        std::set<Types::UUID> sets; // that it is at or has been at
        unsigned int depth = 0;
    };

    ReferenceEntry const* referencesTo(MetadataSet const* set) const;
    void add(Element& element, Types::Reference const& reference);
    void remove(Element& element, Types::UUID const& identity);
    void removeChildren(MetadataSet const& set);
    void clearReferencesTo(Types::UUID const& identity);

    PartitionMetadata* metadata_;
    References references_;
    Referrers referrers_;
    bool enforceReferentialIntegrity_ = true;
    Cascade* cascade_ = nullptr; // while one is under way
};

} // namespace Quorvel::Metadata::Listeners
