#pragma once

#include <Quorvel/Metadata/Structural/SubDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// TimedTextResourceSubDescriptor is a font or an image that a timed text document needs.
class TimedTextResourceSubDescriptor : public SubDescriptor {
public:
    using SubDescriptor::SubDescriptor;
    TimedTextResourceSubDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the identifier by which the document refers to the resource.
    Types::UUID const* ancillaryResourceID() const;
    void ancillaryResourceID(Types::UUID const* value);

    Types::UTF16String const* mimeMediaType() const;
    void mimeMediaType(Types::UTF16String const* value);

    /// Returns the BodySID of the generic stream that holds the resource.
    Types::UInt32 const* bodySID() const;
    void bodySID(Types::UInt32 const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
