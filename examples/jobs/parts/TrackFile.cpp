#include "TrackFile.h"

#include "BroadcastExtension.h"
#include "EssenceTracks.h"

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Essence/Converters/S331MDemux.h>
#include <Quorvel/GenericContainer/RP224UniversalLabels.h>
#include <Quorvel/Utils/Text.h>

#include <algorithm>
#include <bit>
#include <filesystem>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::Metadata::Structural;
using Labels = GenericContainer::RP224UniversalLabels;
namespace fs = std::filesystem;

namespace {

constexpr char UNKNOWN[] = "Other programs do not know such files.";

/// Returns null unless the track is sound that WAVE files can have, and its format is known.
GenericSoundEssenceDescriptor const* waveFormatOf(FileDescriptor const* descriptor)
{
    auto const kind = containerInfoOf(descriptor).essenceKind;
    auto const* const sound = dynamic_cast<GenericSoundEssenceDescriptor const*>(descriptor);
    bool const isWave = kind == Labels::ESSENCE_BWF || kind == Labels::ESSENCE_AES3 || kind == Labels::ESSENCE_D10 ||
                        kind == Labels::ESSENCE_ALAW;
    bool const isKnown = sound && sound->channelCount() && sound->quantizationBits() && sound->audioSamplingRate();
    return isWave && isKnown ? sound : nullptr;
}

/// Tells what programs need to know of uncompressed pictures.
std::string sizeHintOf(FileDescriptor const* descriptor)
{
    auto const* const pictures = dynamic_cast<GenericPictureEssenceDescriptor const*>(descriptor);
    std::string hint = "Other programs must be told the format of these pictures";
    if (pictures && pictures->storedWidth() && pictures->storedHeight())
        hint += ", which have " + std::to_string(pictures->storedWidth()->value()) + " x " +
                std::to_string(pictures->storedHeight()->value()) + " pixels";
    return hint + ".";
}

/// Copies so many bytes. Throws where they are cut short.
void copy(KLV::Value& essence, std::uint64_t size, DataIO::DataSink& sink)
{
    std::vector<std::uint8_t> buffer(std::min<std::uint64_t>(size, 256 * 1024));
    while (size > 0) {
        std::uint64_t const count = std::min<std::uint64_t>(size, buffer.size());
        essence.readValue(buffer.data(), count);
        sink.write(buffer.data(), count);
        size -= count;
    }
}

/// Has the essence as it is.
class PlainFile : public TrackFile {
public:
    explicit PlainFile(std::wstring const& path) : output_(path) {}

    void append(KLV::Value& essence) override { copy(essence, essence.remaining(), output_.sink()); }
    void finish() override { output_.finish(); }

private:
    OutputFile output_;
};

/// Has the elements of SMPTE ST 436 one behind the other, without the padding of some writers, which would count as
/// further frames.
class DataFile : public TrackFile {
public:
    explicit DataFile(std::wstring const& path) : output_(path) {}

    void append(KLV::Value& essence) override
    {
        std::uint8_t count[2] = {};
        if (essence.remaining() >= sizeof count)
            essence.readValue(count, sizeof count);
        output_.sink().write(count, sizeof count);
        for (int i = ByteCoders::loadBigEndian<std::uint16_t>(count); i > 0; --i)
            copyPacket(essence);
        essence.discard();
    }
    void finish() override { output_.finish(); }

private:
    void copyPacket(KLV::Value& essence)
    {
        std::uint8_t header[14];
        essence.readValue(header, sizeof header);
        output_.sink().write(header, sizeof header);
        std::uint64_t const items = ByteCoders::loadBigEndian<std::uint32_t>(header + 6);
        copy(essence, items * ByteCoders::loadBigEndian<std::uint32_t>(header + 10), output_.sink());
    }

    OutputFile output_;
};

/// Returns the samples per second as WAVE files have them, where sound that was slowed down to film has a fraction.
std::uint32_t wholeRateOf(GenericSoundEssenceDescriptor const& sound)
{
    return static_cast<std::uint32_t>(wholePart(Seconds(sound.audioSamplingRate()->value()) + Seconds(1, 2)));
}

class WaveFile : public TrackFile {
public:
    WaveFile(std::wstring const& path, unsigned int bits, unsigned int channels,
        GenericSoundEssenceDescriptor const& sound, std::uint16_t formatTag, std::string const& extension)
        : output_(path),
          writer_(output_.sink(), bits, wholeRateOf(sound), channels, formatTag, extension)
    {
    }

    void append(KLV::Value& essence) override { writer_.handleData(essence); }
    void finish() override
    {
        output_.sink().seek(0);
        writer_.updateHeader();
        output_.finish();
    }

private:
    OutputFile output_;
    BroadcastWriter writer_;
};

/// Makes PCM of 24 bits of the sound of D-10, which is SMPTE 331M, whatever its descriptor says.
class D10File : public WaveFile, public Essence::Converters::S331MDemux {
public:
    /// An element is split into groups of 1, 2, 4 or 8 channels.
    D10File(std::wstring const& path, GenericSoundEssenceDescriptor const& sound)
        : D10File(path, sound, std::min(std::bit_ceil(sound.channelCount()->value()), 8U))
    {
        ignoreValidChannelFlag(true); // Otherwise compressed sound comes out at full scale.
    }

