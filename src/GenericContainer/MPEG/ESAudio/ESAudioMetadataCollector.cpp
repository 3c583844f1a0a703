/*
 * Builds the descriptor of an MPEG audio track from a frame header. Every header goes through
 * receiveAudioHeader, which counts the unit and creates the descriptor only when countUnit asks
 * for it. The values come from the functions of AudioHeader and from tables indexed by the channel
 * mode, so the header must be valid.
 */
#include "ESAudioMetadataCollector.h"

#include "AudioHeader.h"

#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/GenericContainer/SoundCodings.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/MPEGAudioDescriptor.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

namespace Quorvel::GenericContainer::MPEG::ESAudio {

using namespace Metadata::Structural;

namespace {

using namespace SoundCodings;

// The index is the mode: stereo, joint stereo, dual channel or single channel.
constexpr std::uint8_t ELECTROSPATIALFORMULATION[] = {4, 0, 1, 2};
// The mode has two bits, so its values 0 to 3 all lie within both tables; only mode 3 has a single
// channel.
constexpr std::uint32_t CHANNELCOUNT[] = {2, 2, 2, 1};

Types::UniversalLabel const& compressionLabel(AudioHeader const* header)
{
    if (header->layer != AudioHeader::LAYER_I)
        return MPEG1L23();
    return header->version == AudioHeader::MPEG_1 ? MPEG1L1() : MPEG2L1();
}

} // namespace

ESAudioMetadataCollector::ESAudioMetadataCollector(Setup const& setup, Types::UniversalLabel const& containerLabel)
    : MetadataBuilder(setup),
      containerLabel_(containerLabel)
{
}

void ESAudioMetadataCollector::receiveAudioHeader(
    AudioHeader const* header, Templates::Rational<int> editRate, Templates::Rational<int> frameRate)
{
    // This must be called for each frame, even after the descriptor exists, because it also does
    // the counting.
    if (countUnit(DataDefinitionULs::audio(), editRate)) {
        // The rate has to be stored first, since createDescriptors passes frameRate_ on to the new
        // descriptor.
        frameRate_ = frameRate;
        createDescriptors(header);
    }
}

void ESAudioMetadataCollector::createDescriptors(AudioHeader const* header)
{
    auto& descriptor = createDescriptor<MPEGAudioDescriptor>(
        StructuralMetadataKeys::mpegAudioDescriptor(), containerLabel_, frameRate_);
    SoundValues const values{
        .audioSamplingRate = getSamplingRate(header),
        .channelCount = CHANNELCOUNT[header->mode],
        .quantizationBits = 16,
        .locked = false,
        .electroSpatialFormulation = ELECTROSPATIALFORMULATION[header->mode],
        .soundEssenceCompression = compressionLabel(header),
    };
    describe(descriptor, values);
    setProperty(descriptor, &MPEGAudioDescriptor::mpegAudioBitRate, static_cast<std::uint32_t>(getBitRate(header)));
}

} // namespace Quorvel::GenericContainer::MPEG::ESAudio
