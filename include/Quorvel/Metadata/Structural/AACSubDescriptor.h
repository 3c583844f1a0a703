#pragma once

#include <Quorvel/Metadata/Structural/SubDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// AACSubDescriptor adds the parameters of AAC sound, as in the headers of its frames.
class AACSubDescriptor : public SubDescriptor {
public:
    AACSubDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    Types::UInt8 const* aacSamplingFrequency() const;
    void aacSamplingFrequency(Types::UInt8 const* value);
    Types::UInt8 const* aacChannelConfiguration() const;
    void aacChannelConfiguration(Types::UInt8 const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
