/*
 * Reads the header of an MPEG audio frame and derives the sampling rate, bit rate and frame length
 * from it. After load, validHeader has to accept the header before the other functions are used,
 * since they take its fields as table indexes and divide by the sampling rate.
 */
#include "AudioHeader.h"

namespace Quorvel::GenericContainer::MPEG::ESAudio {

namespace {

constexpr int FREE_FORMAT = 0;
// The bit rate table has columns 0 to 14, so this index would read past its end.
constexpr int FORBIDDEN_BITRATE_INDEX = 15;
constexpr int RESERVED_SAMPLING_FREQUENCY = 3;
constexpr int LAYER_I_SLOT_SIZE = 4; // The slots of the other layers are bytes.

/// The indexes are the version and sampling_frequency.
constexpr int SAMPLING_FREQ[4][3] = {{11025, 12000, 8000}, {}, {22050, 24000, 16000}, {44100, 48000, 32000}};

/// The first index is 0 for MPEG-1 and 1 for the lower frequencies. Layers I to III and bitrate_index follow.
constexpr int BITRATE_AUDIO[2][3][15] = {
    {
        {0, 32, 64, 96, 128, 160, 192, 224, 256, 288, 320, 352, 384, 416, 448},
        {0, 32, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 384},
        {0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320},
    },
    {
        {0, 32, 48, 56, 64, 80, 96, 112, 128, 144, 160, 176, 192, 224, 256},
        {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160},
        {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160},
    },
};

} // namespace

// The fields must be read in this order, and the skipped bits keep the later ones aligned.
void AudioHeader::load(DataIO::MemoryBitReader& reader)
{
    syncword.load(reader);
    version.load(reader);
    layer.load(reader);
    reader.skipBits(1); // protection_bit
    bitrate_index.load(reader);
    sampling_frequency.load(reader);
    padding_bit.load(reader);
    reader.skipBits(1); // private_bit
    mode.load(reader);
}

// The syncword isn't examined here; a caller that hasn't searched for it must compare it
// separately.
bool validHeader(AudioHeader const* header)
{
    return header->bitrate_index != FREE_FORMAT && header->bitrate_index != FORBIDDEN_BITRATE_INDEX &&
           header->sampling_frequency != RESERVED_SAMPLING_FREQUENCY &&
           header->version != AudioHeader::RESERVED_VERSION && header->layer != AudioHeader::RESERVED_LAYER;
}

int getSamplingRate(AudioHeader const* header) { return SAMPLING_FREQ[header->version][header->sampling_frequency]; }

int getBitRate(AudioHeader const* header)
{
    int const family = header->version == AudioHeader::MPEG_1 ? 0 : 1;
    // The layer codes run backwards, LAYER_I being 3 and LAYER_III 1, so the difference gives rows
    // 0 to 2.
    return BITRATE_AUDIO[family][AudioHeader::LAYER_I - header->layer][header->bitrate_index];
}

int getSamplesPerFrame(AudioHeader const* header)
{
    if (header->layer == AudioHeader::LAYER_I)
        return 384;
    return header->layer == AudioHeader::LAYER_III && header->version != AudioHeader::MPEG_1 ? 576 : 1152;
}

std::uint32_t getFrameLength(AudioHeader const* header, bool padding)
{
    int const slotSize = header->layer == AudioHeader::LAYER_I ? LAYER_I_SLOT_SIZE : 1;
    int const bytesPerSecond = getBitRate(header) * 1000 / 8;
    // The division rounds down to whole slots, and only then are slots turned into bytes. Layer
    // III of MPEG-1 at 128 kbit/s and 44100 Hz has 1152 * 16,000 / 44,100 = 417 bytes, or 418 with
    // padding.
    int const slots = getSamplesPerFrame(header) / slotSize * bytesPerSecond / getSamplingRate(header);
    return static_cast<std::uint32_t>((slots + (padding ? 1 : 0)) * slotSize);
}

// Index 0 selects 11025, 22050 or 44100 Hz, whichever the version.
bool needsPadding(AudioHeader const* header) { return header->sampling_frequency == 0; }

} // namespace Quorvel::GenericContainer::MPEG::ESAudio
