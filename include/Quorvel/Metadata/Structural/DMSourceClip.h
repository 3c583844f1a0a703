#pragma once

#include <Quorvel/Metadata/Structural/SourceClip.h>

namespace Quorvel::Metadata::Structural {

/// Takes descriptive metadata from a track of another package. For visitors it is no SourceClip.
class DMSourceClip : public SourceClip {
public:
    DMSourceClip(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// The TrackIDs of the tracks that the metadata is about; all when there are none. A track without TrackID is not
    /// added.
    unsigned int tracksCount() const;
    Types::UInt32 const* tracks(unsigned int index) const;
    void appendTracks(Track const& track);
    void removeTracks(unsigned int index);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
