// This is the code of docs/sound.md, which uses the library as a host does.

#include "Guide.h"

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/Converters/S331MMux.h>
#include <Quorvel/Essence/Converters/S331MMuxHelpers/PCMWaveReader.h>
#include <Quorvel/Essence/Wave/WaveWriter.h>
#include <Quorvel/GenericContainer/AES3/AES3EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Multiplexer/SystemItemGenerator.h>

#include <algorithm>
#include <cstring>
#include <numeric>
#include <optional>

#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <gtest/gtest.h>

#include <filesystem>
#include <sstream>

namespace {

using namespace GenericContainer;
using Seconds = Templates::Rational<long long>;

struct Sound {
    std::wstring file;
    Seconds duration = 0; // With 0, the file is taken to its end.
};

// Makes one WAVE file of all parts, each cut to its duration or filled up with silence. It gets all channels and the
// bits of the first part, unless told otherwise. Channels are counted from 0.
void writeSound(std::vector<Sound> const& parts, wchar_t const* output, std::vector<int> channels = {}, int bits = 0);

// Reads the pictures to their end.
Seconds durationOf(Analyzer const& pictures);

Seconds durationOf(Analyzer const& pictures)
{
    if (!pictures->preload())
        throw std::runtime_error("The pictures cannot be read.");
    Seconds duration = 0;
    for (EditUnit unit; pictures->nextEditUnit(unit); unit.data.clear())
        duration = duration + Seconds(unit.duration);
    return duration;
}

void writeSound(std::vector<Sound> const& parts, wchar_t const* output, std::vector<int> channels, int bits)
{
    using Essence::Converters::S331MMuxHelpers::PCMWaveReader;
    DataIO::File::FileDataSink sink(output, false, 128 * 1024);
    std::optional<Essence::Wave::WaveWriter> writer;
    unsigned int samplingRate = 0;
    for (Sound const& part : parts) {
        SharedPtr<PCMWaveReader> const wave(new PCMWaveReader(openFile(part.file.c_str())));
        bool const isWave = wave->preload();
        std::size_t const frameSize = wave->numberBlockAlign();
        std::size_t const sampleSize = isWave ? frameSize / wave->numberOfChannels() : 0;
        if (sampleSize < 2 || sampleSize > 4)
            throw std::runtime_error("A file is no PCM of 16 to 32 bits.");
        if (!writer) {
            if (channels.empty()) {
                channels.resize(wave->numberOfChannels());
                std::iota(channels.begin(), channels.end(), 0);
            }
            bits = bits ? bits : 8 * sampleSize;
            samplingRate = wave->samplesPerSecond();
            writer.emplace(sink, bits, samplingRate, channels.size(), Essence::Wave::FORMAT_TAG_PCM);
        }
        int const lastChannel = *std::max_element(channels.begin(), channels.end());
        if (wave->samplesPerSecond() != samplingRate || wave->numberOfChannels() <= lastChannel)
            throw std::runtime_error("A file has another sampling rate, or lacks a channel.");

        DataIO::SliceReader sound(wave);
        for (long long i = 0; part.duration == 0 || Seconds(i, samplingRate) < part.duration; ++i) {
            bool const hasEnded = !sound.hasData(frameSize);
            if (hasEnded && part.duration == 0)
                break;
            auto const frame = hasEnded ? nullptr : sound.readAligned(frameSize);
            for (int const channel : channels) {
                std::uint32_t sample = 0;
                if (frame)
                    std::memcpy(&sample, frame->data() + channel * sampleSize, sampleSize);
                writer->writeSample(sample << (32 - 8 * sampleSize) >> (32 - bits));
            }
        }
    }
    sink.seek(0);
    writer->updateHeader();
    if (!sink.flush())
        throw std::runtime_error("The sound cannot be written.");
}

// Lets silence follow the sound, so that the file ends with its pictures and not before.
class EndlessSound : public Essence::Converters::S331MMux {
public:
    using S331MMux::S331MMux;

