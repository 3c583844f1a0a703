// The functions of this file are the code of docs/dv-and-avi.md. They use the library as a host does.

#include "Guide.h"

#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>
#include <Quorvel/Essence/Converters/PCMToWave.h>
#include <Quorvel/GenericContainer/AVI/Demultiplexer.h>
#include <Quorvel/GenericContainer/DV/DVEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/DV/DVInfo.h>
#include <Quorvel/GenericContainer/DV/DVListener.h>
#include <Quorvel/GenericContainer/DV/DVSoundListener.h>
#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEG4/MPEG4EssenceAnalyzer.h>

#include <algorithm>
#include <cstring>

#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <string>

namespace {

using namespace GenericContainer;

// The sound of one channel pair of a DV stream, with silence where there is none.
class DVSound : public DataIO::BufferSliceSource, DV::DVListener, DV::DVSoundListener {
public:
    static constexpr int SAMPLING_RATE = 48'000;
    static constexpr int SAMPLE_SIZE = 4; // This is that of two channels with 16 bits.

    DVSound(SharedPtr<DataIO::SliceSource> const& stream, unsigned int pair) : analyzer_(stream, this), pair_(pair)
    {
        analyzer_.setSoundListener(this);
    }

    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override
    {
        while (accessible() == 0 && !closed())
            readPicture();
        return BufferSliceSource::read(size);
    }

private:
    void readPicture()
    {
        EditUnit picture;
        if (!analyzer_.nextEditUnit(picture))
            return close();
        seconds_ = seconds_ + Templates::Rational<long long>(picture.duration);
        std::uint64_t const end = seconds_.numerator() * SAMPLING_RATE / seconds_.denominator() * SAMPLE_SIZE;
        if (accessible() == 0 && end > absoluteOffset()) {
            auto const silence = DataIO::Memory::MemoryBlockFactory::instance()->create(end - absoluteOffset());
            std::fill_n(silence.block()->buffer(), silence.block()->size(), 0);
            write(std::make_unique<DataIO::Slice>(silence.block()));
        }
    }

    void processEditUnit(DV::DVInfo& info) override
    {
        if (info.isAudioValid() && info.getAudioSamplingRate() != SAMPLING_RATE)
            throw std::runtime_error("The sound has another sampling rate.");
    }

    void handleSoundFrame(std::unique_ptr<DataIO::Slice> sound, unsigned int pair) override
    {
        if (pair == pair_)
            write(std::move(sound));
    }

