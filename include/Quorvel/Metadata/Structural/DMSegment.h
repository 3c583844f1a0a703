#pragma once

#include <Quorvel/Metadata/Structural/CommentMarker.h>

namespace Quorvel::Metadata::Structural {

/// DMSegment is a stretch of a track that descriptive metadata is about.
class DMSegment : public CommentMarker {
public:
    DMSegment(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// These properties list the TrackIDs of the tracks that the segment describes. An empty list means all. A track
    /// without a TrackID is not added.
    unsigned int tracksCount() const;
    Types::UInt32 const* tracks(unsigned int index) const;
    void appendTrack(Track const& track);
    void removeTrack(unsigned int index);

    /// Returns the descriptive metadata itself.
    MetadataSet* dmFramework() const;
    void dmFramework(MetadataSet const* framework);

    /// Identifies this piece of descriptive metadata. Its framework and objects link to it.
    Types::UUID const* descriptiveMetadataPlugInID() const;
    void descriptiveMetadataPlugInID(Types::UUID const* value);

    /// Returns the scheme that it follows, and the application that it is meant for.
    Types::UniversalLabel const* descriptiveMetadataScheme() const;
    void descriptiveMetadataScheme(Types::UniversalLabel const* value);
    Types::UTF16String const* descriptiveMetadataApplicationEnvironmentID() const;
    void descriptiveMetadataApplicationEnvironmentID(Types::UTF16String const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