    bool endOfStream() const override
    {
        S331MMux::endOfStream(); // This opens the files.
        return false;
    }
};

void wrapD10(wchar_t const* pictureFile, std::vector<std::wstring> const& soundFiles, Utils::TimeCode const& start,
    wchar_t const* output, Dictionary const& dictionary)
{
    using AES3::AES3EssenceAnalyzer;
    using MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer;
    SharedPtr<MPEG2VideoEssenceAnalyzer> const pictures(
        new MPEG2VideoEssenceAnalyzer(openFile(pictureFile), /*d10*/ true, 0xE0));
    pictures->validate(true); // The essence would end quietly at a picture that is not D-10.
    if (!pictures->preload())
        throw std::runtime_error("The pictures cannot be read.");
    Templates::Rational<int> const rate = pictures->editRate();

    SharedPtr<EndlessSound> const elements(new EndlessSound(rate));
    for (std::wstring const& file : soundFiles)
        elements->addWaveStream(openFile(file.c_str()));
    auto const bitRate = pictures->bitrate() == 30'000'000   ? AES3EssenceAnalyzer::BITRATE_30_MBPS
                         : pictures->bitrate() == 40'000'000 ? AES3EssenceAnalyzer::BITRATE_40_MBPS
                                                             : AES3EssenceAnalyzer::BITRATE_50_MBPS;
    Analyzer const sound(new AES3EssenceAnalyzer(elements, bitRate, false));
    Analyzer const systemItems(new Multiplexer::SystemItemGenerator(rate, start, Wrappings::multipleWrapping()));

    auto const builder = newFile(dictionary);
    Multiplexer::Mux mux(builder->metadata(), Wrappings::multipleWrapping(), rate, nullptr, 0, 1, 256, 256);
    mux.kagSize(512);
    for (Analyzer const& analyzer : {Analyzer(pictures), sound, systemItems})
        mux.addAnalyzer(analyzer, /*pad*/ true, 0, false); // All content packages of D-10 have one size.
    std::unique_ptr<Source> container = mux.commit();
    builder->createMaterialPackage(start, rate, 0, 1)->addPackage(0, *container->sourcePackage());
    writeFile(*builder, std::move(container), 0, output);
}

// The tests begin here.

class Sounds : public testing::Test {
protected:
    ~Sounds() override { std::filesystem::current_path("/"); }

    std::wstring stereo(wchar_t const* name, char const* frequencies, char const* seconds)
    {
        return Tests::ffmpeg(
            std::string("-f lavfi -i aevalsrc='") + frequencies + "':s=48000:d=" + seconds, folder_ / name);
    }
    static std::string samplesOf(std::wstring const& file, std::string const& filter)
    {
        return Tests::outputOf(
            "ffmpeg -v error -i " + Tests::shellWord(file) + " -af '" + filter + "' -c:a pcm_s16le -f s16le -");
    }

