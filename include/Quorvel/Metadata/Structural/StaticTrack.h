#pragma once

#include <Quorvel/Metadata/Structural/Track.h>

namespace Quorvel::Metadata::Structural {

/// StaticTrack is a track without time: what is on it holds for the whole package.
class StaticTrack : public Track {
public:
    StaticTrack(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
