/*
 * Adds a coding label to FileDescriptor and serves as the base for more specific data descriptors
 * such as EventTextDescriptor.
 */
#pragma once

#include <Quorvel/Metadata/Structural/FileDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// GenericDataEssenceDescriptor describes essence that is neither picture nor sound.
class GenericDataEssenceDescriptor : public FileDescriptor {
public:
    using FileDescriptor::FileDescriptor;
    GenericDataEssenceDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    Types::UniversalLabel const* dataEssenceCoding() const;
    void dataEssenceCoding(Types::UniversalLabel const* value);

    // A subclass that overrides neither accept reaches visitors as this type, as Filler does with
    // StructuralComponent.
    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