    Tests::TemporaryFolder const folder_;
    std::wstring const output_ = folder_ / L"output.wav";
};

TEST_F(Sounds, StartEachTakeWithItsPicturesAndTakeTheChosenChannels)
{
    std::wstring const longer = stereo(L"longer.wav", "sin(900*t)|sin(1300*t)", "0.113");
    std::wstring const shorter = stereo(L"shorter.wav", "sin(1700*t)|sin(2100*t)", "0.09");
    Seconds const threeFrames(3 * 1001, 30000);
    writeSound({{shorter, threeFrames}, {longer, threeFrames}, {shorter}}, output_.c_str(), {1, 0});

    constexpr int SAMPLES = 4805; // Three frames last 4804.8 samples.
    std::string const swapped = "pan=stereo|c0=c1|c1=c0,";
    std::string const cut = "apad,atrim=end_sample=" + std::to_string(SAMPLES);
    EXPECT_EQ(samplesOf(output_, "anull"),
        samplesOf(shorter, swapped + cut) + samplesOf(longer, swapped + cut) + samplesOf(shorter, swapped + "anull"));
}

TEST_F(Sounds, AreRefusedWhenTheyDoNotFit)
{
    std::wstring const sound = stereo(L"sound.wav", "sin(900*t)|sin(1300*t)", "0.01");
    std::wstring const slower = Tests::ffmpeg("-f lavfi -i anoisesrc=d=0.01:r=44100 -ac 2", folder_ / L"slower.wav");
    std::wstring const wide = Tests::ffmpeg("-f lavfi -i anoisesrc=d=0.01 -c:a pcm_s64le", folder_ / L"wide.wav");
    EXPECT_THROW(writeSound({{sound}, {slower}}, output_.c_str()), std::runtime_error);
    EXPECT_THROW(writeSound({{sound}}, output_.c_str(), {2}), std::runtime_error) << "There is no third channel.";
    EXPECT_THROW(writeSound({{wide}}, output_.c_str()), std::runtime_error) << "A sample has 64 bits.";
}

TEST_F(Sounds, GetTheDurationTheChannelsAndTheBitsThatAreAskedFor)
{
    std::filesystem::current_path(Utils::wstringToString(folder_ / L""));
    Tests::ffmpeg("-f lavfi -i testsrc2=s=320x240:r=25 -frames:v 8 -c:v mpeg2video -bf 2", L"pictures.m2v");
    Tests::ffmpeg("-f lavfi -i anoisesrc=d=0.2:r=48000 -ac 2 -c:a pcm_s24le", L"sound.wav");
    Dictionary const dictionary = loadDictionary(Tests::dictionaryFile().c_str());

    auto const pictures = [] { // Each call makes a new analyzer, since one reads its stream only once.
        return Analyzer(
            new MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer(openFile(L"pictures.m2v"), /*d10*/ false, 0xE0));
    };
    writeSound({{L"sound.wav", durationOf(pictures())}}, L"filled.wav");
    wrap({pictures(), Analyzer(new Wave::WaveEssenceAnalyzer(openFile(L"filled.wav")))}, L"clip.mxf", dictionary);

    writeSound({{L"sound.wav"}}, L"right.wav", /*channels*/ {1});
    writeSound({{L"sound.wav"}}, L"16-bit.wav", /*channels*/ {}, /*bits*/ 16);

    std::string const count = "-select_streams v -count_packets -show_entries stream=nb_read_packets";
    EXPECT_EQ(std::stoi(Tests::ffprobe(count, L"clip.mxf")), 8);
    EXPECT_EQ(samplesOf(L"clip.mxf", "anull"), samplesOf(L"sound.wav", "apad,atrim=end_sample=15360"));
    EXPECT_EQ(samplesOf(L"right.wav", "anull"), samplesOf(L"sound.wav", "pan=mono|c0=c1"));
    EXPECT_EQ(samplesOf(L"16-bit.wav", "anull"), samplesOf(L"sound.wav", "anull"));
    EXPECT_EQ(Tests::ffprobe("-show_entries stream=codec_name", L"16-bit.wav"), "pcm_s16le\n");
}

TEST_F(Sounds, GoWithTheirPicturesIntoD10)
{
    std::wstring const pictures = Tests::dataFile(L"mpeg2-d10-rate.m2v"); // three of them, at 25 Hz and 30 Mbit/s
    std::wstring const longer = stereo(L"longer.wav", "sin(900*t)|sin(1300*t)", "0.2");
    std::wstring const shorter = stereo(L"shorter.wav", "sin(1700*t)|sin(2100*t)", "0.03");
    std::wstring const clip = folder_ / L"clip.mxf";
    Utils::TimeCode const start(25, 10, 0, 0, 0, false, false);
    wrapD10(pictures.c_str(), {shorter, longer}, start, clip.c_str(), loadDictionary(Tests::dictionaryFile().c_str()));

    EXPECT_EQ(Tests::outputOf("mediainfo --Inform='Audio;%Format_Settings_Wrapping%' " + Tests::shellWord(clip)),
        "Frame (D-10)\n");
    std::istringstream places(Tests::ffprobe("-select_streams v -show_entries packet=pos", clip));
    int first = 0, second = 0, third = 0;
    places >> first >> second >> third;
    EXPECT_EQ(second - first, third - second) << "All content packages have one size.";
    Seconds const duration = durationOf(
        Analyzer(new MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer(openFile(pictures.c_str()), /*d10*/ true, 0xE0)));
    EXPECT_EQ(duration, Seconds(3, 25));
    EXPECT_EQ(samplesOf(clip, "pan=stereo|c0=c0|c1=c1"), samplesOf(shorter, "apad,atrim=end_sample=5760"));
    EXPECT_EQ(samplesOf(clip, "pan=stereo|c0=c2|c1=c3"), samplesOf(longer, "atrim=end_sample=5760"));
}

} // namespace
