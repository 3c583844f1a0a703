#pragma once

#include "DictionaryIndex.h"
#include "ReferenceMap.h"

namespace Quorvel::Metadata {
class PartitionMetadata;
}

namespace Quorvel::XML2Partition {

/// Looks through a document, before any set is made, for what the import cannot rewrite and so must not change.
///
/// It reserves the local tags that dark data uses without a label. It returns the InstanceUIDs that stay as they are:
/// those whose bytes occur in dark data or in a UUID value, and that no set of the partition has yet.
ReferenceMap survey(
    xercesc::DOMElement const& root, DictionaryIndex const& index, Metadata::PartitionMetadata& metadata);

} // namespace Quorvel::XML2Partition
