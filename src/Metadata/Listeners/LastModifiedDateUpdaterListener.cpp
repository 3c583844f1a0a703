/*
 * Gives the changed sets, and those that hold them through strong references, one common
 * modification date. mark first notes the parents of each referenced identity and then climbs
 * upwards from the changed sets; setDate writes to packages and the preface and passes over other
 * sets.
 */
#include <Quorvel/Metadata/Listeners/LastModifiedDateUpdaterListener.h>

#include <Quorvel/Metadata/ForEachStrongReference.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/GenericPackage.h>
#include <Quorvel/Metadata/Structural/Preface.h>
#include <Quorvel/Types/Factories/TimeStamp.h>

#include <map>

namespace Quorvel::Metadata::Listeners {

namespace {

void setDate(MetadataSet& set, Types::Timestamp const& date)
{
    if (auto* const package = dynamic_cast<Structural::GenericPackage*>(&set))
        package->packageModifiedDate(&date);
    else if (auto* const preface = dynamic_cast<Structural::Preface*>(&set))
        preface->lastModifiedDate(&date);
}

} // namespace

void LastModifiedDateUpdaterListener::mark(PartitionMetadata& metadata, std::vector<MetadataSet*> const& changedSets)
{
    std::multimap<Types::UUID, MetadataSet*> parents;
    for (auto const& [key, set] : metadata)
        forEachStrongReference(
            *set, false, [&, parent = set.get()](Types::UUID const& child) { parents.emplace(child, parent); });

    Types::Timestamp const date = Types::Factories::TimeStamp::getCurrentDate();
    std::vector<MetadataSet*> pending = changedSets;
    // Starts with the changed sets, so that none is queued again as a parent. It also ends the
    // walk when references form a circle: with A and B referring to each other, a change in A
    // queues B, and A is not queued again.
    std::unordered_set<MetadataSet const*> reached(pending.begin(), pending.end());
    while (!pending.empty()) {
        MetadataSet& set = *pending.back();
        pending.pop_back();
        setDate(set, date);
        // No reference can name a set without an identity, so there are no parents to look up.
        if (!set.instanceUID())
            continue;
        auto const [first, last] = parents.equal_range(*set.instanceUID());
        for (auto it = first; it != last; ++it)
            if (reached.insert(it->second).second)
                pending.push_back(it->second);
        parents.erase(first, last); // damaged files have many sets with one identity
    }
}

} // namespace Quorvel::Metadata::Listeners
