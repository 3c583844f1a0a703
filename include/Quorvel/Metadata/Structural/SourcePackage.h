#pragma once

#include <Quorvel/Metadata/Structural/GenericPackage.h>

namespace Quorvel::Metadata::Structural {

/// Essence in this file or elsewhere, or what it was made from, such as a tape.
class SourcePackage : public GenericPackage {
public:
    SourcePackage(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Describes the essence of the package; often a MultipleDescriptor with one descriptor for each track.
    GenericDescriptor* descriptor() const;
    void descriptor(GenericDescriptor const* descriptor);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
