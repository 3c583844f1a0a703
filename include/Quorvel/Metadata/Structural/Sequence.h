#pragma once

#include <Quorvel/Metadata/Structural/TrackableMetadataSet.h>

namespace Quorvel::Metadata::Structural {

/// Sequence lists the components of a track, one after the other. Visitors do not get it as a StructuralComponent.
class Sequence : public TrackableMetadataSet {
public:
    Sequence(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// These properties mean what they do in StructuralComponent. The owner of the sequence sees to it that they agree
    /// with its components.
    Types::UniversalLabel const* dataDefinition() const;
    void dataDefinition(Types::UniversalLabel const* value);
    Types::Length const* duration() const;
    void duration(Types::Length const* value);

    unsigned int structuralComponentsCount() const;
    StructuralComponent* structuralComponent(unsigned int index) const;
    void addStructuralComponent(unsigned int index, StructuralComponent const* component);
    void removeStructuralComponent(unsigned int index);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
