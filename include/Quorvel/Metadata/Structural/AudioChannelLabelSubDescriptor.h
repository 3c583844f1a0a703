#pragma once

#include <Quorvel/Metadata/Structural/MCALabelSubDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// AudioChannelLabelSubDescriptor labels one channel, such as the left one.
class AudioChannelLabelSubDescriptor : public MCALabelSubDescriptor {
public:
    using MCALabelSubDescriptor::MCALabelSubDescriptor;
    AudioChannelLabelSubDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the MCALinkID of the group that the channel belongs to. The setter copies it from the group: throws
    /// InvalidState when that belongs to another partition, and InvalidValue when it has none.
    Types::UUID const* soundfieldGroupLinkID() const;
    void soundfieldGroupLinkID(SoundfieldGroupLabelSubDescriptor const& group);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
