/*
 * Turns a wave stream of PCM into SMPTE 302M packets. FormatReader walks the chunks up to the
 * sound and keeps a checked format; each read then takes as many frames as fit the caller's limit
 * and encodes them pair by pair behind a packet header. wave_ and sound_ share one reader, so the
 * walk has to come before sound_ is read, and read sees to that by calling preload.
 */
#include <Quorvel/Essence/Converters/WaveToS302M.h>

#include <Quorvel/DataIO/GuardInput.h>
#include <Quorvel/DataIO/NewSlice.h>
#include <Quorvel/Essence/AES3/S302M/SamplePair.h>
#include <Quorvel/Essence/EditRates.h>
#include <Quorvel/Essence/Wave/FormatChunks.h>
#include <Quorvel/Essence/Wave/WaveReader.h>

#include <algorithm>
#include <optional>
#include <string>

namespace Quorvel::Essence::Converters {

namespace S302M = AES3::S302M;

namespace {

// The payload size is stored in 16 bits, so this bound keeps the cast in read from cutting it.
constexpr std::uint64_t LARGEST_PAYLOAD = 0xFFFF;
constexpr unsigned MOST_CHANNELS = 8;

void checkChannelsAndRate(Wave::FormatPCMChunk const& format)
{
    if (format.numberOfChannels % 2 != 0 || format.numberOfChannels > MOST_CHANNELS)
        QUORVEL_THROW(InvalidFormat, "SMPTE 302M carries 2, 4, 6 or 8 channels.");
    if (static_cast<int>(format.samplesPerSecond) != AES3_SAMPLE_RATE)
        QUORVEL_THROW(InvalidFormat, "SMPTE 302M carries sound of 48 kHz only.");
}

S302M::Header packetHeaderFor(Wave::FormatPCMChunk const& format)
{
    S302M::refuse20Bits(format.bitsPerSample);
    if (format.bitsPerSample != 16 && format.bitsPerSample != 24) {
        QUORVEL_THROW(InvalidFormat,
            L"SMPTE 302M does not support " + std::to_wstring(format.bitsPerSample) + L" bits per sample.");
    }
    S302M::Header header;
    header.numberOfChannels(static_cast<std::uint8_t>(format.numberOfChannels));
    header.bitsPerSample(static_cast<std::uint8_t>(format.bitsPerSample));
    return header;
}

template <typename Codec>
void encodeFrames(DataIO::Slice const& pcm, Wave::FormatPCMChunk const format, std::uint8_t* out)
{
    unsigned const containerSize = format.numberBlockAlign / format.numberOfChannels;
    std::uint8_t const* const end = pcm.data() + pcm.size();
    // The loop ends only if the size is a multiple of the block align, so the caller must pass
    // whole frames.
    for (std::uint8_t const* frame = pcm.data(); frame != end; frame += format.numberBlockAlign) {
        // Skips the low bytes of a container wider than the sample, as wave samples are
        // little-endian. For 3-byte samples in 4-byte containers, reading starts 1 byte into the
        // frame.
        std::uint8_t const* in = frame + containerSize - Codec::PCM_SAMPLE_SIZE;
        // Goes by pairs, which relies on the even channel count that checkChannelsAndRate demands.
        for (unsigned channel = 0; channel < format.numberOfChannels; channel += 2) {
            S302M::SamplePair pair;
            pair.first.sample = Audio::loadSample(in, Codec::PCM_SAMPLE_SIZE);
            pair.second.sample = Audio::loadSample(in + containerSize, Codec::PCM_SAMPLE_SIZE);
            Codec::encode(pair, out);
            in += 2 * containerSize;
            out += Codec::SIZE;
        }
    }
}

} // namespace

/// Keeps the format of PCM sound, and passes over that of any other.
class WaveToS302M::FormatReader : public Wave::WaveReader {
public:
    using WaveReader::WaveReader;

