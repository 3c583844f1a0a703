#pragma once

#include <Quorvel/Metadata/Structural/StructuralComponent.h>

namespace Quorvel::Metadata::Structural {

/// TimecodeComponent is the timecode that runs along a package.
class TimecodeComponent : public StructuralComponent {
public:
    TimecodeComponent(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the nearest whole number of frames per second.
    Types::UInt16 const* roundedTimecodeBase() const;
    void roundedTimecodeBase(Types::UInt16 const* value);

    /// Returns the timecode at position 0, as a count of frames.
    Types::Position const* startTimecode() const;
    void startTimecode(Types::Position const* value);

    Types::Boolean const* dropFrame() const;
    void dropFrame(Types::Boolean const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
