#pragma once

#include <Quorvel/Metadata/Structural/TrackableMetadataSet.h>

namespace Quorvel::Metadata::Structural {

/// PackageMarkerObject marks the part of a material package that is meant to be played.
class PackageMarkerObject : public TrackableMetadataSet {
public:
    PackageMarkerObject(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the track in whose edit units the marks are given.
    virtual Types::UInt32 const* timebaseReferenceTrackID() const;
    virtual void timebaseReferenceTrackID(Types::UInt32 const* value);

    virtual Types::Position const* packageMarkInPosition() const;
    virtual void packageMarkInPosition(Types::Position const* value);
    virtual Types::Position const* packageMarkOutPosition() const;
    virtual void packageMarkOutPosition(Types::Position const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
