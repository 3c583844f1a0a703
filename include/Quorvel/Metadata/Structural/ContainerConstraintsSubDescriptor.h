/*
 * Declares a set that adds no properties to those of SubDescriptor, so what it tells lies in its
 * presence and type.
 */
#pragma once

#include <Quorvel/Metadata/Structural/SubDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// ContainerConstraintsSubDescriptor marks essence in a constrained generic container.
class ContainerConstraintsSubDescriptor : public SubDescriptor {
public:
    using SubDescriptor::SubDescriptor;
    ContainerConstraintsSubDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    // This overload is not const, so a const set takes only a MetadataSetVisitor.
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
