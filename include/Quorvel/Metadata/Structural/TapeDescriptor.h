/*
 * Adds no properties to those of PhysicalDescriptor, only a type of its own and the two accept
 * overrides through which a visitor can tell tapes from other physical descriptors.
 */
#pragma once

#include <Quorvel/Metadata/Structural/PhysicalDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// TapeDescriptor describes a tape.
class TapeDescriptor : public PhysicalDescriptor {
public:
    using PhysicalDescriptor::PhysicalDescriptor;
    TapeDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
