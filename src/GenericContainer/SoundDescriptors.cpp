/*
 * Fills in audio descriptor properties: block size and byte rate for WAVE, and the channel status
 * for AES3. The channel status is given once and entered for every channel alike.
 */
#include <Quorvel/GenericContainer/SoundDescriptors.h>

#include <Quorvel/Essence/AES3/ChannelStatus.h>
#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/Metadata/Structural/AES3AudioEssenceDescriptor.h>

namespace Quorvel::GenericContainer {

using namespace Metadata::Structural;

namespace {

constexpr std::uint8_t STATUS_MODE_MINIMUM = 1;
constexpr std::uint8_t STATUS_MODE_STANDARD = 2;

} // namespace

void describeSampleFrames(
    WAVEAudioEssenceDescriptor& descriptor, std::uint16_t blockAlign, std::uint32_t bytesPerSecond)
{
    setProperty(descriptor, &WAVEAudioEssenceDescriptor::blockAlign, blockAlign);
    setProperty(descriptor, &WAVEAudioEssenceDescriptor::avgBps, bytesPerSecond);
}

void describeChannelStatus(
    AES3AudioEssenceDescriptor& descriptor, unsigned int numberOfChannels, Essence::AES3::ChannelStatus const& status)
{
    // The mode depends on the CRC alone: 0 selects the minimum mode, any other value the standard
    // one.
    Types::UInt8 const mode(status.crc() != 0 ? STATUS_MODE_STANDARD : STATUS_MODE_MINIMUM);
    Types::DataStream const block(status.rawBuffer(), status.serializedSize());
    // Channels are numbered from 0, and a channel count of 0 adds no entries.
    for (unsigned int channel = 0; channel < numberOfChannels; ++channel) {
        descriptor.addChannelStatusMode(channel, mode);
        descriptor.addFixedChannelStatusData(channel, block);
    }
}

} // namespace Quorvel::GenericContainer
