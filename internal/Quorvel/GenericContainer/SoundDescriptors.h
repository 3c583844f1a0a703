#pragma once

#include <cstdint>

namespace Quorvel::Essence::AES3 {
class ChannelStatus;
}

namespace Quorvel::Metadata::Structural {
class AES3AudioEssenceDescriptor;
class WAVEAudioEssenceDescriptor;
} // namespace Quorvel::Metadata::Structural

namespace Quorvel::GenericContainer {

/// Sets BlockAlign and AvgBps.
void describeSampleFrames(Metadata::Structural::WAVEAudioEssenceDescriptor& descriptor, std::uint16_t blockAlign,
    std::uint32_t bytesPerSecond);

/// Gives every channel the same status. Its mode is "standard" when the block has a CRC, and else "minimum".
void describeChannelStatus(Metadata::Structural::AES3AudioEssenceDescriptor& descriptor, unsigned int numberOfChannels,
    Essence::AES3::ChannelStatus const& status);

} // namespace Quorvel::GenericContainer
