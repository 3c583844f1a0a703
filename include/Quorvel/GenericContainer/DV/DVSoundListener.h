#pragma once

#include <Quorvel/DataIO/Slice.h>

#include <memory>

namespace Quorvel::GenericContainer::DV {

/// What a DV analyzer hands the sound of each picture to, as soon as it has read the picture.
class DVSoundListener {
public:
    virtual ~DVSoundListener() = default;

    /// Receives the sound of one channel frame: two interleaved channels of 16-bit little-endian PCM. `channelPair` is
    /// the number of the DIF channel, 0 to 3. A sample that holds the audio error code has become 0. There is no call
    /// for a channel frame without sound.
    virtual void handleSoundFrame(std::unique_ptr<DataIO::Slice> audio, unsigned int channelPair) = 0;
};

} // namespace Quorvel::GenericContainer::DV
