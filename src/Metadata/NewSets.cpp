#include <Quorvel/Metadata/NewSets.h>

#include <Quorvel/Metadata/PartitionMetadata.h>

namespace Quorvel::Metadata {

MetadataSet* NewSets::create(KLV::Key const& key)
{
    MetadataSet* const set = metadata_.createMetadataSet(key);
    identities_.push_back(*set->instanceUID());
    return set;
}

NewSets::~NewSets()
{
    for (Types::UUID const& identity : identities_) {
        try {
            metadata_.removeMetadataSet(identity);
        } catch (...) { // a listener keeps the set
        }
    }
}

} // namespace Quorvel::Metadata
