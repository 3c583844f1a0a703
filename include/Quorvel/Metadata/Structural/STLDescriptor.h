#pragma once

#include <Quorvel/Metadata/Structural/EventTextDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// STLDescriptor describes subtitles in EBU STL form.
class STLDescriptor : public EventTextDescriptor {
public:
    using EventTextDescriptor::EventTextDescriptor;
    STLDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the timecode from which the times in the subtitles count.
    Types::Position const* stlReferencePointTimecode() const;
    void stlReferencePointTimecode(Types::Position const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
