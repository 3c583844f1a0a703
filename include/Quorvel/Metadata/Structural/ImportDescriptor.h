/*
 * Gives files of another format a descriptor class of their own, which adds no properties to those
 * of PhysicalDescriptor.
 */
#pragma once

#include <Quorvel/Metadata/Structural/PhysicalDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// ImportDescriptor describes a file of another format.
class ImportDescriptor : public PhysicalDescriptor {
public:
    using PhysicalDescriptor::PhysicalDescriptor;
    // This hides any inherited constructor with the same parameters.
    ImportDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
