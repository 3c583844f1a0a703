#pragma once

#include <Quorvel/Templates/SharedPtr.h>

namespace Quorvel::Metadata {
class PartitionMetadata;
}

namespace Quorvel::Packs {
class PartitionPack;
}

namespace Quorvel::MXFIO {

/// This is the interface through which readers see a partition.
class AbstractPartition {
public:
    virtual ~AbstractPartition() = default;

    /// Returns the header metadata, which is null when the partition has none.
    virtual Templates::SharedPtr<Metadata::PartitionMetadata> metadata() const = 0;
    virtual Packs::PartitionPack const& partitionPack() const = 0;
    /// Tells whether the last walk through the partition has reached its end.
    virtual bool partitionEnded() const = 0;
};

} // namespace Quorvel::MXFIO