    /// Walks up to the sound on the first call. Gives null when there is none, or none of PCM.
    Wave::FormatPCMChunk const* formatOfSound()
    {
        // The flag is set before the walk, so a walk that throws is not tried again, and later
        // calls give null.
        if (!std::exchange(walked_, true)) {
            gotoNextDataChunk();
            // Both parts are needed: sound may come before any format chunk, and a format may have
            // no sound after it.
            usable_ = format_ && state() == InDataChunk;
        }
        return usable_ ? &*format_ : nullptr;
    }

private:
    void handleFormatChunk(std::uint64_t chunkLength) override
    {
        auto const chunk = Wave::readFormatChunk(reader(), chunkLength);
        std::uint16_t const formatTag = Wave::parseFormatBaseChunk(*chunk).formatTag;
        // Leaves format_ empty instead of throwing, so preload answers false for such sound.
        if (formatTag != Wave::FORMAT_TAG_PCM && formatTag != Wave::FORMAT_TAG_EXTENSIBLE)
            return;
        // An extensible chunk begins with the same fields as a PCM one, so this serves both tags.
        auto format = Wave::parseFormatPCMChunk(*chunk, "Wave PCM Format chunk is shorter than expected");
        if (formatTag == Wave::FORMAT_TAG_EXTENSIBLE) {
            auto const extensible = Wave::parseFormatExtensibleChunk(
                *chunk, "Wave Format Extensible Format chunk is shorter than expected");
            if (extensible.subFormat != Wave::FORMAT_EXTENSIBLE_PCM_LABEL)
                QUORVEL_THROW(InvalidFormat, "Wave file does not contain PCM essence");
        }
        format = Wave::checkedPCMFormat(format);
        checkChannelsAndRate(format);
        // Set last, so that a format refused by one of the checks is never kept.
        format_ = format;
    }

    std::optional<Wave::FormatPCMChunk> format_;
    bool walked_ = false;
    bool usable_ = false;
};

WaveToS302M::WaveToS302M(Templates::SharedPtr<DataIO::SliceSource> wave)
    : wave_(new FormatReader(std::move(wave))),
      sound_(wave_)
{
}

WaveToS302M::~WaveToS302M() = default;

bool WaveToS302M::preload()
{
    return DataIO::guardInput(inputFailed_, [this] { return wave_->formatOfSound() != nullptr; });
}

std::unique_ptr<DataIO::Slice> WaveToS302M::read(std::uint64_t maximumSize)
{
    if (!preload())
        QUORVEL_THROW(InvalidFormat, "Wave file contains invalid data");
    Wave::FormatPCMChunk const& format = *wave_->formatOfSound();
    S302M::Header header = packetHeaderFor(format);
    std::uint64_t const frameSize = S302M::frameSize(header);
    // A frame of 16-bit stereo takes 5 bytes in a packet, so a maximumSize of 1000 gives 200
    // frames. A limit below one frame is raised to one, so the packet can exceed it. The limit
    // covers the payload without the header.
    std::uint64_t const wanted = std::max<std::uint64_t>(std::min(maximumSize, LARGEST_PAYLOAD) / frameSize, 1);

    DataIO::Chain pcm;
    sound_.read(wanted * format.numberBlockAlign, pcm);
    // Counts what has really arrived, which may be less than wanted near the end, and leaves out a
    // partial frame.
    std::uint64_t const frames = pcm.size() / format.numberBlockAlign;
    if (frames == 0)
        return std::make_unique<DataIO::Slice>();

    // Must be set before the packet is allocated and the header serialized, since both use it.
    header.audioPacketSize(static_cast<std::uint16_t>(frames * frameSize));
    auto packet = DataIO::newSlice(header.size() + header.audioPacketSize());
    header.serialize(packet->data());
    S302M::withPairCodec(header, [&]<typename Codec>(Codec) {
        // Joins the chain into one contiguous slice and cuts it at a whole frame, as encodeFrames
        // needs.
        encodeFrames<Codec>(
            *pcm.makeSlice(0, frames * format.numberBlockAlign), format, packet->data() + header.size());
    });
    return packet;
}

} // namespace Quorvel::Essence::Converters
