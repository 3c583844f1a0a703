/*
 * Counts the raw data blocks of AAC frames and turns the properties of the stream into an audio
 * descriptor with a sub-descriptor. The descriptors are created when countUnit asks for them. A
 * channel count that the header leaves open is filled in by the first call that knows it, which
 * may be the same one. Only createDescriptors sets awaitsChannelCount_, so descriptor_ is never
 * null where that flag is true.
 */
#include "AACMetadataCollector.h"

#include "AACStream.h"

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/GenericContainer/SubDescriptors.h>
#include <Quorvel/Metadata/Structural/AACSubDescriptor.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/MPEGAudioDescriptor.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

namespace Quorvel::GenericContainer::MPEG::AAC {

using namespace Metadata::Structural;

namespace {

/// The index is channel_configuration. With 0 a program config element gives the count.
constexpr std::uint32_t AAC_CHANNEL_COUNTS[] = {0, 1, 2, 3, 4, 5, 6, 8};

constexpr KLV::ValueLabel<"0d.04.02.02.02.04.ff.ff.00"> SOUND_ESSENCE_COMPRESSION_TEMPLATE;
constexpr int STANDARD_BYTE = 13; // The byte of the profile follows it.
enum Standard : std::uint8_t { MPEG2_AAC = 3, MPEG4_AAC = 4 };
enum Profile : std::uint8_t { WITHOUT_SBR = 1, WITH_SBR = 2 };

} // namespace

AACMetadataCollector::AACMetadataCollector(Setup const& setup, Types::UniversalLabel const& essenceContainer)
    : MetadataBuilder(setup),
      essenceContainer_(essenceContainer)
{
}

void AACMetadataCollector::processEditUnit(
    AACStream const& stream, int blockCount, Templates::Rational<int> const& editRate)
{
    if (finished_)
        return;
    if (countUnit(DataDefinitionULs::audio(), editRate, blockCount))
        createDescriptors(stream);
    if (awaitsChannelCount_ && stream.programChannelCount != 0) {
        awaitsChannelCount_ = false;
        auto const* const present = descriptor_->channelCount(); // The host may have set one meanwhile.
        if (!present || present->value() == 0)
            describe(*descriptor_, SoundValues{.channelCount = stream.programChannelCount});
    }
}

// frameRate_ has to be set first, because it is passed to the new descriptor and is what
// sampleRate returns.
void AACMetadataCollector::createDescriptors(AACStream const& stream)
{
    frameRate_ = stream.frameRate();
    descriptor_ = &createDescriptor<MPEGAudioDescriptor>(
        StructuralMetadataKeys::mpegAudioDescriptor(), essenceContainer_, frameRate_);
    // A channel_configuration of 7 gives 8 channels, and 0 gives 0 until a program config element
    // supplies the count. For a stream with ID 0 and SBR, bytes 13 and 14 of the compression label
    // become 4 and 2.
    SoundValues const values{
        .audioSamplingRate = stream.audioSamplingRate(),
        .channelCount = AAC_CHANNEL_COUNTS[stream.header.channel_configuration],
        .quantizationBits = 16,
        .locked = false,
        .soundEssenceCompression = withBytes(SOUND_ESSENCE_COMPRESSION_TEMPLATE(), STANDARD_BYTE,
            {stream.header.ID ? MPEG2_AAC : MPEG4_AAC, stream.hasSBR ? WITH_SBR : WITHOUT_SBR}),
    };
    describe(*descriptor_, values);
    awaitsChannelCount_ = stream.header.channel_configuration == 0;
    createSubDescriptor(stream);
}

void AACMetadataCollector::createSubDescriptor(AACStream const& stream)
{
    auto& sub = appendSubDescriptor<AACSubDescriptor>(
        partitionMetadata(), *descriptor_, StructuralMetadataKeys::aacSubDescriptor());
    // This is the index of the core frequency, without the doubling by SBR. For index 6 with SBR
    // the descriptor says 48000 Hz, while the sub-descriptor keeps 6, which stands for 24000 Hz.
    setProperty(sub, &AACSubDescriptor::aacSamplingFrequency, stream.header.sampling_frequency_index.data());
    setProperty(sub, &AACSubDescriptor::aacChannelConfiguration, stream.header.channel_configuration.data());
}

} // namespace Quorvel::GenericContainer::MPEG::AAC
