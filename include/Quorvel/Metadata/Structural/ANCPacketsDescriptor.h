#pragma once

#include <Quorvel/Metadata/Structural/GenericDataEssenceDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// ANCPacketsDescriptor describes ancillary data packets. Visitors get it as a GenericDataEssenceDescriptor.
class ANCPacketsDescriptor : public GenericDataEssenceDescriptor {
public:
    ANCPacketsDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);
};

} // namespace Quorvel::Metadata::Structural
