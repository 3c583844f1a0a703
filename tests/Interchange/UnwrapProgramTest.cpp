#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

namespace Quorvel::Tests {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

class Unwrap : public testing::Test {
protected:
    Outcome unwrap(std::wstring const& file) const
    {
        return run(example(L"unwrap") + " " + shellWord(file) + " " + shellWord(folder_ / L"out"));
    }
    std::size_t sizeOfTrack(int number) const
    {
        return readFile(folder_ / (L"out/track-" + std::to_wstring(number))).size();
    }

    TemporaryFolder folder_;
};

TEST_F(Unwrap, NumbersTheTracksAsThePackageDoes)
{
    std::wstring const file = folder_ / L"sound first.mxf";
    std::wstring const sound = ffmpeg("-f lavfi -i sine=r=48000:d=1", folder_ / L"tone.wav");
    std::wstring const pictures = dataFile(L"mpeg2-open-gop.m2v");
    outputOf(example(L"wrap") + " -o " + shellWord(file) + " " + shellWord(sound) + " " + shellWord(pictures));

    Outcome const outcome = unwrap(file);
    EXPECT_EQ(outcome.status, 0);
    EXPECT_EQ(outcome.errors, "");
    EXPECT_THAT(outcome.output, HasSubstr("track-1: 96000 bytes in 25 packets\n"));
    EXPECT_EQ(readFile(folder_ / L"out/track-2"), readFile(pictures));
}

TEST_F(Unwrap, ReadsClipWrappedSoundInLargeUnits)
{
    EXPECT_THAT(unwrap(dataFile(L"opatom-pcm.mxf")).output, HasSubstr("track-1: 49920 bytes in 1 packets\n"));
}

TEST_F(Unwrap, SavesWhatIsLeftOfAFileThatIsCutShort)
{
    auto bytes = readFile(dataFile(L"op1a-mpeg2-pcm.mxf"));
    bytes.resize(30'000); // The cut goes through the second picture.
    writeFile(folder_ / L"cut.mxf", bytes);
    Outcome const outcome = unwrap(folder_ / L"cut.mxf");
    EXPECT_EQ(outcome.status, 0);
    EXPECT_THAT(outcome.errors, HasSubstr("cut.mxf: Warning: the file is cut short."));
    EXPECT_GT(sizeOfTrack(1), 12'727U);
    EXPECT_EQ(sizeOfTrack(2), 3840U);
}

TEST_F(Unwrap, NamesTheFileThatFails)
{
    Outcome const usage = run(example(L"unwrap"));
    EXPECT_EQ(usage.status, 1);
    EXPECT_THAT(usage.errors, StartsWith("Usage: unwrap"));

    Outcome const noMXF = unwrap(dataFile(L"bext.wav"));
    EXPECT_EQ(noMXF.status, 1);
    EXPECT_THAT(noMXF.errors, HasSubstr("bext.wav: header != 0: No header partition found\n"));

    outputOf("mkdir " + shellWord(folder_ / L"out") + " && ln -s /dev/full " + shellWord(folder_ / L"out/track-1"));
    Outcome const fullDisk = unwrap(dataFile(L"opatom-pcm.mxf"));
    EXPECT_EQ(fullDisk.status, 1);
    EXPECT_THAT(fullDisk.errors, HasSubstr("out/track-1: "));
}

} // namespace
} // namespace Quorvel::Tests
