#pragma once

#include <Quorvel/Metadata/Listeners/NullMetadataListener.h>

namespace Quorvel::Metadata::Listeners {

/// CommitableListener gathers changes and acts on them when it is told to. A host adds it to the header metadata before
/// the first change, and calls `commit` after the last one, before the metadata is written.
class CommitableListener : public PartitionMetadataListener {
public:
    virtual void commit() = 0;
};

/// NullCommitableListener gathers nothing, for listeners that care for a few events only.
class NullCommitableListener : public Detail::NullListener<CommitableListener> {};

} // namespace Quorvel::Metadata::Listeners
