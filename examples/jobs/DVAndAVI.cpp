/*
 * Opens DV and AVI sources as separate analyzers for the pictures and for each sound, so that each
 * can become a track. `openAVI` goes by the type of each stream: pictures go through `picturesOf`,
 * PCM through the `soundOf` that applies a delay, and DV with its own sound goes on to `openDV`.
 * Every analyzer reads a source that was opened for it alone, which is why an `Opener` is handed
 * around and not a stream. `DVSound` turns the sound within DV pictures into plain PCM that keeps
 * step with them.
 */
#include "DVAndAVI.h"

#include "parts/AVIStreams.h"
#include "parts/PulledSource.h"
#include "parts/Slices.h"
#include "parts/SteadyAnalyzers.h"

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/AVI/AVIReader.h>
#include <Quorvel/Essence/Converters/PCMToWave.h>
#include <Quorvel/GenericContainer/DV/DVInfo.h>
#include <Quorvel/GenericContainer/DV/DVSoundListener.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <stdexcept>
#include <string_view>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using namespace Quorvel::GenericContainer;
using ByteCoders::loadLittleEndian;

namespace {

using PCMFormat = Essence::Converters::PCMToWave::WaveHeaderStructure;

constexpr int PCM = 1;

Templates::SharedPtr<Wave::WaveEssenceAnalyzer> soundOf(Bytes const& pcm, PCMFormat const& format)
{
    Bytes const wave(new Essence::Converters::PCMToWave(pcm, format));
    return Templates::SharedPtr<Wave::WaveEssenceAnalyzer>(new Wave::WaveEssenceAnalyzer(wave));
}

// DV

/// The sound of one channel pair, which lasts as long as the pictures. There is silence where the stream has none.
class DVSound : public PulledSource, public Noting, DV::DVListener, DV::DVSoundListener {
public:
    static constexpr int SAMPLING_RATE = 48'000;
    static constexpr int SAMPLE_SIZE = 4; // This is that of two channels with 16 bits.

    DVSound(Bytes const& stream, unsigned int pair) : analyzer_(stream, this), pair_(pair)
    {
        analyzer_.setSoundListener(this);
    }

    Notes notes(Seconds const& /*essenceSeconds*/) const override
    {
        if (correctedSamples_ == 0)
            return {};
        return {"The sound of channel pair " + std::to_string(pair_ + 1) +
                " was not locked to the pictures. To keep it in step, " + std::to_string(correctedSamples_) +
                " samples were repeated or left out."};
    }

private:
    // Reads one picture and writes the sound that is due. This follows from the total duration and
    // not from the picture alone, so fractions of a sample do not add up to a drift. At 29.97
    // pictures a second each lasts 1601.6 samples: the total is 1601 after the first and 3203
    // after the second, which is therefore due 1602 if 1601 were written.
    void makePiece() override
    {
        EditUnit picture;
        if (!analyzer_.nextEditUnit(picture))
            return close();
        // The time is added before the test below, so that the second of two pictures is due the
        // samples of both: at 50 pictures a second, 960 and 960 make 1920.
        seconds_ = seconds_ + Seconds(picture.duration);
        // At 720p two pictures share their sound, which may come with the second.
        if (isFirstOfTwo_ = picture.duration < Rate(1, 40) && !isFirstOfTwo_; isFirstOfTwo_)
            return;
        // The move leaves `sound_` null, so a later picture without sound gets silence and not
        // this sound again.
        auto const sound = std::move(sound_);
        std::uint64_t const samples = seconds_.numerator() * SAMPLING_RATE / seconds_.denominator();
        std::uint64_t const missing = samples - absoluteOffset() / SAMPLE_SIZE;
        write(sound ? inStep(*sound, missing) : filled(missing * SAMPLE_SIZE, 0));
    }

    /// Many camcorders record a few samples more or less than a picture lasts. This repeats some or leaves some out,
    /// evenly spread. Sound that is locked to the pictures stays as it is.
    std::unique_ptr<DataIO::Slice> inStep(DataIO::Slice const& sound, std::uint64_t wanted)
    {
        constexpr std::uint64_t DEVIATION_OF_LOCKED_SOUND = 2;
        std::uint64_t const count = sound.size() / SAMPLE_SIZE;
        std::uint64_t const excess = std::max(count, wanted) - std::min(count, wanted);
        // The difference is one from the total, as `wanted` includes what earlier pieces had too
        // much or too little. Where 1601 samples are due and 1600 come, the next piece is due one
        // more.
        if (excess <= tolerance_) {
            auto unchanged = std::make_unique<DataIO::Slice>(sound);
            if (count > wanted && analyzer_.done())
                unchanged->removeSuffix(excess * SAMPLE_SIZE); // It ends with the pictures.
            return unchanged;
        }
        // Once the difference has passed 32 samples, the sound counts as not locked. From here on
        // a piece is corrected as soon as it is off by more than 2.
        tolerance_ = DEVIATION_OF_LOCKED_SOUND;
        correctedSamples_ += excess;
        auto corrected = newSlice(wanted * SAMPLE_SIZE);
        // The division comes before the multiplication by the sample size, so each copy starts at
        // a whole sample. With 4 samples for 6 the indexes are 0, 0, 1, 2, 2, 3, and with 6 for 4
        // they are 0, 1, 3, 4.
        for (std::uint64_t i = 0; i < wanted; ++i)
            std::copy_n(
                sound.data() + i * count / wanted * SAMPLE_SIZE, SAMPLE_SIZE, corrected->data() + i * SAMPLE_SIZE);
        return corrected;
    }

