/*
 * Extends the generic sound descriptor with the bit rate of MPEG sound.
 */
#pragma once

#include <Quorvel/Metadata/Structural/GenericSoundEssenceDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// MPEGAudioDescriptor describes MPEG sound.
class MPEGAudioDescriptor : public GenericSoundEssenceDescriptor {
public:
    MPEGAudioDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// The bit rate is in kbit/s.
    Types::UInt32 const* mpegAudioBitRate() const;
    // A stream of 192000 bit/s has the value 192 here, while the bit rates of the MPEG video
    // classes count single bits.
    void mpegAudioBitRate(Types::UInt32 const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
