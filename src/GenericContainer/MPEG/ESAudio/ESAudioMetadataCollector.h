#pragma once

#include <Quorvel/GenericContainer/MetadataBuilder.h>
#include <Quorvel/Types/UniversalLabel.h>

namespace Quorvel::GenericContainer::MPEG::ESAudio {

struct AudioHeader;

/// Describes MPEG audio by its first frame. The samples that it counts are frames.
class ESAudioMetadataCollector : public MetadataBuilder {
public:
    ESAudioMetadataCollector(Setup const& setup, Types::UniversalLabel const& containerLabel);

    void receiveAudioHeader(
        AudioHeader const* header, Templates::Rational<int> editRate, Templates::Rational<int> frameRate);

    Templates::Rational<int> sampleRate() const override { return frameRate_; }

private:
    void createDescriptors(AudioHeader const* header);

    Types::UniversalLabel containerLabel_;
    Templates::Rational<int> frameRate_;
};

} // namespace Quorvel::GenericContainer::MPEG::ESAudio