    void append(KLV::Value& essence) override { handleData(essence); }

private:
    D10File(std::wstring const& path, GenericSoundEssenceDescriptor const& sound, unsigned int channels)
        : WaveFile(path, 24, channels, sound, Essence::Wave::FORMAT_TAG_PCM, {}),
          S331MDemux(static_cast<std::uint8_t>(channels))
    {
    }

    void handleGroupFormat(std::uint8_t, Templates::Rational<int> const&, std::uint8_t) override {}
    void handleGroupData(std::size_t group, KLV::Value& samples) override
    {
        if (group == 0)
            WaveFile::append(samples);
    }
};

/// A folder with a file for each picture.
class PictureFolder : public TrackFile {
public:
    PictureFolder(std::wstring const& path, std::wstring extension)
        : path_(Utils::wstringToString(path)),
          unfinished_(fs::path(path_) += ".part"),
          extension_(std::move(extension))
    {
        fs::remove_all(unfinished_);
        fs::create_directory(unfinished_);
    }
    ~PictureFolder() override
    {
        std::error_code ignored;
        fs::remove_all(unfinished_, ignored);
    }

    void append(KLV::Value& essence) override
    {
        std::string const number = std::to_string(1'000'000 + ++count_).substr(1);
        PlainFile file(pathOf(unfinished_ / number) + extension_);
        file.append(essence);
        file.finish();
    }
    void finish() override { fs::rename(unfinished_, path_); }

private:
    fs::path const path_;
    fs::path const unfinished_;
    std::wstring const extension_;
    int count_ = 0;
};

} // namespace

FileForm formOf(FileDescriptor const* descriptor)
{
    if (waveFormatOf(descriptor))
        return {L".wav"};
    auto const [kind, wrapKind] = containerInfoOf(descriptor);
    bool const isInFrames = wrapKind == Labels::WRAP_FRAME;
    switch (kind) {
    case Labels::ESSENCE_MPEG_ES:
        if (dynamic_cast<GenericSoundEssenceDescriptor const*>(descriptor))
            return {L".mp2"};
        return {isMPEG4(descriptor) ? L".m4v" : L".m2v"};
    case Labels::ESSENCE_D10:
        return {L".m2v"};
    case Labels::ESSENCE_AVC_BYTE_STREAM:
        return {L".h264"};
    case Labels::ESSENCE_DV:
        return {L".dv"};
    case Labels::ESSENCE_VC3:
        return {L".vc3"};
    case Labels::ESSENCE_JPEG2000:
        return {L".j2c"};
    case Labels::ESSENCE_AAC_ADTS:
        return {L".aac"};
    case Labels::ESSENCE_ACES:
        if (isInFrames)
            return {.extension = L".exr", .isSequence = true};
        return {.extension = L".exr", .hint = "Other programs read only the first of these pictures."};
    case Labels::ESSENCE_PRORES:
        return {.extension = L".prores", .hint = "Other programs do not read ProRes without a container."};
    case Labels::ESSENCE_UNCOMPRESSED:
        return {.extension = L".yuv", .hint = sizeHintOf(descriptor)};
    case Labels::ESSENCE_ANC:
        return {.extension = L".anc", .hint = UNKNOWN, .needsAllFrames = isInFrames};
    case Labels::ESSENCE_VBI:
        return {.extension = L".vbi", .hint = UNKNOWN, .needsAllFrames = isInFrames};
    default:
        return {.extension = L".bin", .hint = UNKNOWN};
    }
}

std::unique_ptr<TrackFile> createTrackFile(
    std::wstring const& path, FileDescriptor const* descriptor, std::string const& broadcastExtension)
{
    FileForm const form = formOf(descriptor);
    if (form.isSequence)
        return std::make_unique<PictureFolder>(path, form.extension);
    std::wstring const file = path + form.extension;
    if (form.needsAllFrames)
        return std::make_unique<DataFile>(file);
    auto const* const sound = waveFormatOf(descriptor);
    if (!sound)
        return std::make_unique<PlainFile>(file);
    auto const kind = containerInfoOf(descriptor).essenceKind;
    if (kind == Labels::ESSENCE_D10)
        return std::make_unique<D10File>(file, *sound);
    bool const isALaw = kind == Labels::ESSENCE_ALAW;
    return std::make_unique<WaveFile>(file, isALaw ? 8 : sound->quantizationBits()->value(),
        sound->channelCount()->value(), *sound, isALaw ? Essence::Wave::FORMAT_TAG_ALAW : Essence::Wave::FORMAT_TAG_PCM,
        broadcastExtension);
}

} // namespace Jobs
