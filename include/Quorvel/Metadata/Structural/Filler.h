#pragma once

#include <Quorvel/Metadata/Structural/StructuralComponent.h>

namespace Quorvel::Metadata::Structural {

/// Filler is a gap on a track. Visitors get it as a StructuralComponent.
class Filler : public StructuralComponent {
public:
    Filler(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);
};

} // namespace Quorvel::Metadata::Structural
