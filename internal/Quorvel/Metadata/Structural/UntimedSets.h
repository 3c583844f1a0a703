#pragma once

#include <Quorvel/MetaMetadata/MetaAttributes.h>

#include <unordered_set>

namespace Quorvel::Metadata {

class MetadataSet;
class PartitionMetadata;

} // namespace Quorvel::Metadata

namespace Quorvel::Metadata::Structural {

/// The sequences of the static and event tracks of a partition and the DM segments in them, which need no duration. It
/// looks for them once, when it is first asked, so it is good until the sets change.
class UntimedSets {
public:
    /// Whether the property is the duration of such a set.
    bool mayLack(MetadataSet const& set, MetaMetadata::MetaAttribute const& attribute);

private:
    void find(PartitionMetadata const& metadata);

    PartitionMetadata const* metadata_ = nullptr;
    std::unordered_set<MetadataSet const*> sets_;
};

} // namespace Quorvel::Metadata::Structural
