#pragma once

#include <Quorvel/Metadata/Structural/TrackableMetadataSet.h>

namespace Quorvel::Metadata::Structural {

/// EssenceContainerData says which partitions hold the essence of a package.
class EssenceContainerData : public TrackableMetadataSet {
public:
    EssenceContainerData(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the PackageUID of that package.
    Types::UMID32 const* linkedPackageUID() const;
    void linkedPackageUID(Types::UMID32 const* value);

    /// Returns the package itself; null when the partition does not have it. The setter stores its PackageUID.
    GenericPackage* linkedPackage() const;
    void linkedPackage(GenericPackage const* package);

    /// Returns the stream identifiers by which partitions name the essence container and its index table.
    Types::UInt32 const* bodySID() const;
    void bodySID(Types::UInt32 const* value);
    Types::UInt32 const* indexSID() const;
    void indexSID(Types::UInt32 const* value);

    /// Tells whether index tables stand before the essence or behind it, and whether they leave out edit units.
    Types::Boolean const* precedingIndexTable() const;
    void precedingIndexTable(Types::Boolean const* value);
    Types::Boolean const* followingIndexTable() const;
    void followingIndexTable(Types::Boolean const* value);
    Types::Boolean const* isSparse() const;
    void isSparse(Types::Boolean const* value);

    /// Tells whether the essence stands in one partition only.
    Types::Boolean const* singularPartitionUsage() const;
    void singularPartitionUsage(Types::Boolean const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
