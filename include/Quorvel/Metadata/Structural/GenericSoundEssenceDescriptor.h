#pragma once

#include <Quorvel/Metadata/Structural/FileDescriptor.h>

namespace Quorvel::Metadata::Structural {

/// GenericSoundEssenceDescriptor describes sound.
class GenericSoundEssenceDescriptor : public FileDescriptor {
public:
    using FileDescriptor::FileDescriptor;
    GenericSoundEssenceDescriptor(MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the number of samples per second.
    Types::Rational const* audioSamplingRate() const;
    void audioSamplingRate(Types::Rational const* value);

    /// Tells whether the number of samples per video frame is fixed.
    Types::Boolean const* lockedUnlocked() const;
    void lockedUnlocked(Types::Boolean const* value);

    /// Returns how many dBm stand for 0 VU.
    Types::Int8 const* audioRefLevel() const;
    void audioRefLevel(Types::Int8 const* value);

    /// Returns how the channels belong together, such as stereo or mid and side.
    Types::UInt8 const* electroSpatialFormulation() const;
    void electroSpatialFormulation(Types::UInt8 const* value);

    Types::UInt32 const* channelCount() const;
    void channelCount(Types::UInt32 const* value);

    /// Returns the number of bits of each sample.
    Types::UInt32 const* quantizationBits() const;
    void quantizationBits(Types::UInt32 const* value);

    /// Returns the gain that brings speech to its normal level, in dB.
    Types::Int8 const* dialNorm() const;
    void dialNorm(Types::Int8 const* value);

    Types::UniversalLabel const* soundEssenceCompression() const;
    void soundEssenceCompression(Types::UniversalLabel const* value);

    /// Returns the edit rate of the pictures that the sound was made for.
    Types::Rational const* referenceImageEditRate() const;
    void referenceImageEditRate(Types::Rational const* value);

    /// Returns the level of the alignment signal, in dBFS.
    Types::Int8 const* referenceAudioAlignmentLevel() const;
    void referenceAudioAlignmentLevel(Types::Int8 const* value);

    void accept(Metadata::Visitors::MetadataSetVisitor& visitor) const override;
    void accept(Metadata::Visitors::NonConstMetadataSetVisitor& visitor) override;
};

} // namespace Quorvel::Metadata::Structural
