#pragma once

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/Metadata/PartitionMetadata.h>

#include <cstdint>

namespace Quorvel::MXFIO {

class PartitionMetadataSerializationListener;

/// The many small writes of a partition are collected in blocks of this size.
inline constexpr std::uint64_t PARTITION_BLOCK_SIZE = 10'240;

/// Returns the size with the fill item that takes it to the next grid line.
std::uint64_t alignedSize(std::uint64_t size, std::uint32_t kagSize);

/// Tells the listener, which may be null, of a partition, and returns the bytes that it adds to the header metadata.
DataIO::Chain askForExtraBytes(PartitionMetadataSerializationListener* listener, std::uint64_t offset,
    Packs::PartitionPack::PartitionKind kind, Metadata::PartitionMetadata& metadata);

/// The bytes of a partition that its HeaderByteCount counts: the primer pack, the sets, the host's extra bytes and a
/// fill item. The first writing and the rewriting both use this class, so that they cannot differ.
class MetadataArea {
public:
    /// `kagSize` is the KAGSize of the partition pack, to which the Preface is aligned.
    MetadataArea(Metadata::PartitionMetadata& metadata, Metadata::PartitionMetadata::SerializationOrder order,
        DataIO::Chain const& extraBytes, std::uint32_t kagSize);

    /// Returns the size without the closing fill item.
    std::uint64_t contentSize() const { return contentSize_; }

    /// Appends exactly `headerByteCount` bytes, which must be at least the content size, or throws.
    void write(std::uint64_t headerByteCount, DataIO::Chain& output) const;

private:
    Metadata::PartitionMetadata& metadata_;
    Metadata::PartitionMetadata::SerializationOrder order_;
    DataIO::Chain const& extraBytes_;
    std::uint64_t contentSize_;
};

} // namespace Quorvel::MXFIO
