#pragma once

#include <Quorvel/Metadata/Structural/MCALabelSubDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// SoundfieldGroupLabelSubDescriptor labels channels that are heard together, such as 5.1.
class SoundfieldGroupLabelSubDescriptor : public MCALabelSubDescriptor {
public:
    using MCALabelSubDescriptor::MCALabelSubDescriptor;
    SoundfieldGroupLabelSubDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// These properties list the MCALinkIDs of the groups that this one belongs to. They are copied from the groups:
    /// throws InvalidState when a group belongs to another partition, and InvalidValue when it has none.
    unsigned int groupOfSoundfieldGroupsLinkIDCount() const;
    Types::UUID const* groupOfSoundfieldGroupsLinkID(unsigned int index) const;
    void addGroupOfSoundfieldGroupsLinkID(unsigned int index, GroupOfSoundfieldGroupsLabelSubDescriptor const& group);
    void removeGroupOfSoundfieldGroupsLinkID(unsigned int index);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
