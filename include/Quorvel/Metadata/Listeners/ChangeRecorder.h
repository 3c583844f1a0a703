#pragma once

#include <Quorvel/Metadata/Listeners/CommitableListener.h>

#include <memory>
#include <unordered_set>
#include <vector>

namespace Quorvel::Metadata {
class PartitionMetadata;
}

namespace Quorvel::Metadata::Listeners {

/// ChangeRecorder remembers which sets of a partition have changed since the last commit, for listeners that mark these
/// sets. It may outlive the partition.
class ChangeRecorder : public NullCommitableListener {
public:
    /// Marks the changed sets. After an exception they wait for the next commit.
    void commit() final;

    void addedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::BaseType const& value) final;
    void updatedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::SimpleDataType const& oldValue, Types::SimpleDataType const& newValue) final;
    void updatedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::Collection const& oldCollection, Types::Collection const& newCollection) final;
    void updatedElementCollection(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::Collection const& collection, unsigned int index, Types::BaseType const* item) final;
    void removedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element& element,
        Types::BaseType const& oldValue) final;

protected:
    void record(MetadataSet& set);

private:
    virtual void mark(PartitionMetadata& metadata, std::vector<MetadataSet*> const& changedSets) = 0;

    PartitionMetadata* metadata_ = nullptr;
    std::weak_ptr<void const> lifetime_;                 // of the partition
    std::unordered_set<MetadataSet const*> changedSets_; // some of which may be gone by now
    bool isCommitting_ = false;
};

} // namespace Quorvel::Metadata::Listeners
