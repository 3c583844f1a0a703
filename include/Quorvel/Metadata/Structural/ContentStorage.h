#pragma once

#include <Quorvel/Metadata/Structural/TrackableMetadataSet.h>

namespace Quorvel::Metadata::Structural {

/// ContentStorage lists all packages, and where in the file their essence is.
class ContentStorage : public TrackableMetadataSet {
public:
    ContentStorage(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    unsigned int packagesCount() const;
    GenericPackage* package(unsigned int index) const;
    void appendPackage(GenericPackage const* package);
    void removePackage(unsigned int index);

    /// Returns the package with that PackageUID, listed here or not; null when there is none.
    GenericPackage* package(Types::UMID32 const& packageUID) const;

    unsigned int essenceContainerDataCount() const;
    EssenceContainerData* essenceContainerData(unsigned int index) const;
    void appendEssenceContainerData(EssenceContainerData const* data);
    void removeEssenceContainerData(unsigned int index);

    /// Returns the Essence Container Data set of the package with that PackageUID, listed here or not, or null when
    /// there is none.
    EssenceContainerData* essenceContainerData(Types::UMID32 const& packageUID) const;

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
