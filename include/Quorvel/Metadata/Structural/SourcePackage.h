#pragma once

#include <Quorvel/Metadata/Structural/GenericPackage.h>

namespace Quorvel::Metadata::Structural {

/// SourcePackage describes essence in this file or elsewhere, or what the essence was made from, such as a tape.
class SourcePackage : public GenericPackage {
public:
    SourcePackage(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the descriptor of the package's essence, which is often a MultipleDescriptor with one descriptor for
    /// each track.
    GenericDescriptor* descriptor() const;
    void descriptor(GenericDescriptor const* descriptor);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
