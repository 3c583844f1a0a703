/*
 * Reorders two kinds of reference lists in place: the packages of the ContentStorage, so that
 * material packages lead, and the tracks of each package, so that time code tracks lead. Both go
 * through one helper that settles the new order on indices, builds a reordered copy of the list
 * and swaps it in as a single replacement. Items of the same group keep their order among
 * themselves.
 */
#include <Quorvel/Metadata/Structural/MaterialPackageFirst.h>

#include <Quorvel/Metadata/ElementAccess.h>
#include <Quorvel/Metadata/Structural/ExistingPreface.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataULs.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>
#include <numeric>
#include <unordered_set>

namespace Quorvel::Metadata::Structural {

namespace {

/// Moves the references of a list to its front for whose indices the condition holds, in one change. None can get lost,
/// whether the sets are there or not.
template <typename Condition>
void moveToFront(MetadataSet& set, Types::UniversalLabel const& label, Condition condition)
{
    auto* const list = dynamic_cast<CollectionReferenceElement*>(set.findOrNull(label));
    if (!list || list->empty())
        return;
    std::vector<unsigned int> order(list->size());
    std::iota(order.begin(), order.end(), 0);
    // Stable, so both groups keep their inner order: with matches at 1 and 3 of four items, 0 1 2
    // 3 becomes 1 3 0 2.
    std::stable_partition(order.begin(), order.end(), condition);
    // Indices that are still ascending mean that the matches lead already or that there are none,
    // so the list is left untouched.
    if (std::is_sorted(order.begin(), order.end()))
        return;
    auto reordered = list->value()->clone();
    // Emptied from the back, so the indices still to be removed stay valid.
    for (unsigned int i = reordered->size(); i-- > 0;)
        reordered->remove(i);
    // The old list stays complete until the replacement below, so its items can be cloned by their
    // old indices.
    for (unsigned int const i : order)
        reordered->append(list->at(i).clone());
    ElementAccess::replace(*list, std::move(reordered));
}

} // namespace

void putMaterialPackagesFirst(PartitionMetadata const& metadata)
{
    ContentStorage* const storage = existingPreface(metadata).contentStorage();
    QUORVEL_ENFORCE(InvalidFormat, storage, "contentStorage != 0", "No ContentStorage");
    QUORVEL_ENFORCE(InvalidFormat, storage->packagesCount() > 0, "contentStorage -> packagesCount () > 0",
        "No ContentStorage packages");
    // The condition looks packages up by index, which works because the list does not change until
    // the order is settled.
    moveToFront(*storage, StructuralMetadataULs::packages(),
        [=](unsigned int i) { return dynamic_cast<MaterialPackage*>(storage->package(i)) != nullptr; });
    std::unordered_set<GenericPackage const*> done; // a damaged file may list a package again and again
    for (unsigned int i = 0; i < storage->packagesCount(); ++i)
        if (GenericPackage* const package = storage->package(i); package && done.insert(package).second)
            moveToFront(*package, StructuralMetadataULs::tracks(),
                [=](unsigned int j) { return isTimeCodeTrack(package->track(j)); });
}

} // namespace Quorvel::Metadata::Structural
