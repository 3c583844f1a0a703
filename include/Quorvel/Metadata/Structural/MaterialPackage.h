#pragma once

#include <Quorvel/Metadata/Structural/GenericPackage.h>

namespace Quorvel::Metadata::Structural {

/// MaterialPackage is the timeline that the file plays: its clips say which part of which source package comes when.
class MaterialPackage : public GenericPackage {
public:
    MaterialPackage(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the part of the timeline to play, when it is not all.
    PackageMarkerObject* packageMarker() const;
    void packageMarker(PackageMarkerObject const* marker);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
