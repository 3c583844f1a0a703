/*
 * Collects the sets that a metadata set refers to strongly, either its direct children or
 * everything below it.
 */
#include <Quorvel/Metadata/StrongReferences.h>

#include <Quorvel/Metadata/ForEachStrongReference.h>
#include <Quorvel/Metadata/MetadataSetOwner.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Dotted.h>

namespace Quorvel::Metadata {

void getChildStrongReferences(MetadataSetOwner const& owner, MetadataSet const& set,
    std::vector<MetadataSet const*>& children, std::set<Types::UUID>& visited, bool withInvalid)
{
    forEachStrongReference(set, withInvalid, [&](Types::UUID const& identity) {
        // A reference to a set that the owner doesn't have is skipped and not marked as visited.
        auto const found = owner.find(MetadataULs::instanceUID(), identity);
        if (found.empty())
            return;
        // The caller keeps visited for the whole walk, so a second reference to the same set
        // throws even if there is no circle.
        if (!visited.insert(identity).second)
            QUORVEL_THROW(InvalidFormat, L"Circular reference for this instanceUID: " + Utils::dotted(identity));
        children.push_back(found.front());
    });
}

void getChildStrongReferencesRecursive(MetadataSetOwner const& owner, MetadataSet const& set,
    std::vector<MetadataSet const*>& children, std::set<Types::UUID>& visited, bool withInvalid, bool depthFirst)
{
    std::vector<MetadataSet const*> pending{&set}; // no recursion: a file decides how deep the sets are nested
    while (!pending.empty()) {
        MetadataSet const* const parent = pending.back();
        pending.pop_back();
        if (depthFirst && parent != &set)
            children.push_back(parent);

        std::vector<MetadataSet const*> next;
        getChildStrongReferences(owner, *parent, next, visited, withInvalid);
        if (!depthFirst)
            children.insert(children.end(), next.begin(), next.end());
        // The last one is taken first, hence the reversal. If A has children B and C, and B has D,
        // depth first gives B D C and otherwise B C D. A itself isn't added.
        pending.insert(pending.end(), next.rbegin(), next.rend());
    }
}

} // namespace Quorvel::Metadata
