/*
 * Wraps elementary streams into MXF files and lets ffmpeg, ffprobe and mediainfo judge the result.
 * A test takes or encodes an input, hands it through an analyzer to wrapIntoFile and compares the
 * checksum of the decoded file with that of the decoded input. The time stamps are checked apart
 * from it, because the checksum covers only the decoded content. The tests need these programs and
 * a shell on the machine.
 */
#include "Streams.h"

#include <Quorvel/GenericContainer/MPEG/AAC/AACEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEG4/MPEG4EssenceAnalyzer.h>
#include <Support/Essence.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>
#include <Support/Wrapping.h>

#include <gtest/gtest.h>

#include <regex>

// Other programs read what the example `wrap` cannot write, or what its table does not look at.

namespace Quorvel::GenericContainer::MPEG {
namespace {

using namespace Tests;
using namespace std::string_literals;
using MPEG2Video::MPEG2VideoEssenceAnalyzer;
using MPEG4::MPEG4EssenceAnalyzer;

class Wrapped : public testing::Test {
protected:
    /// Returns a checksum of all that ffmpeg decodes from the file, behind any warnings of the given level.
    static std::string decoded(std::wstring const& path, std::string const& options = "-v warning")
    {
        // Messages go into the same output as the checksum, so a single warning makes the
        // comparison fail. Passthrough keeps ffmpeg from repeating or dropping pictures to even
        // out their times.
        return outputOf(
            "ffmpeg -threads 1 " + options + " -i " + shellWord(path) + " -fps_mode passthrough -f md5 - 2>&1");
    }

    void expectPicturesOf(std::wstring const& input, int count) const
    {
        // The wrapped file must decode without warnings, while a bare stream may cause some, which
        // the level of the input hides.
        EXPECT_EQ(decoded(file_), decoded(input, "-v error"));
        std::string timeStamps;
        // For 3 pictures this gives "0 1 2 ", to which the commas and line ends of ffprobe are
        // reduced.
        for (int i = 0; i < count; ++i)
            timeStamps += std::to_string(i) + " ";
        EXPECT_EQ(std::regex_replace(ffprobe("-show_entries frame=pts", file_), std::regex("[,\n]+"), " "), timeStamps);
    }

    // The folder has to be declared before file_, whose initializer uses it.
    TemporaryFolder folder_;
    std::wstring const file_ = folder_ / L"wrapped.mxf";
};

TEST_F(Wrapped, BPicturesAreShownInTheirOrder)
{
    std::wstring const mpeg2 = dataFile(L"mpeg2-open-gop.m2v");
    // B pictures are stored behind a picture that is shown after them, so the time stamps have to
    // follow the order of display.
    wrapIntoFile({share(new MPEG2VideoEssenceAnalyzer(fileSlices(mpeg2), false, 0xE0))}, file_);
    expectPicturesOf(mpeg2, 25);
}

TEST_F(Wrapped, RepeatedProgressiveFramesKeepTheRateOfTheirSequence)
{
    std::string stream =
        encoded("-f lavfi -i testsrc2=s=64x48:r=60000/1001 -frames:v 12 -c:v mpeg2video -f mpeg2video");
    std::string const extension = "\0\0\1\xB5"s;
    for (auto at = stream.find(extension); at != std::string::npos; at = stream.find(extension, at + 1)) {
        // Extensions of other kinds share the start code. The high half of the byte behind it
        // tells them apart, and 8 marks the picture coding extension.
        bool const isPictureCodingExtension = (stream[at + 4] & 0xF0) == 0x80;
        if (isPictureCodingExtension)
            stream[at + 7] |= 0x02; // repeat_first_field
    }
    std::wstring const input = folder_ / L"input.m2v";
    writeString(input, stream);

    auto const analyzer = share(new MPEG2VideoEssenceAnalyzer(fileSlices(input), false, 0xE0));
    wrapIntoFile({analyzer}, file_, {.rate = {60000, 1001}});
    EXPECT_EQ(decoded(file_, "-v fatal"), decoded(input, "-v error"));
    // Each of the 12 frames is shown twice, so the duration is 24 at an unchanged time base, while
    // the number of packets stays 12.
    EXPECT_EQ(ffprobe("-count_packets -show_entries stream=time_base,duration_ts,nb_read_packets", file_),
        "1001/60000,24,12,\n\n");
    EXPECT_EQ(ffprobe("-show_entries packet=pts", file_).find("N/A"), std::string::npos);
}

TEST_F(Wrapped, D10IsDecoded)
{
    // At 25 pictures a second, 30 Mbit/s leaves 1'200'000 bits for a picture, which is also the
    // buffer size, and -g 1 makes each picture an intra picture.
    std::wstring const input = ffmpeg(PICTURES + "-frames:v 3 -s 720x608 -g 1 -pix_fmt yuv422p -flags +ildct+low_delay "
                                                 "-b:v 30M -minrate 30M -maxrate 30M -bufsize 1200000",
        folder_ / L"input.m2v");
    wrapIntoFile({share(new MPEG2VideoEssenceAnalyzer(fileSlices(input), true, 0xE0))}, file_);
    expectPicturesOf(input, 3);
}

TEST_F(Wrapped, MPEG4IsDecodedWithoutItsStoredHeaders)
{
    // The shell turns the seq command into the 64 numbers from 8 to 71. Decoding with a default
    // matrix would change the checksum, so this input shows whether the matrix survives.
    std::wstring const withMatrix =
        ffmpeg(PICTURES + "-frames:v 25 -c:v mpeg4 -mpeg_quant 1 -intra_matrix $(seq -s, 8 71) -f m4v",
            folder_ / L"input.m4v");
    for (std::wstring const& input : {dataFile(L"mpeg4-b-vops.m4v"), withMatrix}) {
        auto const analyzer = share(new MPEG4EssenceAnalyzer(fileSlices(input), 0xE0));
        // This must come before wrapping, which reads the analyzer.
        analyzer->storeAll(false);
        wrapIntoFile({analyzer}, file_);
        expectPicturesOf(input, 25);
    }
}

TEST_F(Wrapped, PackedMPEG4LastsAsLongAsItsPictures)
{
    std::wstring const input = ffmpeg(PICTURES + "-frames:v 40 -c:v libxvid -g 7 -bf 1 -f m4v", folder_ / L"input.m4v");
    // A packed stream can hold two pictures in one unit and make up for it with an empty one, so
    // time stamps from 0 to 39 show that pictures were counted.
    wrapIntoFile({share(new MPEG4EssenceAnalyzer(fileSlices(input), 0xE0))}, file_);
    expectPicturesOf(input, 40);
}

TEST_F(Wrapped, AACIsDecodedOnceFFmpegIsToldTheCodec)
{
    std::wstring const input = dataFile(L"aac-program-config.aac");
    wrapIntoFile({share(new AAC::AACEssenceAnalyzer(fileSlices(input)))}, file_);
    // The codec is named for the wrapped file alone, as ffmpeg recognizes the bare stream by
    // itself.
    EXPECT_EQ(decoded(file_, "-v error -c:a aac"), decoded(input, "-v error"));
    // The line names the format, its profile and 3 channels. The single quotes keep the shell from
    // splitting the template at its semicolon.
    EXPECT_EQ(
        outputOf("mediainfo --Inform='Audio;%Format% %Format_AdditionalFeatures% %Channels%' " + shellWord(file_)),
        "AAC LC 3\n");
}

} // namespace
} // namespace Quorvel::GenericContainer::MPEG
