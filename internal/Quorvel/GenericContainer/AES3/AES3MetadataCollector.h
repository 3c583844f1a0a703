#pragma once

#include <Quorvel/GenericContainer/AES3/AES3Info.h>
#include <Quorvel/GenericContainer/MetadataBuilder.h>
#include <Quorvel/Types/UniversalLabel.h>

namespace Quorvel::Metadata::Structural {
class GenericSoundEssenceDescriptor;
}

namespace Quorvel::GenericContainer::AES3 {

/// Describes SMPTE 331M AES3 elements with a generic sound descriptor.
class AES3MetadataCollector : public MetadataBuilder {
public:
    AES3MetadataCollector(Setup const& setup, Types::UniversalLabel const& label);

    /// Counts an element. The first one makes the track and the descriptor.
    void updateMetadata(AES3Info const& info);
    /// Writes the word length as it is known at the end, and the durations.
    void finishMetadata(AES3Info const& info);

private:
    void createDescriptors(AES3Info const& info);

    Types::UniversalLabel label_;
    Metadata::Structural::GenericSoundEssenceDescriptor* descriptor_ = nullptr;
};

} // namespace Quorvel::GenericContainer::AES3
