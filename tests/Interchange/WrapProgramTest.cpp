/*
 * Runs the example program `wrap` through a shell and checks its exit status, its messages and
 * whether an output file is left. The fixture makes fresh inputs for each test, and each command
 * starts in their folder, so error messages can be compared with short relative names. The tests
 * go from bad arguments and failing files to inputs that are used only in part and names that are
 * not valid text.
 */
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

namespace Quorvel::Tests {
namespace {

using testing::HasSubstr;
using testing::StartsWith;

/// Runs shell commands in a folder that has one second of pictures and of sound. `$wrap` names the program.
class WrapProgram : public testing::Test {
protected:
    WrapProgram()
    {
        ffmpeg("-f lavfi -i testsrc2=s=176x144:r=25:d=1 -bf 2", folder_ / L"v.m2v");
        ffmpeg("-f lavfi -i sine=r=48000:d=1", folder_ / L"a.wav");
    }

    Outcome shell(std::string const& commands) const
    {
        return run("cd " + shellWord(folder_ / L".") + " && wrap=" + example(L"wrap") + " && " + commands);
    }

    TemporaryFolder folder_;
};

TEST_F(WrapProgram, PrintsItsUsageForBadArguments)
{
    // Among these are a rate of zero, a rate with a letter behind it, and `--clip` with two inputs
    // or together with `--op-atom`.
    for (char const* const arguments : {"", "v.m2v", "-o o.mxf", "--rate 0/1 -o o.mxf a.wav", "--rate 25x -o o a.wav",
             "--clip -o o.mxf v.m2v a.wav", "--clip --op-atom -o o.mxf a.wav"}) {
        Outcome const outcome = shell(std::string("$wrap ") + arguments);
        EXPECT_EQ(outcome.status, 1) << arguments;
        EXPECT_THAT(outcome.errors, StartsWith("Usage: wrap")) << arguments;
    }
}

TEST_F(WrapProgram, NamesTheFileThatFailsAndLeavesNoOutput)
{
    // The larger pictures are appended to the small ones below, so that the size changes in the
    // middle of a stream.
    ffmpeg("-f lavfi -i testsrc2=s=352x288:r=25:d=0.2", folder_ / L"larger.m2v");
    struct Case {
        char const* commands;
        char const* error;
    };
    // A rate of 96,000 would leave half a sample for each edit unit. The hard link gives the input
    // a second name, so comparing names would not reveal that it is the output. With XFSZ ignored,
    // passing the limit of `ulimit` makes a write fail instead of killing the program.
    for (Case const& c : {
             Case{"$wrap -o o.mxf missing.wav", "missing.wav: "},
             Case{"$wrap -o o.mxf a.txt", "a.txt: The extension"},
             Case{"cp a.wav not.m2v && $wrap -o o.mxf a.wav not.m2v", "not.m2v: "},
             Case{"cat v.m2v larger.m2v >changing.m2v && $wrap -o o.mxf changing.m2v", "changing.m2v: "},
             Case{"$wrap --rate 30000/1001 -o o.mxf v.m2v", "v.m2v: The pictures have another rate"},
             Case{"$wrap --rate 96000 -o o.mxf a.wav", "a.wav: The edit rate is higher"},
             Case{"ln a.wav same.mxf && $wrap -o same.mxf a.wav", "a.wav: The output must not"},
             Case{"$wrap -o /dev/full a.wav", "/dev/full: "},
             Case{"trap '' XFSZ && ulimit -f 100 && $wrap -o o.mxf a.wav", "o.mxf: "},
         }) {
        Outcome const outcome = shell(c.commands);
        EXPECT_EQ(outcome.status, 1) << c.commands;
        EXPECT_THAT(outcome.errors, StartsWith(c.error)) << c.commands;
        EXPECT_EQ(shell("test -e o.mxf").status, 1) << c.commands;
    }
}

TEST_F(WrapProgram, WarnsOfAnInputThatIsNotUsedToItsEnd)
{
    // This is 24 frames of 1/25 second, one less than the other inputs have, so the longer input
    // is the one that the warning must name.
    ffmpeg("-f lavfi -i sine=r=48000:d=0.96", folder_ / L"shorter.wav");
    EXPECT_THAT(shell("$wrap -o o.mxf v.m2v shorter.wav").errors, StartsWith("v.m2v: Warning"));
    EXPECT_THAT(shell("$wrap -o o.mxf shorter.wav a.wav").errors, StartsWith("a.wav: Warning"));
    EXPECT_THAT(shell("cat v.m2v >cut.m2v && head -c 20 v.m2v >>cut.m2v && $wrap -o o.mxf cut.m2v").errors,
        StartsWith("cut.m2v: Warning"));
}

TEST_F(WrapProgram, TakesFileNamesThatAreNoText)
{
    // The byte 0xFF never occurs in UTF-8. `ls -b` prints it as \377, which makes it easy to
    // compare. The extension in capitals must be accepted too.
    Outcome const outcome = shell(R"(n=$(printf 'x\377') && mv a.wav $n.WAV && $wrap -o $n.mxf $n.WAV && ls -b)");
    EXPECT_EQ(outcome.status, 0) << outcome.errors;
    EXPECT_THAT(outcome.output, HasSubstr("x\\377.mxf\n"));
}

} // namespace
} // namespace Quorvel::Tests
