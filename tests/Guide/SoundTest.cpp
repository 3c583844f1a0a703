/*
 * Tests that join sounds into one wave file, cut or fill them to the length of their pictures, and
 * wrap them with or without pictures. ffmpeg makes the inputs, and its filters apad, atrim and pan
 * build the samples that are expected, with samplesOf() decoding both sides to 16 bits. The
 * constructor moves the whole process into a temporary folder, so bare file names serve for what
 * the tests write. Expected lengths follow from 48000 samples per second, where a picture at 25 Hz
 * takes 1920 samples.
 */
#include "Sound.h"

#include "Converting.h"

#include <Quorvel/Utils/Text.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <filesystem>
#include <sstream>

namespace Quorvel::Tests {
namespace {

using Jobs::Seconds, Jobs::writeSound;
using testing::ElementsAre, testing::IsEmpty, testing::StartsWith;

/// The files that the page names stand in the current folder.
class Sounds : public testing::Test {
protected:
    Sounds() { std::filesystem::current_path(Utils::wstringToString(folder_ / L"")); }
    // This body runs before folder_ is destroyed, so the process has already left the folder when
    // that happens.
    ~Sounds() override { std::filesystem::current_path("/"); }

    // The expressions in frequencies are split by a bar, one for each channel. Since seconds goes
    // into the command as it is, options may follow the number, as GoWithTheirPicturesIntoD10 does
    // for shorter.wav.
    static void stereo(wchar_t const* name, char const* frequencies, char const* seconds, char const* options = "")
    {
        ffmpeg(std::string("-f lavfi -i aevalsrc='") + frequencies + "':s=48000:d=" + seconds + " " + options, name);
    }
    static std::string samplesOf(std::wstring const& file, std::string const& filter)
    {
        return outputOf("ffmpeg -v error -i " + shellWord(file) + " -af '" + filter + "' -c:a pcm_s16le -f s16le -");
    }

