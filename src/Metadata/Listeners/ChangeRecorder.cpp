/*
 * Collects the sets that change in a partition and hands them to mark on commit, so that they can
 * be stamped in one go. The notifications about added, updated and removed elements end in record,
 * which keeps bare pointers for one partition at a time. commit passes on those that the partition
 * still has and forgets the rest.
 */
#include <Quorvel/Metadata/Listeners/ChangeRecorder.h>

#include <Quorvel/Metadata/PartitionMetadata.h>

namespace Quorvel::Metadata::Listeners {

using MetaMetadata::MetaElement;

void ChangeRecorder::record(MetadataSet& set)
{
    auto* const metadata = dynamic_cast<PartitionMetadata*>(set.owner());
    if (!metadata || isCommitting_)
        return;
    if (lifetime_.expired()) { // the first change of all, or the first one after another partition has gone
        changedSets_.clear();
        metadata_ = metadata;
        lifetime_ = metadata->lifetime();
    }
    changedSets_.insert(&set);
}

void ChangeRecorder::commit()
{
    if (!lifetime_.expired() && !changedSets_.empty()) {
        // Recorded pointers may belong to sets that are gone, so they are compared and not
        // followed. The list is complete before mark runs, which may itself add sets.
        std::vector<MetadataSet*> changedSets;
        for (auto const& [key, set] : *metadata_)
            if (changedSets_.contains(set.get()))
                changedSets.push_back(set.get());

        // Changes made by mark come back to record, which returns early while the flag is set. The
        // destructor resets it even when mark throws.
        struct Committing {
            explicit Committing(bool& flag) : flag(flag) { flag = true; }
            ~Committing() { flag = false; }
            bool& flag;
        } const committing(isCommitting_);
        if (!changedSets.empty())
            mark(*metadata_, changedSets);
    }
    changedSets_.clear();
}

void ChangeRecorder::addedElement(MetadataSet& set, MetaElement const*, Element&, Types::BaseType const&)
{
    record(set);
}

void ChangeRecorder::updatedElement(
    MetadataSet& set, MetaElement const*, Element&, Types::SimpleDataType const&, Types::SimpleDataType const&)
{
    record(set);
}

void ChangeRecorder::updatedElement(
    MetadataSet& set, MetaElement const*, Element&, Types::Collection const&, Types::Collection const&)
{
    record(set);
}

void ChangeRecorder::updatedElementCollection(
    MetadataSet& set, MetaElement const*, Element&, Types::Collection const&, unsigned int, Types::BaseType const*)
{
    record(set);
}

void ChangeRecorder::removedElement(MetadataSet& set, MetaElement const*, Element&, Types::BaseType const&)
{
    record(set);
}

} // namespace Quorvel::Metadata::Listeners
