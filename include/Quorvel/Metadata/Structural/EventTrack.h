#pragma once

#include <Quorvel/Metadata/Structural/Track.h>

namespace Quorvel::Metadata::Structural {

/// EventTrack is a track of events, which may overlap and leave gaps.
class EventTrack : public Track {
public:
    EventTrack(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the edit rate, in which all positions and durations on the track are given.
    virtual Types::Rational const* eventEditRate() const;
    virtual void eventEditRate(Types::Rational const* value);

    /// Returns how many edit units of the track come before position 0.
    virtual Types::Position const* eventOrigin() const;
    virtual void eventOrigin(Types::Position const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
