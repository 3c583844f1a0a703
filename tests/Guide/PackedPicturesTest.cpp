/*
 * Wraps raw pictures of 8 and 10 bits, by frame and by clip, and checks that ffmpeg reads the same
 * pictures from the MXF file as from their source. The template makes the frames and compares the
 * checksums, while each case passes in the function that wraps.
 */
#include "PackedPictures.h"

#include "Wrapping.h"

#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

namespace Quorvel::Tests {
namespace {

using Jobs::Layout;
using testing::ElementsAre, testing::HasSubstr;

/// Makes raw frames with a last one that is cut short, wraps them, and lets ffmpeg read size, rate and pictures.
template <typename Wrap>
void expectToBeShown(std::string const& source, std::string const& encoder, std::string const& pixels, Wrap const& wrap)
{
    SCOPED_TRACE(source + " " + encoder);
    TemporaryFolder const folder;
    std::wstring const frames = folder / L"frames";
    std::wstring const pictures = folder / L"pictures.mxf";
    std::string const sums = " -pix_fmt " + pixels + " -f framemd5";
    // One call writes two files: the raw frames that are to be wrapped, and the checksums of the
    // same two pictures.
    std::wstring const expected = ffmpeg("-f lavfi -i " + source + " -frames:v 2 -pix_fmt " + pixels + " -c:v " +
                                             encoder + " -f rawvideo " + shellWord(frames) + " -frames:v 2" + sums,
        folder / L"expected");
    // The text has 30 bytes, which is the number that the note has to name.
    writeString(frames, readString(frames) + "a last frame that is cut short");
    EXPECT_THAT(wrap(frames.c_str(), pictures.c_str()), ElementsAre(HasSubstr("30 bytes that are no whole frame")));
    EXPECT_EQ(readString(ffmpeg("-i " + shellWord(pictures) + sums, folder / L"shown")), readString(expected));
}

TEST(PackedPictures, HaveAnAlternativeThatOtherProgramsShow)
{
    Jobs::Dictionary const dictionary = Jobs::loadDictionary(dictionaryFile().c_str());
    expectToBeShown(
        "testsrc2=s=1920x1080:r=25", "rawvideo", "uyvy422", [&](wchar_t const* frames, wchar_t const* output) {
            Jobs::PictureFormat const format{
                .bits = 8, .width = 1920, .height = 1080, .rate = 25, .firstLines = {42, 0}};
            Jobs::Notes const notes =
                Jobs::wrap({Jobs::analyzerOf(format, Jobs::openFile(frames))}, output, dictionary);
            return notes;
        });

    Jobs::Rate const rate(30000, 1001);
    auto const wrapClip = [&](unsigned int bits) {
        // The inner function outlives the call that makes it, so it copies bits. The rate and the
        // dictionary live until the test ends.
        return [&, bits](wchar_t const* frames, wchar_t const* output) {
            Jobs::PictureFormat const format{
                .bits = bits, .width = 320, .height = 240, .rate = rate, .aspectRatio = {4, 3}};
            return Jobs::wrap({Jobs::analyzerOf(format, Jobs::openFile(frames), Jobs::CLIP_WRAPPING)}, output,
                dictionary, {.layout = Layout::CLIP_WRAPPED});
        };
    };
    expectToBeShown("testsrc2=s=320x240:r=30000/1001", "rawvideo", "uyvy422", wrapClip(8));
    // v210 pads its lines to a multiple of 48 pixels, so 320 pixels take the space of 336, which
    // is 896 bytes.
    expectToBeShown("smptebars=s=320x240:r=30000/1001", "v210", "yuv422p10le", wrapClip(10));
}

} // namespace
} // namespace Quorvel::Tests
