/*
 * Describes AES3 sound with a generic sound descriptor. updateMetadata counts the units and
 * creates the descriptor when countUnit asks for it; finishMetadata must come last and corrects
 * the word length, which the analyzer may have learned only later.
 */
#include <Quorvel/GenericContainer/AES3/AES3MetadataCollector.h>

#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/GenericSoundEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

namespace Quorvel::GenericContainer::AES3 {

using namespace Metadata::Structural;
using Templates::Rational;

AES3MetadataCollector::AES3MetadataCollector(Setup const& setup, Types::UniversalLabel const& label)
    : MetadataBuilder(setup),
      label_(label)
{
}

void AES3MetadataCollector::updateMetadata(AES3Info const& info)
{
    if (countUnit(DataDefinitionULs::audio(), info.editRate))
        createDescriptors(info);
}

void AES3MetadataCollector::finishMetadata(AES3Info const& info)
{
    // The descriptor is null if no unit led to its creation; finish still has to run then. Only
    // the quantization bits are given, since the other values were described at creation.
    if (descriptor_)
        describe(*descriptor_, SoundValues{.quantizationBits = info.quantizationBits});
    finish();
}

void AES3MetadataCollector::createDescriptors(AES3Info const& info)
{
    descriptor_ = &createDescriptor<GenericSoundEssenceDescriptor>(
        StructuralMetadataKeys::genericSoundEssenceDescriptor(), label_, info.editRate);
    describe(*descriptor_, SoundValues{.audioSamplingRate = info.audioSamplingRate,
                               .channelCount = info.channelCount,
                               .quantizationBits = info.quantizationBits,
                               .locked = info.locked});
}

} // namespace Quorvel::GenericContainer::AES3