    DV::DVEssenceAnalyzer analyzer_;
    unsigned int pair_;
    Templates::Rational<long long> seconds_;
};

SharedPtr<DV::DVEssenceAnalyzer> openPicturesOfDV(SharedPtr<DataIO::SliceSource> const& stream)
{
    SharedPtr<DV::DVEssenceAnalyzer> const pictures(new DV::DVEssenceAnalyzer(stream, nullptr));
    pictures->ignoreAudio(true); // It gets tracks of its own.
    pictures->markAudioAsInvalid(true);
    return pictures;
}

std::vector<Analyzer> openDV(wchar_t const* path)
{
    SharedPtr<DV::DVEssenceAnalyzer> const pictures = openPicturesOfDV(openFile(path));
    pictures->preload();
    std::vector<Analyzer> analyzers{pictures};
    for (unsigned int pair = 0; pair < pictures->audioPairCount(); ++pair) {
        Essence::Converters::PCMToWave::WaveHeaderStructure const format{
            16, 2, DVSound::SAMPLE_SIZE, DVSound::SAMPLING_RATE, DVSound::SAMPLING_RATE * DVSound::SAMPLE_SIZE, 1};
        SharedPtr<DataIO::SliceSource> const sound(new DVSound(openFile(path), pair));
        SharedPtr<DataIO::SliceSource> const wave(new Essence::Converters::PCMToWave(sound, format));
        analyzers.emplace_back(new Wave::WaveEssenceAnalyzer(wave));
    }
    return analyzers;
}

constexpr std::uint32_t fourCharacterCode(char const* text)
{
    return text[0] | text[1] << 8 | text[2] << 16 | text[3] << 24;
}

Analyzer openPicturesOfAVI(std::uint32_t compression, SharedPtr<DataIO::SliceSource> const& stream)
{
    switch (compression) {
    case fourCharacterCode("H264"):
        return Analyzer(new MPEG::AVC::AVCEssenceAnalyzer(stream, 0xE0, true));
    case fourCharacterCode("mpg2"):
        return Analyzer(new MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer(stream, false, 0xE0));
    case fourCharacterCode("FMP4"):
    case fourCharacterCode("XVID"):
        return Analyzer(new MPEG::MPEG4::MPEG4EssenceAnalyzer(stream, 0xE0));
    case fourCharacterCode("dvsd"):
        return openPicturesOfDV(stream);
    default:
        throw std::runtime_error("The AVI file has pictures of an unknown kind.");
    }
}

Analyzer openSoundOfAVI(Essence::AVI::AVIStreamInfo const& info, SharedPtr<DataIO::SliceSource> const& stream)
{
    struct { // This is the WAVEFORMATEXTENSIBLE structure, or only its first part.
        std::uint16_t formatTag, channels;
        std::uint32_t samplesPerSecond, bytesPerSecond;
        std::uint16_t blockAlign, bitsPerSample, extensionSize, validBits;
        std::uint32_t channelMask;
        std::uint16_t subformat;
    } format{};
    std::memcpy(&format, info.format, std::min<std::size_t>(info.formatSize, sizeof format));
    constexpr int PCM = 1, EXTENSIBLE = 0xFFFE;
    if ((format.formatTag == EXTENSIBLE ? format.subformat : format.formatTag) != PCM)
        throw std::runtime_error("The sound of the AVI file is not PCM.");
    SharedPtr<DataIO::SliceSource> const wave(
        new Essence::Converters::PCMToWave(stream, {format.bitsPerSample, format.channels, format.blockAlign,
                                                       format.samplesPerSecond, format.bytesPerSecond, PCM}));
    return Analyzer(new Wave::WaveEssenceAnalyzer(wave));
}

std::vector<Analyzer> openAVI(wchar_t const* path)
{
    AVI::Demultiplexer demultiplexer(openFile(path));
    auto const* const header = demultiplexer.initialize();
    if (!header)
        throw std::runtime_error("This is no AVI file.");
    std::vector<Analyzer> analyzers;
    for (std::uint32_t i = 0; i < header->numberOfStreams; ++i) {
        auto const info = demultiplexer.info(i);
        if (info.type == fourCharacterCode("vids"))
            analyzers.push_back(openPicturesOfAVI(info.compression, demultiplexer.enableSliceSource(info.streamWord)));
        else if (info.type == fourCharacterCode("auds"))
            analyzers.push_back(openSoundOfAVI(info, demultiplexer.enableSliceSource(info.streamWord)));
    }
    return analyzers;
}

// The tests begin here.

TEST(DVAndAVI, PutsSilenceWhereDVHasNoSound)
{
    Tests::TemporaryFolder const folder;
    auto const dv = [&](std::string const& input) {
        return Tests::readString(
            Tests::ffmpeg(input + " -t 0.4 -c:v dvvideo -pix_fmt yuv422p -ac 2", folder / L"part.dv"));
    };
    std::string const pictures = "-f lavfi -i testsrc2=s=720x576:r=25";
    std::string const mute = dv(pictures);
    std::string const loud = dv(pictures + " -f lavfi -i anoisesrc=r=48000");
    std::string const sound =
        Tests::outputOf("ffmpeg -v error -i " + Tests::shellWord(folder / L"part.dv") + " -f s16le -");
    std::string const stream = mute + loud + mute;
    std::wstring const file = folder / L"whole.dv";
    Tests::writeFile(file, {stream.begin(), stream.end()});

    std::wstring const output = folder / L"output.mxf";
    wrap(openDV(file.c_str()), output.c_str(), loadDictionary(Tests::dictionaryFile().c_str()));
    std::vector<std::string> tracks;
    for (Tests::Deliveries const& track : Tests::tracksOf(*Tests::OpenFile(output).essence()))
        tracks.push_back(Tests::joinedBytes(track));

    std::string const silence(sound.size(), '\0');
    EXPECT_THAT(tracks,
        testing::ElementsAre(testing::SizeIs(stream.size()), silence + sound + silence, silence + silence + silence));
}

TEST(DVAndAVI, WrapsThePicturesAndThePCMOfAVI)
{
    struct {
        std::string pictures;
        std::string sound;
    } const rows[] = {
        {"-c:v libx264 -bf 2", "s24le"},
        {"-c:v mpeg2video -bf 2", "s16le"},
        {"-c:v mpeg4 -bf 0", "s16le"},
        {"-c:v dvvideo -pix_fmt yuv420p -s 720x576", "s16le"},
    };
    Tests::TemporaryFolder const folder;
    for (auto const& [pictures, sound] : rows) {
        SCOPED_TRACE(pictures);
        std::wstring const file = Tests::ffmpeg(
            "-f lavfi -i testsrc2=r=25 -f lavfi -i anoisesrc=r=48000 -t 1 -ac 2 " + pictures + " -c:a pcm_" + sound,
            folder / L"file.avi");
        auto const streamOf = [&](std::string const& type) {
            return Tests::outputOf(
                "ffmpeg -v error -i " + Tests::shellWord(file) + " -map 0:" + type + " -c copy -f data -");
        };
        std::wstring const output = folder / L"output.mxf";
        wrap(openAVI(file.c_str()), output.c_str(), loadDictionary(Tests::dictionaryFile().c_str()));
        auto const tracks = Tests::tracksOf(*Tests::OpenFile(output).essence());
        ASSERT_EQ(tracks.size(), 2U);
        EXPECT_EQ(tracks[0].size(), 25U);
        EXPECT_EQ(Tests::joinedBytes(tracks[0]).size(), streamOf("v").size()); // DV has some bits changed.
        EXPECT_TRUE(Tests::joinedBytes(tracks[1]) == streamOf("a"));
    }
}

TEST(DVAndAVI, RefusesCompressedSoundOfAVI)
{
    Tests::TemporaryFolder const folder;
    std::wstring const file = Tests::ffmpeg("-f lavfi -i anoisesrc=r=48000 -t 1 -c:a mp2", folder / L"file.avi");
    EXPECT_THROW(openAVI(file.c_str()), std::runtime_error);
}

} // namespace
