#pragma once

#include <Quorvel/Metadata/Structural/StructuralComponent.h>

namespace Quorvel::Metadata::Structural {

/// Segment is a component that can stand on its own.
class Segment : public StructuralComponent {
public:
    using StructuralComponent::StructuralComponent;

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
