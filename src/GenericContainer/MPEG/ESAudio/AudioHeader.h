#pragma once

#include <Quorvel/DataIO/MemoryBitReader.h>
#include <Quorvel/Utils/BitField.h>

#include <cstdint>

namespace Quorvel::GenericContainer::MPEG::ESAudio {

/// The header of an MPEG audio frame (ISO/IEC 11172-3), as far as wrapping needs it.
struct AudioHeader {
    static constexpr std::uint32_t SIZE = 4;
    static constexpr std::uint16_t SYNCWORD = 0x7FF;

    /// MPEG-2 has half the sampling frequencies of MPEG-1, and what is known as MPEG-2.5 a quarter.
    enum Version : std::uint8_t { MPEG_2_5, RESERVED_VERSION, MPEG_2, MPEG_1 };
    enum Layer : std::uint8_t { RESERVED_LAYER, LAYER_III, LAYER_II, LAYER_I };

    Utils::BitField<std::uint16_t, 11> syncword;
    /// The version is the last bit of the syncword and the ID.
    Utils::BitField<std::uint8_t, 2> version;
    Utils::BitField<std::uint8_t, 2> layer;
    Utils::BitField<std::uint8_t, 4> bitrate_index;
    Utils::BitField<std::uint8_t, 2> sampling_frequency;
    Utils::Flag padding_bit;
    Utils::BitField<std::uint8_t, 2> mode;

    void load(DataIO::MemoryBitReader& reader);
};

/// Returns false for reserved values and for the free format. The other functions need a valid header.
bool validHeader(AudioHeader const* header);
/// Returns the sampling frequency in Hz.
int getSamplingRate(AudioHeader const* header);
/// Returns the bit rate in kbit/s.
int getBitRate(AudioHeader const* header);
int getSamplesPerFrame(AudioHeader const* header);
/// Returns the bytes of a frame, its header included.
std::uint32_t getFrameLength(AudioHeader const* header, bool padding);
/// Tells whether some frames are padded to keep the bit rate, as they are at 44100, 22050 and 11025 Hz.
bool needsPadding(AudioHeader const* header);

} // namespace Quorvel::GenericContainer::MPEG::ESAudio
