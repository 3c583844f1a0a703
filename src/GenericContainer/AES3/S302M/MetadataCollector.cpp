/*
 * Describes SMPTE 302M sound with an AES3 descriptor. processEditUnit counts the edit units of a
 * chunk and, when countUnit asks for it, lets createDescriptors translate the decoder's info into
 * properties. Some channel status fields have their bits turned round on the way, and the data
 * type of compressed sound is mapped to a coding label.
 */
#include <Quorvel/GenericContainer/AES3/S302M/MetadataCollector.h>

#include <Quorvel/Essence/AES3/Bursts.h>
#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/GenericContainer/SoundCodings.h>
#include <Quorvel/GenericContainer/SoundDescriptors.h>
#include <Quorvel/Metadata/Structural/AES3AudioEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Templates/Fractions.h>

#include <algorithm>
#include <optional>

namespace Quorvel::GenericContainer::AES3::S302M {

using namespace Metadata::Structural;
using Templates::Rational;

namespace {

constexpr unsigned CHANNEL_MODE_BITS = 4;
constexpr unsigned EMPHASIS_BITS = 3;
constexpr unsigned AUXILIARY_MODE_BITS = 3;

/// Turns a channel status field into the value of its property, in which the bit that is sent first counts most.
std::uint8_t reversed(std::uint32_t field, unsigned width)
{
    unsigned value = 0;
    for (unsigned bit = 0; bit < width; ++bit)
        value = value << 1 | (field >> bit & 1);
    return static_cast<std::uint8_t>(value);
}

// Returns no label for a data type outside this list, so the descriptor is given no compression
// then.
std::optional<Types::UniversalLabel> codingOf(std::uint8_t dataType)
{
    switch (dataType) {
    case Essence::AES3::DATA_TYPE_AC3:
        return SoundCodings::ATSC52();
    case Essence::AES3::DATA_TYPE_MPEG1_LAYER1:
        return SoundCodings::MPEG1L1();
    case Essence::AES3::DATA_TYPE_MPEG1_LAYER23:
        return SoundCodings::MPEG1L23();
    case Essence::AES3::DATA_TYPE_MPEG2_LAYER1:
        return SoundCodings::MPEG2L1();
    case Essence::AES3::DATA_TYPE_DOLBY_E:
        return SoundCodings::DOLBY_E();
    default:
        return std::nullopt;
    }
}

} // namespace

MetadataCollector::MetadataCollector(Setup const& setup, Types::UniversalLabel const& label)
    : MetadataBuilder(setup),
      label_(label)
{
}

void MetadataCollector::processEditUnit(
    Essence::AES3::AES3Info const& info, Rational<int> const& editRate, std::uint32_t editUnitCount)
{
    // A first chunk shorter than half an edit unit arrives with a count of 0. It is raised to 1 as
    // long as there are no essence tracks, so that very short sound is still counted. Later a 0
    // stays 0.
    if (countUnit(DataDefinitionULs::audio(), editRate, std::max(editUnitCount, noEssenceTracks() ? 1u : 0u)))
        createDescriptors(info);
}

void MetadataCollector::createDescriptors(Essence::AES3::AES3Info const& info)
{
    auto& descriptor = createDescriptor<AES3AudioEssenceDescriptor>(
        StructuralMetadataKeys::aes3AudioEssenceDescriptor(), label_, editRate_);
    describe(descriptor, SoundValues{.audioSamplingRate = info.samplingFrequency,
                             .channelCount = info.numberOfChannels,
                             .quantizationBits = info.bitsPerSample,
                             .locked = !info.lockIndication,
                             .electroSpatialFormulation = reversed(info.channelMode, CHANNEL_MODE_BITS),
                             .soundEssenceCompression = codingOf(info.dataType)});
    // The last argument is the number of bytes per second. The rate is rounded up, so a fractional
    // one is not understated: 48000/1.001 Hz becomes 47953, and with blocks of 6 bytes that makes
    // 287718.
    describeSampleFrames(descriptor, info.blockAlign, info.blockAlign * roundedUp(info.samplingFrequency));
    describeChannelStatus(descriptor, info.numberOfChannels, info.channelStatusData);
    setProperty(descriptor, &AES3AudioEssenceDescriptor::emphasis, reversed(info.audioSignalEmphasis, EMPHASIS_BITS));
    setProperty(descriptor, &AES3AudioEssenceDescriptor::auxBitsMode,
        reversed(info.useOfAuxiliarySampleBits, AUXILIARY_MODE_BITS));
}

} // namespace Quorvel::GenericContainer::AES3::S302M
