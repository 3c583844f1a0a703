#pragma once

#include <Quorvel/Metadata/Structural/Segment.h>

namespace Quorvel::Metadata::Structural {

/// Event is something that happens at a time on an event track.
class Event : public Segment {
public:
    using Segment::Segment;

    /// Returns where the event starts, in edit units of the track.
    virtual Types::Position const* eventStartPosition() const;
    virtual void eventStartPosition(Types::Position const* value);

    virtual Types::UTF16String const* eventComment() const;
    virtual void eventComment(Types::UTF16String const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
