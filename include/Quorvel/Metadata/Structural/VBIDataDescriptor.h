#pragma once

#include <Quorvel/Metadata/Structural/GenericDataEssenceDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// VBIDataDescriptor describes lines of the vertical blanking interval. Visitors get it as a
/// GenericDataEssenceDescriptor.
class VBIDataDescriptor : public GenericDataEssenceDescriptor {
public:
    VBIDataDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);
};

} // namespace Quorvel::Metadata::Structural
