#pragma once

#include <Quorvel/Metadata/Structural/Event.h>

namespace Quorvel::Metadata::Structural {

/// CommentMarker is an event with a comment.
class CommentMarker : public Event {
public:
    using Event::Event;

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
