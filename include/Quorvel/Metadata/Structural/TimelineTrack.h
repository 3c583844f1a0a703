#pragma once

#include <Quorvel/Metadata/Structural/Track.h>

namespace Quorvel::Metadata::Structural {

/// TimelineTrack is a track whose components follow each other without gaps.
class TimelineTrack : public Track {
public:
    TimelineTrack(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the edit rate, in which all positions and durations on the track are given.
    virtual Types::Rational const* editRate() const;
    virtual void editRate(Types::Rational const* value);

    /// Returns how many edit units of the essence come before position 0. They are the precharge; clips and timecodes
    /// begin at position 0.
    virtual Types::Position const* origin() const;
    virtual void origin(Types::Position const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
