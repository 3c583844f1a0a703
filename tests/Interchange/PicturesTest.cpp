// The picture formats whose checks do not fit into the writing table.

#include <Quorvel/Essence/Converters/PCMToWave.h>
#include <Quorvel/GenericContainer/DV/DVEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/DV/Demultiplexer.h>
#include <Quorvel/GenericContainer/JPEG2000/JPEG2000EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Support/Analysis.h>
#include <Support/Essence.h>
#include <Support/OpenEXR.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>
#include <Support/Wrapping.h>

#include <gmock/gmock.h>

namespace Quorvel::Tests {
namespace {

using testing::StartsWith;

// Each test puts one MXF file at the same path and lets ffmpeg judge it, so the checks do not
// depend on the library's own reader. Tests that loop over several cases overwrite that file in
// each round.
class WrappedPictures : public testing::Test {
protected:
    // The name of the input keeps the extension of its format, since the `wrap` program is given
    // no other hint of what the stream is.
    void wrap(std::string const& stream, std::wstring const& extension)
    {
        std::wstring const input = folder_ / (L"input" + extension);
        writeString(input, stream);
        outputOf(example(L"wrap") + " -o " + shellWord(file_) + " " + shellWord(input));
    }

    /// Returns the bytes of the picture track, as ffmpeg finds them.
    std::string unwrapped() const { return encoded("-i " + shellWord(file_) + " -map 0:v -c copy -f rawvideo"); }

    // This has to stay above `file_`, whose initialiser already uses the folder.
    TemporaryFolder folder_;
    std::wstring const file_ = folder_ / L"wrapped.mxf";
};

TEST_F(WrappedPictures, ProResWithoutARateComesBackAsItWas)
{
    std::string const stream = dataBytes(L"standard.prores");
    wrap(stream, L".prores");
    // The comparison stands inside EXPECT_TRUE so that a failure does not print two whole binary
    // streams.
    EXPECT_TRUE(unwrapped() == stream);
    // No rate was given to the program, so 25/1 is the one it falls back on. The 2 is the duration
    // in frames.
    EXPECT_THAT(ffprobe("-show_entries stream=profile,pix_fmt,r_frame_rate,duration_ts", file_),
        StartsWith("Standard,yuv422p10le,25/1,2"));
}

TEST_F(WrappedPictures, ProResIsTakenAsFfmpegWritesIt)
{
    // For 4444 the expected format has 12 bits although the encoder gets 10, because ffprobe tells
    // the format in which ffmpeg decodes the stream.
    std::pair<std::string, char const*> const rows[] = {
        {"-c:v prores_ks -profile:v 4 -pix_fmt yuva444p10le", "4444,yuva444p12le"},
        {"-c:v prores_aw -profile:v 4 -pix_fmt yuv444p10le", "4444,yuv444p12le"},
        {"-c:v prores_ks -profile:v 3 -pix_fmt yuv422p10le -vf setparams=color_trc=smpte170m", "HQ,yuv422p10le"},
    };
    for (auto const& [options, expected] : rows) {
        std::string const stream = encoded("-f lavfi -i testsrc2=s=48x32 -frames:v 2 " + options + " -f rawvideo");
        wrap(stream, L".prores");
        EXPECT_TRUE(unwrapped() == stream) << options;
        EXPECT_THAT(ffprobe("-show_entries stream=profile,pix_fmt", file_), StartsWith(expected));
    }
}

TEST_F(WrappedPictures, ACESIsDecodedWhenFfmpegIsToldTheCodec)
{
    std::string const source = "testsrc2=s=128x72";
    wrap(acesFrames(source, 72, 2), L".exr");
    // The same source is written as plain EXR files with half floats, one for each frame. They are
    // the reference for the pixels.
    std::wstring const images = ffmpeg("-f lavfi -i " + source + " -frames:v 2 -format half", folder_ / L"%d.exr");
    // The option `-c:v exr` stands before the input and so chooses the decoder. Only decoded
    // pixels are compared, as the ACES frames and ffmpeg's own files need not have the same bytes.
    EXPECT_TRUE(encoded("-c:v exr -i " + shellWord(file_) + " -f rawvideo") ==
                encoded("-i " + shellWord(images) + " -f rawvideo"));
}

TEST_F(WrappedPictures, JPEG2000FieldsMakeOnePacketForEachFrame)
{
    using Analyzer = GenericContainer::JPEG2000::JPEG2000EssenceAnalyzer;
    std::string const fourFields = dataBytes(L"two-tiles.j2c");
    // Four fields, two to a frame, make two frames. Both schemes must therefore show a duration of
    // 2 and 2 packets, and must keep the bytes of the fields unchanged and in order.
    for (auto const scheme : {Analyzer::INTERLACED_FIELD_PER_PACKET, Analyzer::INTERLACED_FRAME_PER_PACKET}) {
        wrapIntoFile({share(new Analyzer(inPieces(fourFields), 25, scheme, Analyzer::YCBCR, false))}, file_);
        EXPECT_TRUE(unwrapped() == fourFields) << scheme;
        EXPECT_THAT(
            ffprobe("-count_packets -show_entries stream=duration_ts,nb_read_packets", file_), StartsWith("2,2"))
            << scheme;
    }
}

TEST_F(WrappedPictures, DVIsSplitIntoAPictureTrackAndAPCMTrack)
{
    using namespace GenericContainer;
    std::wstring const input =
        ffmpeg("-f lavfi -i testsrc2=s=720x576:d=0.2 -f lavfi -i anoisesrc=r=48000:d=0.2:a=0.5 -ac 2 -pix_fmt yuv420p",
            folder_ / L"input.dv");
    DV::Demultiplexer demultiplexer(fileSlices(input), 0);
    auto const pictures = share(new DV::DVEssenceAnalyzer(demultiplexer.enablePictureSliceSource(), nullptr));
    // The sound gets a track of its own from the same demultiplexer, so the picture analyzer is
    // told to leave it aside.
    pictures->ignoreAudio(true);
    // These values must agree with each other and with the ffmpeg command above: 2 channels of 16
    // bits make blocks of 4 bytes, and 48,000 blocks a second make 192,000 bytes. Format tag 1
    // stands for PCM.
    auto const wave = share(
        new Essence::Converters::PCMToWave(demultiplexer.enableAudioSliceSource(0), {.bitsPerSample = 16,
                                                                                        .numberOfChannels = 2,
                                                                                        .numberBlockAlign = 4,
                                                                                        .samplesPerSecond = 48'000,
                                                                                        .avgBytesPerSecond = 192'000,
                                                                                        .formatTag = 1}));
    wrapIntoFile({pictures, share(new Wave::WaveEssenceAnalyzer(wave))}, file_);

    // Both tracks are decoded from the MXF file and from the DV file, and must give the same
    // pictures and the same samples.
    for (char const* const decoding : {" -map 0:v -f rawvideo", " -map 0:a -f s16le"})
        EXPECT_TRUE(encoded("-i " + shellWord(file_) + decoding) == encoded("-i " + shellWord(input) + decoding))
            << decoding;
}

} // namespace
} // namespace Quorvel::Tests
