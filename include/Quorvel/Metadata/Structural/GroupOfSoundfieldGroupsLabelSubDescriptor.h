#pragma once

#include <Quorvel/Metadata/Structural/MCALabelSubDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// GroupOfSoundfieldGroupsLabelSubDescriptor labels groups that belong together, such as a programme with its
/// commentary.
class GroupOfSoundfieldGroupsLabelSubDescriptor : public MCALabelSubDescriptor {
public:
    using MCALabelSubDescriptor::MCALabelSubDescriptor;
    GroupOfSoundfieldGroupsLabelSubDescriptor(
        MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
