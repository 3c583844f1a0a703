#pragma once

#include <Quorvel/Metadata/Structural/FileDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// SMPTE331MTimeDateItemDescriptor describes the time and date stamps of a content package.
class SMPTE331MTimeDateItemDescriptor : public FileDescriptor {
public:
    SMPTE331MTimeDateItemDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    Types::Rational const* dateTimeRate() const;
    void dateTimeRate(Types::Rational const* value);
    Types::Boolean const* dateTimeDropFrame() const;
    void dateTimeDropFrame(Types::Boolean const* value);

    /// Tells whether the stamps are embedded in other essence.
    Types::Boolean const* dateTimeEmbeded() const;
    void dateTimeEmbeded(Types::Boolean const* value);

    Types::UniversalLabel const* dateTimeKind() const;
    void dateTimeKind(Types::UniversalLabel const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
