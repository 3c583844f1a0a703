#pragma once

#include <Quorvel/Metadata/Structural/TrackableMetadataSet.h>

namespace Quorvel::Metadata::Structural {

/// StructuralComponent is a stretch of a track.
class StructuralComponent : public TrackableMetadataSet {
public:
    using TrackableMetadataSet::TrackableMetadataSet;

    /// Returns the kind of the track, such as picture, sound or timecode.
    virtual Types::UniversalLabel const* dataDefinition() const;
    virtual void dataDefinition(Types::UniversalLabel const* value);

    /// Returns the duration in edit units of the track, or -1 when it is not known.
    virtual Types::Length const* duration() const;
    virtual void duration(Types::Length const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
