#pragma once

#include <Quorvel/Types/UUID.h>

#include <set>
#include <vector>

namespace Quorvel::Metadata {

class MetadataSet;
class MetadataSetOwner;

// Both append the sets that a set owns, and remember in `visited` which they have met. They throw InvalidFormat for a
// set that is met again, and pass over references to sets that are not there. References of invalid elements count
// only with `withInvalid`.

/// Appends the sets to which the set itself has a strong reference.
void getChildStrongReferences(MetadataSetOwner const& owner, MetadataSet const& set,
    std::vector<MetadataSet const*>& children, std::set<Types::UUID>& visited, bool withInvalid);

/// Appends all sets that are below the set: each child followed by what is below it or, when not `depthFirst`, all
/// children of a set followed by what is below them.
void getChildStrongReferencesRecursive(MetadataSetOwner const& owner, MetadataSet const& set,
    std::vector<MetadataSet const*>& children, std::set<Types::UUID>& visited, bool withInvalid, bool depthFirst);

} // namespace Quorvel::Metadata