    void processEditUnit(DV::DVInfo& info) override
    {
        if (info.isAudioValid() && info.getAudioSamplingRate() != SAMPLING_RATE)
            throw std::runtime_error("The sound of the DV stream has another sampling rate than 48 kHz.");
    }

    void handleSoundFrame(std::unique_ptr<DataIO::Slice> sound, unsigned int pair) override
    {
        if (pair == pair_)
            sound_ = std::move(sound);
    }

    DV::DVEssenceAnalyzer analyzer_;
    unsigned int const pair_;
    std::unique_ptr<DataIO::Slice> sound_; // of the picture that was read last
    Seconds seconds_;
    bool isFirstOfTwo_ = false;
    std::uint64_t tolerance_ = 32; // in samples
    std::uint64_t correctedSamples_ = 0;
};

Templates::SharedPtr<DVAnalyzer> picturesOfDV(Bytes const& stream, DVOptions const& options)
{
    Templates::SharedPtr<DVAnalyzer> const pictures(new DVAnalyzer(stream));
    pictures->ignoreAudio(true); // It gets tracks of its own.
    pictures->markAudioAsInvalid(options.marksSoundAsInvalid);
    return pictures;
}

// AVI

std::string charactersOf(std::uint32_t code)
{
    // The first character is in the lowest byte, so 0x34363278 gives "x264" and then "X264". The
    // mask keeps the value within what `toupper` takes.
    std::string characters;
    for (int i = 0; i < 4; ++i, code >>= 8)
        characters += static_cast<char>(std::toupper(code & 0xFF));
    return characters;
}

bool isDV(std::string const& compression)
{
    // The code has four characters, so one with three letters comes with a blank behind it. "DVC "
    // is found as well, since a blank follows it in this list.
    constexpr std::string_view CODES = "DVSD DVHD DVH1 DVSL DV25 DV50 CDVC CDV5 DVC DVCS DVIS PDVC";
    return CODES.find(compression) != CODES.npos;
}

/// Returns the name that `analyzerOf` has for the compression, or an empty one.
std::wstring kindOf(std::string const& compression)
{
    struct {
        std::string_view codes;
        std::wstring kind;
    } const rows[] = {
        {"H264 X264 AVC1", L"h264"},
        {"MPG1 MPG2 MPEG", L"m2v"},
        {"FMP4 XVID DIVX DX50 MP4V", L"m4v"},
    };
    for (auto const& [codes, kind] : rows)
        if (codes.find(compression) != codes.npos)
            return kind;
    return L"";
}

Analyzer picturesOf(
    std::string const& compression, AVIHeader const& header, Opener const& open, AVIOptions const& options)
{
    bool const repeatsLost = isDV(compression);
    // Each call opens the source anew, so a second try does not start in the middle of a stream
    // that was partly read.
    auto const openStream = [&] { return openAVIPictures(open(), header, repeatsLost); };
    if (repeatsLost) {
        Bytes const stream = openStream();
        return watch(picturesOfDV(stream, options.dv), stream);
    }
    if (std::wstring const kind = kindOf(compression); !kind.empty()) {
        // `preload` is called here so that a mismatch of the rate shows within this block. The
        // second try passes 0 in place of the rate in the header. Other exceptions go on to the
        // caller.
        try {
            Analyzer const pictures = analyzerOf(kind, openStream(), header.unitsPerSecond());
            pictures->preload();
            return pictures;
        } catch (Exceptions::EditRateMismatch const&) {
            return analyzerOf(kind, openStream(), Rate(0)); // Some AVI files count fields.
        }
    }
    if (!options.openPictures)
        throw std::runtime_error("The AVI file has pictures of the kind " + compression + ", which is not known.");
    return options.openPictures(compression, openStream(), header.unitsPerSecond());
}

/// Reads a WAVEFORMATEXTENSIBLE structure, or only its first part.
PCMFormat pcmFormatOf(Essence::AVI::AVIStreamInfo const& info)
{
    constexpr int EXTENSIBLE = 0xFFFE;
    // The 26 bytes reach just behind the format tag of the extended part, at offset 24. A shorter
    // structure leaves zeros, so an extensible one that is cut before this gives the tag 0 and is
    // refused.
    std::array<std::uint8_t, 26> bytes{};
    std::copy_n(info.format, std::min<std::size_t>(info.formatSize, bytes.size()), bytes.begin());
    auto const word = [&](std::size_t offset) { return loadLittleEndian<std::uint16_t>(&bytes[offset]); };
    auto const doubleWord = [&](std::size_t offset) { return loadLittleEndian<std::uint32_t>(&bytes[offset]); };
    std::uint16_t const formatTag = word(0) == EXTENSIBLE ? word(24) : word(0);
    if (formatTag != PCM)
        throw std::runtime_error("The sound of the AVI file is not PCM.");
    return {.bitsPerSample = word(14),
        .numberOfChannels = word(2),
        .numberBlockAlign = word(12),
        .samplesPerSecond = doubleWord(4),
        .avgBytesPerSecond = doubleWord(8),
        .formatTag = PCM};
}

Analyzer soundOf(
    Essence::AVI::AVIStreamInfo const& info, AVIHeader const& header, Seconds const& delay, Bytes const& file)
{
    if (delay < 0)
        throw std::runtime_error("The sound of the AVI file starts " + inSeconds(-delay) + " before the pictures.");
    Bytes const stream = openAVIStream(file, header);
    auto const sound = soundOf(stream, pcmFormatOf(info));
    sound->startSilenceDuration(delay);
    return watch(sound, stream);
}

} // namespace