    TemporaryFolder const folder_;
};

TEST_F(Sounds, StartEachTakeWithItsPicturesAndTakeTheChosenChannels)
{
    stereo(L"longer.wav", "sin(900*t)|sin(1300*t)", "0.113");
    stereo(L"shorter.wav", "sin(1700*t)|sin(2100*t)", "0.09");
    Seconds const threeFrames(3 * 1001, 30000);
    EXPECT_THAT(writeSound({{L"shorter.wav", threeFrames}, {L"longer.wav", threeFrames}, {L"shorter.wav"}},
                    L"output.wav", {1, 0}),
        IsEmpty());

    // shorter.wav has 4320 samples and is filled up, longer.wav has 5424 and is cut. The second
    // take ends at 9609.6, rounded to 9610, so it gets 4805 too. The last take has no duration and
    // keeps its own length.
    constexpr int SAMPLES = 4805; // Three frames last 4804.8 samples.
    std::string const swapped = "pan=stereo|c0=c1|c1=c0,";
    std::string const cut = "apad,atrim=end_sample=" + std::to_string(SAMPLES);
    EXPECT_TRUE(samplesOf(L"output.wav", "anull") == samplesOf(L"shorter.wav", swapped + cut) +
                                                         samplesOf(L"longer.wav", swapped + cut) +
                                                         samplesOf(L"shorter.wav", swapped + "anull"));
}

TEST_F(Sounds, StayInStepHoweverManyTakesThereAre)
{
    stereo(L"take.wav", "sin(900*t)|sin(1300*t)", "0.01");
    // A take lasts 1601.6 samples. If each were rounded to 1602, a hundred would come to 160200,
    // 40 too many, so the fractions have to be carried on. A frame of 16-bit stereo has 4 bytes.
    std::vector<Jobs::Sound> const takes(100, {L"take.wav", Seconds(1001, 30000)});
    EXPECT_THAT(writeSound(takes, L"output.wav"), IsEmpty());
    EXPECT_EQ(samplesOf(L"output.wav", "anull").size(), 160'160 * 4);
}

TEST_F(Sounds, AreRefusedWhenTheyDoNotFit)
{
    stereo(L"sound.wav", "sin(900*t)|sin(1300*t)", "0.01");
    // One run writes four files. An output takes only the options in front of its own name, and
    // the last one is named by the second argument.
    ffmpeg("-f lavfi -i anoisesrc=d=0.01:r=44100 -ac 2 slower.wav -c:a pcm_s64le wide.wav "
           "-ar 48000 -ac 2 -frames:a 0 empty.wav -ac 1",
        L"mono.wav");
    for (wchar_t const* const other : {L"slower.wav", L"wide.wav", L"empty.wav", L"mono.wav"})
        EXPECT_THROW(writeSound({{L"sound.wav"}, {other}}, L"output.wav").clear(), std::runtime_error)
            << Utils::wstringToString(other);
    EXPECT_THROW(writeSound({{L"sound.wav"}}, L"output.wav", {2}).clear(), std::runtime_error)
        << "There is no third channel.";
    // None of the refusals above may leave an output behind, not even a part of one.
    EXPECT_FALSE(std::filesystem::exists("output.wav"));
}

TEST_F(Sounds, GetTheDurationTheChannelsAndTheBitsThatAreAskedFor)
{
    ffmpeg("-f lavfi -i testsrc2=s=320x240:r=25 -c:v mpeg2video -bf 2 -frames:v 8 1.m2v -c:v mpeg2video -frames:v 3",
        L"2.m2v");
    ffmpeg("-f lavfi -i anoisesrc=d=0.2:r=48000 -ac 2 -c:a pcm_s24le -write_bext 1 -metadata time_reference=48000 "
           "1.wav -ac 2 -c:a pcm_s24le original.wav -ac 2 -c:a pcm_s24le",
        L"2.wav");

    // Eight pictures last 0.32 s, or 15360 samples, and three last 0.12 s, or 5760. Each sound has
    // 9600, so the first is filled up and the second is cut.
    Jobs::Seconds const first = Jobs::durationOf(Jobs::analyzerOf(L"m2v", Jobs::openFile(L"1.m2v"), 25));
    Jobs::Seconds const second = Jobs::durationOf(Jobs::analyzerOf(L"m2v", Jobs::openFile(L"2.m2v"), 25));
    auto const notes = Jobs::writeSound({{L"1.wav", first}, {L"2.wav", second}}, L"sound.wav");
    EXPECT_THAT(notes, IsEmpty());
    EXPECT_THAT(writeSound({{L"sound.wav"}}, L"sound.wav"), IsEmpty()) << "It may take the place of its input.";
    EXPECT_TRUE(samplesOf(L"sound.wav", "anull") ==
                samplesOf(L"1.wav", "apad,atrim=end_sample=15360") + samplesOf(L"2.wav", "atrim=end_sample=5760"));
    // This start of 1 s comes from 1.wav and has to survive both writes, the second of which reads
    // and replaces the same file.
    EXPECT_EQ(ffprobe("-show_entries format_tags=time_reference", L"sound.wav"), "48000\n");
    {
        auto notes = Jobs::writeSound({{L"sound.wav"}}, L"right.wav", /*channels*/ {1});
        notes.append(Jobs::writeSound({{L"sound.wav"}}, L"16-bit.wav", /*channels*/ {}, /*bits*/ 16));
        EXPECT_THAT(notes, IsEmpty());
    }
    EXPECT_TRUE(samplesOf(L"right.wav", "anull") == samplesOf(L"sound.wav", "pan=mono|c0=c1"));
    // Here ffmpeg brings the 24-bit sound down to 16 bits, so writeSound has to shorten its
    // samples in the same way for the two to be equal.
    EXPECT_TRUE(samplesOf(L"16-bit.wav", "anull") == samplesOf(L"sound.wav", "anull"));
    EXPECT_EQ(ffprobe("-show_entries stream=codec_name", L"16-bit.wav"), "pcm_s16le\n");

    // This takes 4800 frames of 2 channels with 3 bytes each, or 0.1 s, off the end. The header
    // still promises 0.2 s, and the note reports the difference.
    std::filesystem::resize_file("original.wav", std::filesystem::file_size("original.wav") - 4800 * 6);
    EXPECT_THAT(
        writeSound({{L"original.wav"}}, L"sound.wav"), ElementsAre("original.wav is cut short. It has only 0.10 s."));
}

TEST_F(Sounds, JoinTheirChannelsOrComeAsSMPTE302M)
{
    stereo(L"original.wav", "sin(900*t)|sin(1300*t)", "0.2", "-c:a pcm_s24le");
    ffmpeg("-i original.wav -af 'pan=mono|c0=c0' -c:a pcm_s24le left.wav -af 'pan=mono|c0=c1' -c:a pcm_s24le",
        L"right.wav");
    Jobs::Dictionary const dictionary = Jobs::loadDictionary(dictionaryFile().c_str());
    {
        using namespace Essence::Converters;
        Templates::SharedPtr<PCMAudioChannelMixer> const channels(new PCMAudioChannelMixer);
        for (wchar_t const* const file : {L"left.wav", L"right.wav"}) {
            Jobs::Bytes const channel(new S331MMuxHelpers::PCMWaveReader(Jobs::openFile(file)));
            channels->addSource(channel, /*bits*/ 24, 24, /*channels*/ 1, 48000, /*bytes*/ 3);
        }
        // left.wav was added first and so has to become the first channel. A frame is 2 channels
        // of 3 bytes, and these numbers have to agree with the sources given to the mixer.
        Jobs::Bytes const stereo(new PCMToWave(channels, {24, 2, 6, 48000, 6 * 48000, /*PCM*/ 1}));
        EXPECT_THAT(Jobs::wrap({Jobs::analyzerOf(L"wav", stereo, 25)}, L"stereo.mxf", dictionary), IsEmpty());
    }
    EXPECT_TRUE(samplesOf(L"stereo.mxf", "anull") == samplesOf(L"original.wav", "anull"));

    ffmpeg("-i original.wav -map 0:a -c:a s302m -strict -2 -f data", L"sound.302");
    Jobs::Analyzer const sound(new GenericContainer::AES3::S302M::EssenceAnalyzer(Jobs::openFile(L"sound.302")));
    EXPECT_THAT(Jobs::wrap({sound}, L"aes3.mxf", dictionary), IsEmpty());
    EXPECT_TRUE(samplesOf(L"aes3.mxf", "anull") == samplesOf(L"original.wav", "anull"));
}

TEST_F(Sounds, GoWithTheirPicturesIntoD10)
{
    // These are three pictures at 25 Hz and 30 Mbit/s.
    std::filesystem::copy_file(Utils::wstringToString(dataFile(L"mpeg2-d10-rate.m2v")), "pictures.m2v");
    stereo(L"longer.wav", "sin(900*t)|sin(1300*t)", "0.2");
    stereo(L"shorter.wav", "sin(1700*t)|sin(2100*t)", "0.03 -write_bext 1 -metadata time_reference=1727952000");
    Jobs::Dictionary const dictionary = Jobs::loadDictionary(dictionaryFile().c_str());
    // 1727952000 / 48000 is 35999 s, or 09:59:59, one second before this start. The pictures last
    // 0.12 s, so a sound of 0.03 s ends 0.09 s too early and one of 0.2 s runs over.
    Utils::TimeCode const start(25, 10, 0, 0, 0, false, false);
    auto const notes = Jobs::wrapD10(L"pictures.m2v", {L"shorter.wav", L"longer.wav"}, start, L"clip.mxf", dictionary);
    EXPECT_THAT(notes, ElementsAre("shorter.wav was recorded 1.00 s before the start of the file, but begins with it.",
                           "shorter.wav ends 0.09 s before the pictures. Silence follows it.",
                           "longer.wav goes on behind the end of the pictures. That part was left out."));

    EXPECT_EQ(outputOf("mediainfo --Inform='Audio;%Format_Settings_Wrapping%' clip.mxf"), "Frame (D-10)\n");
    std::istringstream places(ffprobe("-select_streams v -show_entries packet=pos", L"clip.mxf"));
    int first = 0, second = 0, third = 0;
    places >> first >> second >> third;
    EXPECT_EQ(second - first, third - second) << "All content packages have one size.";
    // The files fill the channels in the order of the list: the first has channels 0 and 1, the
    // second has 2 and 3.
    EXPECT_TRUE(
        samplesOf(L"clip.mxf", "pan=stereo|c0=c0|c1=c1") == samplesOf(L"shorter.wav", "apad,atrim=end_sample=5760"));
    EXPECT_TRUE(samplesOf(L"clip.mxf", "pan=stereo|c0=c2|c1=c3") == samplesOf(L"longer.wav", "atrim=end_sample=5760"));

    // The same three pictures twice bring the same timecode twice, so it falls back after 3 * 0.04
    // s, or 0.12 s.
    std::string const take = readString(L"pictures.m2v");
    writeString(L"takes.m2v", take + take);
    EXPECT_THAT(Jobs::wrapD10(L"takes.m2v", {}, /*start*/ {}, L"clip.mxf", dictionary),
        ElementsAre("The timecode jumps 0.12 s behind its start. That of the file runs on evenly."));
}

TEST_F(Sounds, FitIntoD10OrAreRefused)
{
    std::filesystem::copy_file(Utils::wstringToString(dataFile(L"mpeg2-d10-rate.m2v")), "pictures.m2v");
    // The sounds of 0.12 s fit the three pictures exactly, so their length brings no note and only
    // their bits matter.
    ffmpeg("-f lavfi -i 'aevalsrc=sin(900*t)|sin(1300*t):s=48000' -t 0.2 -ac 1 left.wav -t 0.03 -ac 1 right.wav "
           "-t 0.12 -c:a pcm_s32le 32-bit.wav -t 0.12 -c:a pcm_u8",
        L"8-bit.wav");
    Jobs::Dictionary const dictionary = Jobs::loadDictionary(dictionaryFile().c_str());
    auto const wrap = [&](std::vector<std::wstring> const& sounds) {
        return Jobs::wrapD10(L"pictures.m2v", sounds, /*start*/ {}, L"clip.mxf", dictionary);
    };
    // This has to come before the calls that succeed, since they leave a clip.mxf behind and the
    // next check would fail.
    EXPECT_THROW(wrap({L"8-bit.wav"}).clear(), std::runtime_error);
    EXPECT_FALSE(std::filesystem::exists("clip.mxf"));
    EXPECT_THAT(
        wrap({L"32-bit.wav"}), ElementsAre("32-bit.wav has more bits than D-10 can take. The upper 24 were kept."));

    // One note is for the sound of 0.2 s that runs over, one for that of 0.03 s that falls short.
    // The left channel must reach 5760 samples although right.wav has only 1440.
    EXPECT_THAT(wrap({L"left.wav", L"right.wav"}), testing::SizeIs(2));
    EXPECT_TRUE(samplesOf(L"clip.mxf", "pan=mono|c0=c0") == samplesOf(L"left.wav", "atrim=end_sample=5760"))
        << "The longer of two mono files does not end with the other.";
}

} // namespace
} // namespace Quorvel::Tests
