#pragma once

#include <Quorvel/Metadata/Structural/SubDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// A font or an image that a timed text document needs.
class TimedTextResourceSubDescriptor : public SubDescriptor {
public:
    using SubDescriptor::SubDescriptor;
    TimedTextResourceSubDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// By which the document refers to it.
    Types::UUID const* ancillaryResourceID() const;
    void ancillaryResourceID(Types::UUID const* value);

    Types::UTF16String const* mimeMediaType() const;
    void mimeMediaType(Types::UTF16String const* value);

    /// The number of the partitions that hold it.
    Types::UInt32 const* bodySID() const;
    void bodySID(Types::UInt32 const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
