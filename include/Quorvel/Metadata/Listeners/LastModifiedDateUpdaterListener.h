#pragma once

#include <Quorvel/Metadata/Listeners/ChangeRecorder.h>

namespace Quorvel::Metadata::Listeners {

/// LastModifiedDateUpdaterListener gives the packages and the preface the date of the commit when they, or anything
/// that they own, have changed. A host adds it before the changes and calls `commit` after them.
class LastModifiedDateUpdaterListener final : public ChangeRecorder {
private:
    void mark(PartitionMetadata& metadata, std::vector<MetadataSet*> const& changedSets) override;
};

} // namespace Quorvel::Metadata::Listeners