std::vector<Analyzer> openDV(wchar_t const* path, DVOptions const& options) { return openDV(openerOf(path), options); }

std::vector<Analyzer> openDV(Opener const& open, DVOptions const& options)
{
    Bytes const stream = open();
    auto const pictures = picturesOfDV(stream, options);
    if (!pictures->preload())
        throw std::runtime_error("This is no DV stream.");
    std::vector<Analyzer> analyzers{watch(pictures, stream)};
    for (unsigned int pair = 0; pair < pictures->audioPairCount(); ++pair) {
        // Each pair reads the whole DV stream from an opening of its own, independently of the
        // pictures and the other pairs.
        Bytes const sound(new DVSound(open(), pair));
        PCMFormat const format{
            16, 2, DVSound::SAMPLE_SIZE, DVSound::SAMPLING_RATE, DVSound::SAMPLING_RATE * DVSound::SAMPLE_SIZE, PCM};
        analyzers.push_back(watch(soundOf(sound, format), sound));
    }
    return analyzers;
}

std::vector<Analyzer> openAVI(wchar_t const* path, AVIOptions const& options)
{
    return openAVI(openerOf(path), options);
}

std::vector<Analyzer> openAVI(Opener const& open, AVIOptions const& options)
{
    constexpr std::uint32_t PICTURES = fourCC("vids"), SOUND = fourCC("auds"), DV_WITH_SOUND = fourCC("iavs");
    DataIO::SliceReader reader(open());
    Essence::AVI::AVIReader file(reader);
    if (!file.initialize())
        throw std::runtime_error("This is no AVI file.");

    // The start of the pictures has to be known before a sound is opened, and the sound may come
    // first in the file. This is why there are two loops.
    std::vector<AVIHeader> headers = headersOf(open());
    Seconds startOfPictures;
    Notes leftOut;
    for (std::uint32_t i = 0; i < headers.size(); ++i) {
        std::uint32_t const type = file.info(i).type;
        if (type == PICTURES)
            startOfPictures = headers[i].startTime();
        else if (type != SOUND && type != DV_WITH_SOUND)
            leftOut.push_back("Stream " + std::to_string(i + 1) + " has neither pictures nor sound, and was left out.");
    }

    std::vector<Analyzer> analyzers;
    for (std::uint32_t i = 0; i < headers.size(); ++i) {
        AVIHeader& header = headers[i];
        Essence::AVI::AVIStreamInfo const info = file.info(i);
        header.streamWord = info.streamWord;
        // `analyzers` is still empty when the streams before this one were left out, so the notes
        // reach the first track whichever stream it comes from.
        header.notes = analyzers.empty() ? leftOut : Notes(); // The first track tells them.
        // The opener for DV copies `open` and `header`, and gives `openDV` a fresh stream for the
        // pictures and for each pair of channels.
        if (info.type == PICTURES)
            analyzers.push_back(picturesOf(charactersOf(info.compression), header, open, options));
        else if (info.type == SOUND)
            analyzers.push_back(soundOf(info, header, header.startTime() - startOfPictures, open()));
        else if (info.type == DV_WITH_SOUND) // AVI of type 1 has them in one stream.
            for (Analyzer const& track : openDV([=] { return openAVIPictures(open(), header, true); }, options.dv))
                analyzers.push_back(track);
    }
    if (analyzers.empty())
        throw std::runtime_error("The AVI file has no pictures and no sound.");
    return analyzers;
}

} // namespace Jobs
