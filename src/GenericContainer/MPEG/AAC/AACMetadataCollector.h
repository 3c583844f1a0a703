#pragma once

#include <Quorvel/GenericContainer/MetadataBuilder.h>
#include <Quorvel/Types/UniversalLabel.h>

namespace Quorvel::Metadata::Structural {
class MPEGAudioDescriptor;
}

namespace Quorvel::GenericContainer::MPEG::AAC {

struct AACStream;

/// Describes AAC with an MPEG audio descriptor and an AAC sub-descriptor. The samples that it counts are raw data
/// blocks.
class AACMetadataCollector : public MetadataBuilder {
public:
    AACMetadataCollector(Setup const& setup, Types::UniversalLabel const& essenceContainer);

    /// Counts a frame of that many raw data blocks.
    void processEditUnit(AACStream const& stream, int blockCount, Templates::Rational<int> const& editRate);

    Templates::Rational<int> sampleRate() const override { return frameRate_; }

private:
    void createDescriptors(AACStream const& stream);
    void createSubDescriptor(AACStream const& stream);

    Types::UniversalLabel essenceContainer_;
    Templates::Rational<int> frameRate_;
    Metadata::Structural::MPEGAudioDescriptor* descriptor_ = nullptr;
    bool awaitsChannelCount_ = false;
};

} // namespace Quorvel::GenericContainer::MPEG::AAC
