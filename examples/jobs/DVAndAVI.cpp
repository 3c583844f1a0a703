#include "DVAndAVI.h"

#include "Converting.h"
#include "PulledSource.h"
#include "Slices.h"
#include "SteadyAnalyzers.h"

#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/AVI/AVIReader.h>
#include <Quorvel/Essence/Converters/PCMToWave.h>
#include <Quorvel/GenericContainer/DV/DVInfo.h>
#include <Quorvel/GenericContainer/DV/DVSoundListener.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/Templates/SafeCast.h>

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
    void makePiece() override
    {
        EditUnit picture;
        if (!analyzer_.nextEditUnit(picture))
            return close();
        seconds_ = seconds_ + Seconds(picture.duration);
        // At 720p two pictures share their sound, which may come with the second.
        if (isFirstOfTwo_ = picture.duration < Rate(1, 40) && !isFirstOfTwo_; isFirstOfTwo_)
            return;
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
        if (excess <= tolerance_) {
            auto unchanged = std::make_unique<DataIO::Slice>(sound);
            if (count > wanted && analyzer_.done())
                unchanged->removeSuffix(excess * SAMPLE_SIZE); // It ends with the pictures.
            return unchanged;
        }
        tolerance_ = DEVIATION_OF_LOCKED_SOUND;
        correctedSamples_ += excess;
        auto corrected = newSlice(wanted * SAMPLE_SIZE);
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

/// Returns the number that four characters are in an AVI file.
constexpr std::uint32_t code(char const* characters)
{
    return characters[0] | characters[1] << 8 | characters[2] << 16 | characters[3] << 24;
}

std::string charactersOf(std::uint32_t code)
{
    std::string characters;
    for (int i = 0; i < 4; ++i, code >>= 8)
        characters += static_cast<char>(std::toupper(code & 0xFF));
    return characters;
}

/// What is known of a stream beyond its AVIStreamInfo. Its units are chunks of pictures, or samples of sound.
struct AVIHeader {
    std::uint32_t scale = 1;
    std::uint32_t rate = 25;
    std::uint32_t start = 0;
    std::uint32_t length = 0;
    std::uint32_t streamWord = 0;
    Notes notes = {}; // These are for the host.

    Rate unitsPerSecond() const
    {
        using Failure = Exceptions::InvalidFormat;
        return {Templates::safeCast<int, Failure>(rate), Templates::safeCast<int, Failure>(scale)};
    }
    Seconds startTime() const { return start == 0 ? Seconds() : Seconds(start) / Seconds(unitsPerSecond()); }
};

/// Reads the part of all "strh" chunks that an AVIStreamInfo lacks.
std::vector<AVIHeader> headersOf(Bytes const& file)
{
    constexpr std::uint32_t LIST_HEADER_SIZE = 12, SCALE_OFFSET = 20, READ_SIZE = 16;
    DataIO::SliceReader reader(file);
    reader.skip(LIST_HEADER_SIZE);
    std::vector<AVIHeader> headers;
    while (reader.hasData(LIST_HEADER_SIZE)) {
        std::uint32_t id = 0, size = 0, listType = 0;
        reader.readLittleEndian(id);
        reader.readLittleEndian(size);
        if (id == code("LIST")) {
            reader.readLittleEndian(listType);
            if (listType == code("movi"))
                break;
            continue; // The chunks within it come next.
        }
        if (id == code("strh") && size >= SCALE_OFFSET + READ_SIZE) {
            AVIHeader& header = headers.emplace_back();
            reader.skip(SCALE_OFFSET);
            for (std::uint32_t* const field : {&header.scale, &header.rate, &header.start, &header.length})
                reader.readLittleEndian(*field);
            size -= SCALE_OFFSET + READ_SIZE;
        }
        reader.skip(std::uint64_t{size} + size % 2);
    }
    return headers;
}

/// One stream of an AVI file. Each reads the file by itself, however far apart their chunks are.
class AVIStream : public PulledSource, public Noting {
public:
    AVIStream(Bytes const& file, AVIHeader header) : header_(std::move(header)), file_(file), avi_(file_)
    {
        avi_.initialize();
    }

    Notes notes(Seconds const& /*essenceSeconds*/) const override { return header_.notes; }

protected:
    /// Takes the next chunk of the stream, which is empty where the capture has lost a picture.
    virtual void take(DataIO::Chain& chunk) { writeAll(chunk, *this); }

    AVIHeader const header_;

private:
    void makePiece() override
    {
        std::uint64_t const start = file_.absoluteOffset();
        std::uint32_t const next = nextChunk();
        std::uint32_t id = 0;
        DataIO::Chain payload;
        try {
            // The reader also answers false behind a "JUNK" chunk between two RIFF lists, where the file goes on.
            if (!avi_.read(id, payload) && file_.absoluteOffset() == start)
                return close();
        } catch (Exceptions::NotEnoughData const&) {
            return close(); // All essence comes before a header that is cut.
        }
        bool const isEmptyChunk = file_.absoluteOffset() == start + CHUNK_HEADER_SIZE;
        if (isOfStream(isEmptyChunk ? next : id))
            take(payload);
    }

    /// Returns the id of the next chunk without taking it.
    std::uint32_t nextChunk()
    {
        auto const start = peek(file_, sizeof(std::uint32_t));
        return start->size() < sizeof(std::uint32_t) ? 0 : ByteCoders::loadLittleEndian<std::uint32_t>(start->data());
    }

    /// Among the chunks of a stream there may be an index, such as "01ix", and changes of its palette, such as "00pc".
    bool isOfStream(std::uint32_t chunk) const
    {
        std::uint32_t const kind = chunk >> 16;
        return (chunk & 0xFFFF) == header_.streamWord && kind != (code("..ix") >> 16) && kind != (code("..pc") >> 16);
    }

    static constexpr std::uint32_t CHUNK_HEADER_SIZE = 8;

    DataIO::SliceReader file_;
    Essence::AVI::AVIReader avi_;
};

/// The pictures of an AVI file, which has an empty chunk for each that was lost when it was captured.
class AVIPictures : public AVIStream {
public:
    AVIPictures(Bytes const& file, AVIHeader const& header, bool repeatsLost)
        : AVIStream(file, header),
          repeatsLost_(repeatsLost)
    {
    }

    Notes notes(Seconds const& essenceSeconds) const override
    {
        Notes notes = AVIStream::notes(essenceSeconds);
        if (!repeatsLost_)
            notes.append(compareTimes(essenceSeconds));
        else if (emptyChunks_ > 0)
            notes.push_back("The capture has lost " + std::to_string(emptyChunks_) +
                            " pictures. The ones before them are shown again.");
        if (pictures_ + emptyChunks_ < header_.length)
            notes.push_back("The AVI file was cut short: " + std::to_string(pictures_ + emptyChunks_) + " of " +
                            std::to_string(header_.length) + " pictures are left.");
        return notes;
    }

private:
    void take(DataIO::Chain& chunk) override
    {
        ++(chunk.empty() ? emptyChunks_ : pictures_);
        if (pictures_ == 1)
            emptyChunksAtStart_ = emptyChunks_;
        if (!chunk.empty())
            picture_ = std::move(chunk);
        std::uint32_t const due = pictures_ + (repeatsLost_ ? emptyChunks_ : 0);
        for (; pictures_ > 0 && written_ < due; ++written_) {
            DataIO::Chain copy = picture_.clone();
            writeAll(copy, *this);
        }
    }

    /// Pictures that need others cannot be shown again, so nothing can make up for lost ones.
    Notes compareTimes(Seconds const& essenceSeconds) const
    {
        constexpr std::uint32_t MOST_B_PICTURES = 4;
        Seconds const frame = 1 / Seconds(header_.unitsPerSecond());
        // Encoders with B pictures leave some chunks behind the first picture empty, which stand for none.
        std::uint32_t const delay = emptyChunksAtStart_ <= MOST_B_PICTURES ? emptyChunksAtStart_ : 0;
        Seconds const expected = Seconds(pictures_ + emptyChunks_ - delay) * frame;
        Seconds const tolerance = frame * Seconds(3, 4) + expected * Seconds(1, 50'000); // Some files round their rate.
        if (expected - essenceSeconds > tolerance || essenceSeconds - expected > tolerance + frame)
            throw std::runtime_error("The AVI file lasts " + inSeconds(expected) + ", but its pictures last " +
                                     inSeconds(essenceSeconds) +
                                     ", so the sound would not fit. The capture may have lost some. Encode it anew.");
        Seconds const gap = Seconds(delay) * frame;
        if (expected + gap - essenceSeconds <= tolerance)
            return {};
        return {"The AVI file shows its first picture for " + inSeconds(gap) +
                " more, as encoders with B pictures write it. If pictures were lost there, the sound is late."};
    }

    bool const repeatsLost_;
    DataIO::Chain picture_; // the last one
    std::uint32_t pictures_ = 0;
    std::uint32_t written_ = 0;
    std::uint32_t emptyChunks_ = 0;
    std::uint32_t emptyChunksAtStart_ = 0; // before the second picture
};

bool isDV(std::string const& compression)
{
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
    auto const openStream = [&] { return Bytes(new AVIPictures(open(), header, repeatsLost)); };
    if (repeatsLost) {
        Bytes const stream = openStream();
        return watch(picturesOfDV(stream, options.dv), stream);
    }
    if (std::wstring const kind = kindOf(compression); !kind.empty()) {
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
    Bytes const stream(new AVIStream(file, header));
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
    constexpr std::uint32_t PICTURES = code("vids"), SOUND = code("auds"), DV_WITH_SOUND = code("iavs");
    DataIO::SliceReader reader(open());
    Essence::AVI::AVIReader file(reader);
    if (!file.initialize())
        throw std::runtime_error("This is no AVI file.");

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
        header.notes = analyzers.empty() ? leftOut : Notes(); // The first track tells them.
        if (info.type == PICTURES)
            analyzers.push_back(picturesOf(charactersOf(info.compression), header, open, options));
        else if (info.type == SOUND)
            analyzers.push_back(soundOf(info, header, header.startTime() - startOfPictures, open()));
        else if (info.type == DV_WITH_SOUND) // AVI of type 1 has them in one stream.
            for (Analyzer const& track :
                openDV([=] { return Bytes(new AVIPictures(open(), header, true)); }, options.dv))
                analyzers.push_back(track);
    }
    if (analyzers.empty())
        throw std::runtime_error("The AVI file has no pictures and no sound.");
    return analyzers;
}

} // namespace Jobs
