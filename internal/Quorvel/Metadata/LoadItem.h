#pragma once

#include <Quorvel/Types/LocalTag.h>

#include <cstdint>
#include <span>

namespace Quorvel::Metadata {

class MetadataSet;
class PartitionDictionary;

/// One property as it stands in a local set.
struct Item {
    Types::LocalTag tag;
    std::uint64_t length; // as claimed: more than there is when the set ends before
    std::span<std::uint8_t const> bytes;
};

/// Stores the property in the element that it belongs to: one of the set's class, or else a new invalid one.
void loadItem(MetadataSet& set, Item const& item, PartitionDictionary const& dictionary, bool strict);

} // namespace Quorvel::Metadata
