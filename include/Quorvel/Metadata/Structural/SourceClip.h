#pragma once

#include <Quorvel/Metadata/Structural/SourceReference.h>

namespace Quorvel::Metadata::Structural {

/// SourceClip plays a part of a track of another package.
class SourceClip : public SourceReference {
public:
    using SourceReference::SourceReference;
    SourceClip(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns where the part begins, in edit units of this track.
    Types::Position const* startPosition() const;
    void startPosition(Types::Position const* value);

    /// Returns the package that the clip refers to; null when there is none or the partition does not have it. The
    /// setter stores its PackageUID, and for null the UMID of all zeros.
    GenericPackage* sourcePackage() const;
    void sourcePackage(GenericPackage const* package);

    /// Stores the TrackID of the track, and 0 for null.
    void sourceTrack(Track const* track);
    using SourceReference::sourceTrack;

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
