#pragma once

#include <Quorvel/Metadata/Structural/GenericDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// PhysicalDescriptor describes where the essence was before it came into a file.
class PhysicalDescriptor : public GenericDescriptor {
public:
    using GenericDescriptor::GenericDescriptor;

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
