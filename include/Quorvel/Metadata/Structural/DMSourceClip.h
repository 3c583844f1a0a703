#pragma once

#include <Quorvel/Metadata/Structural/SourceClip.h>

namespace Quorvel::Metadata::Structural {

/// DMSourceClip takes descriptive metadata from a track of another package. For visitors it is no SourceClip.
class DMSourceClip : public SourceClip {
public:
    DMSourceClip(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// These properties list the TrackIDs of the tracks that the clip describes. An empty list means all. A track
    /// without a TrackID is not added.
    unsigned int tracksCount() const;
    Types::UInt32 const* tracks(unsigned int index) const;
    void appendTracks(Track const& track);
    void removeTracks(unsigned int index);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
