#pragma once

#include <Quorvel/Packs/PartitionPack.h>

#include <cstdint>

namespace Quorvel::DataIO {
class Chain;
}
namespace Quorvel::Metadata {
class PartitionMetadata;
}

namespace Quorvel::MXFIO {

/// Lets a host act before each partition is written or rewritten, whether that has header metadata or not.
class PartitionMetadataSerializationListener {
public:
    virtual ~PartitionMetadataSerializationListener() = default;

    /// A partition is about to be written at `offset`, which counts from the header partition pack. The host may still
    /// change the header metadata.
    virtual void beforeSerialization(
        std::uint64_t offset, Packs::PartitionPack::PartitionKind kind, Metadata::PartitionMetadata& metadata) = 0;
    /// Appends the KLV packets that are to stand right behind the sets of that partition. They count as header
    /// metadata, and a partition without header metadata drops them.
    virtual void appendExtraBytes(DataIO::Chain& bytes) = 0;
};

} // namespace Quorvel::MXFIO
