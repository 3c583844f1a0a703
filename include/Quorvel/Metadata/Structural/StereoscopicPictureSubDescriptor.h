#pragma once

#include <Quorvel/Metadata/Structural/SubDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// StereoscopicPictureSubDescriptor marks pictures that come in pairs, for the left and the right eye.
class StereoscopicPictureSubDescriptor : public SubDescriptor {
public:
    using SubDescriptor::SubDescriptor;
    StereoscopicPictureSubDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
