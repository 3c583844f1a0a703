#pragma once

#include <Quorvel/Metadata/MetadataSet.h>
#include <Quorvel/Templates/Enforcement.h>

#include <vector>

namespace Quorvel::Metadata {

class PartitionMetadata;

/// The sets that an operation makes. Unless it keeps them in the end, they are removed again.
class NewSets {
public:
    explicit NewSets(PartitionMetadata& metadata) : metadata_(metadata) {}
    NewSets(NewSets const&) = delete;
    NewSets& operator=(NewSets const&) = delete;
    ~NewSets();

    /// Throws InvalidMetadataSet when the key does not give a set of that class, which hosts can bring about.
    template <typename Set>
    Set& create(KLV::Key const& key)
    {
        auto* const set = dynamic_cast<Set*>(create(key));
        if (!set)
            QUORVEL_THROW(InvalidMetadataSet, "The key does not stand for a set of this class.");
        return *set;
    }
    void keep() { identities_.clear(); }

private:
    MetadataSet* create(KLV::Key const& key);

    PartitionMetadata& metadata_;
    std::vector<Types::UUID> identities_;
};

} // namespace Quorvel::Metadata
