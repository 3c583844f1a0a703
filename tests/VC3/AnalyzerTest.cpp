/*
 * Tests the VC-3 analyzer, from cutting a stream into units to the descriptor and the wrapped
 * file. Real streams come from ffmpeg, which also has to read the wrapped files back. Streams
 * built field by field cover what is rare or broken: odd sizes, lost fields, gaps, cut ends and
 * wild headers. Most tests run the whole analysis and then compare unit sizes, durations or
 * descriptor texts; those about refusals compare the exception.
 */
#include "Analyse.h"

#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/RGBAEssenceDescriptor.h>
#include <Support/Essence.h>
#include <Support/Failure.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>
#include <Support/VC3Frames.h>
#include <Support/Wrapping.h>

#include <gmock/gmock.h>

namespace Quorvel::GenericContainer::VC3 {
namespace {

using namespace Tests;
using namespace Metadata::Structural;
using testing::ElementsAre;
using testing::HasSubstr;

// With interlaced coding the three frames make six units, as each field is a unit of its own.
std::string threeFrames(std::string const& size, std::string const& options)
{
    return encoded("-f lavfi -i testsrc2=size=" + size + " -frames:v 3 -c:v dnxhd " + options + " -f dnxhd");
}

/// Returns the raster, the samples and the end of the coding label.
std::string summaryOf(Analysis const& analysis)
{
    auto const& descriptor = analysis.descriptor<GenericPictureEssenceDescriptor>();
    std::string const raster = rasterOf(descriptor);
    // Cuts the raster text before its signal part. Without such a part find returns npos and the
    // whole text stays.
    return raster.substr(0, raster.find(", signal")) + "; " + samplingOf(descriptor) + "; " +
           endOf(*descriptor.pictureEssenceCoding());
}

/// Wraps the stream into a file, from which ffmpeg must get the same bytes, and returns what ffprobe says of it.
std::string probeWrapped(std::string const& stream, Layout layout)
{
    TemporaryFolder const folder;
    auto const analyzer = share(new VC3EssenceAnalyzer(inPieces(stream), 25, DONT_SEARCH_SYNC_WORD));
    // The scheme has to match the layout given to the writer below: 1 stands for frames and 2 for
    // a clip.
    analyzer->wrappingScheme(layout == Layout::FRAME_WRAPPED ? 1 : 2);
    wrapIntoFile({analyzer}, folder / L"a.mxf", {.layout = layout});
    // Compared inside EXPECT_TRUE, so that a failure does not print the whole streams.
    EXPECT_TRUE(encoded("-i " + shellWord(folder / L"a.mxf") + " -map 0:v -c copy -f rawvideo") == stream);
    return ffprobe("-show_entries stream=width,height,display_aspect_ratio,field_order,duration_ts", folder / L"a.mxf");
}

TEST(VC3Analyzer, CutsDescribesAndWrapsRealStreams)
{
    struct Row {
        char const* size;
        char const* options;
        std::size_t units;
        std::uint64_t unitSize;
        char const* summary;
    } const rows[] = {
        {"256x128", "-profile:v dnxhr_lb -pix_fmt yuv422p", 3, 8192,
            "256x128, 0/0, layout 0, lines 0 0; 8 bits, subsampling 2 1, siting -; 0d.04.01.02.02.71.28.00.00"},
        {"256x1152", "-profile:v dnxhr_lb -pix_fmt yuv422p", 3, 24'576,
            "256x1152, 0/0, layout 0, lines 0 0; 8 bits, subsampling 2 1, siting -; 0d.04.01.02.02.71.28.00.00"},
        {"256x128", "-profile:v dnxhr_444 -pix_fmt yuv444p10le", 3, 28'672,
            "256x128, 0/0, layout 0, lines 0 0; R10 G10 B10; 0d.04.01.02.02.71.24.00.00"},
        {"1920x1080", "-b:v 36M -pix_fmt yuv422p", 3, 188'416,
            "1920x1080, 16/9, layout 0, lines 42 0; 8 bits, subsampling 2 1, siting -; 0a.04.01.02.02.71.13.00.00"},
        {"1920x1080", "-b:v 120M -pix_fmt yuv422p -flags +ildct", 6, 303'104,
            "1920x540, 16/9, layout 1, lines 21 584; 8 bits, subsampling 2 1, siting -; 0a.04.01.02.02.71.08.00.00"},
    };
    for (Row const& row : rows) {
        SCOPED_TRACE(std::string(row.size) + " " + row.options);
        std::string const stream = threeFrames(row.size, row.options);
        // At 331 bytes a piece, even the smallest unit of 8192 bytes has to be put together from
        // at least 25 pieces.
        Analysis const analysis = analyse(stream, {}, 331);
        EXPECT_EQ(analysis.unitSizes(), std::vector(row.units, row.unitSize));
        EXPECT_EQ(analysis.duration(), 3);
        EXPECT_EQ(summaryOf(analysis), row.summary);
        // The last entry that ffprobe prints is the duration, three edit units also for the stream
        // of six fields.
        EXPECT_THAT(probeWrapped(stream, Layout::FRAME_WRAPPED), testing::EndsWith(",3\n"));
        EXPECT_THAT(probeWrapped(stream, Layout::CLIP_WRAPPED), testing::EndsWith(",3\n"));
    }
}

TEST(VC3Analyzer, ShowsFieldsOfSquarePixelsAsAWideFrame)
{
    std::string stream = threeFrames("1920x1080", "-b:v 120M -pix_fmt yuv422p -flags +ildct");
    // Each unit has 303'104 bytes, so the loop meets the same two header bytes in every field.
    // Equal values make a ratio of 1:1.
    for (std::size_t field = 0; field < stream.size(); field += 303'104)
        stream[field + 31] = stream[field + 32] = 1;
    // The ratio has to be that of the full frame, 1920 to 1080. The 540 lines of a single field
    // would give twice as much.
    EXPECT_EQ(probeWrapped(stream, Layout::FRAME_WRAPPED), "1920,1080,16:9,tt,3\n");
}

TEST(VC3Analyzer, ComputesTheSizeOfAFrame)
{
    // Sizes grow with the count of 16 x 16 blocks and are rounded to multiples of 4096. The
    // reference has 120 x 68 = 8160 blocks and 3840x2160 has 240 x 135 = 32'400, so 1'835'008 *
    // 32'400 / 8160 is about 7'286'061 and becomes 7'286'784, a little less than four times the
    // reference. In the last row lossless alpha adds 12 bits for each pixel: 7'770'112 + 4096 *
    // 2160 * 3 / 2 = 21'041'152.
    struct Row {
        char const* label;
        VC3Fields fields;
    } const rows[] = {
        {"alpha adds half", {.id = 1235, .size = 1'376'256, .alpha = true}},
        {"variable lossless alpha adds nothing to a fixed ID",
            {.id = 1235, .size = 917'504, .vbr = true, .alpha = true, .losslessAlpha = true}},
        {"the reference raster", {.id = 1270, .width = 1920, .lines = 1080, .size = 1'835'008}},
        {"four times that", {.id = 1270, .width = 3840, .lines = 2160, .size = 7'286'784}},
        {"the reference raster with alpha",
            {.id = 1271, .width = 1920, .lines = 1080, .size = 1'376'256, .alpha = true}},
        {"34.5 blocks", {.width = 1360, .lines = 1152, .size = 143'360}},
        {"variable lossless alpha", {.id = 1270,
                                        .width = 4096,
                                        .lines = 2160,
                                        .size = 21'041'152,
                                        .vbr = true,
                                        .alpha = true,
                                        .losslessAlpha = true,
                                        .sbd = 3}},
    };
    for (Row const& row : rows) {
        VC3EssenceAnalyzer analyzer(inPieces(vc3Unit(row.fields)), 25, DONT_SEARCH_SYNC_WORD);
        analyzer.validate(false);
        EXPECT_THAT(Analysis(analyzer).unitSizes(), ElementsAre(row.fields.size)) << row.label;
        EXPECT_EQ(analyzer.boundedEditUnitSize(), row.fields.size) << row.label;
    }
    // The size must be worked out anew for each header. A size kept from the first frame would cut
    // the second one after 8192 bytes.
    std::string const fixedAfterIndependent = vc3Unit() + vc3Unit({.id = 1253, .size = 188'416});
    EXPECT_THAT(analyse(fixedAfterIndependent, lenient).unitSizes(), ElementsAre(8192, 188'416));
}

TEST(VC3Analyzer, EndsAVariableSizeFrameAtTheNextHeaderLikeItsOwn)
{
    // Its width differs from that of the frames around it, so it must not end a frame: the first
    // one grows to 700 + 45 = 745 bytes.
    std::string const otherHeader = vc3Unit({.width = 32, .size = 45, .vbr = true});
    std::string const ownHeader = vc3Unit({.size = 45, .vbr = true});
    // The second frame hides a copy of its own header. The scan index of 46 lies behind the 45
    // bytes of that copy, and the search for the end starts only there. The third frame has the
    // full 8192 bytes a frame may reach here.
    std::string const frames[] = {
        vc3Unit({.size = 700, .vbr = true}) + otherHeader,
        vc3Unit({.size = 640, .vbr = true, .firstScanIndex = 46}) + ownHeader + "rows before the last are not searched",
        vc3Unit({.size = 8192, .vbr = true}),
        vc3Unit({.size = 1001, .vbr = true}),
    };
    std::string const stream = frames[0] + frames[1] + frames[2] + frames[3];
    // Pieces of 1 and 3 bytes split each header, so a match has to carry on from one piece to the
    // next.
    for (std::size_t const pieceSize : {1, 3, 641, 65'536})
        EXPECT_THAT(analyse(stream, {}, pieceSize).unitSizes(), ElementsAre(745, frames[1].size(), 8192, 1001));

    // Twenty bytes are too few to be known as a header. They count as part of the frame while it
    // is below 8192 bytes, and are dropped behind one that is full.
    EXPECT_THAT(analyse(frames[3] + ownHeader.substr(0, 20)).unitSizes(), ElementsAre(1021));
    EXPECT_THAT(analyse(frames[2] + ownHeader.substr(0, 20)).unitSizes(), ElementsAre(8192));
    // A whole header ends the frame at 1001 bytes. What it starts is itself cut short and dropped.
    EXPECT_THAT(analyse(frames[3] + ownHeader).unitSizes(), ElementsAre(1001));
}

TEST(VC3Analyzer, RefusesWhatItCannotCutEvenWithoutValidation)
{
    // Follows the two frames that are too long, as a variable frame needs a next header to show
    // its end. One byte too many is noticed when the unit is complete, while 9000 bytes already
    // fail in the search.
    std::string const next = vc3Unit({.vbr = true});
    // The payload size of the scan indices is the stored number less 4, so 4 leaves nothing and 5
    // leaves the refused size of 1.
    struct Row {
        char const* label;
        std::string stream;
        wchar_t const* message;
    } const rows[] = {
        {"a small header", vc3Unit({.headerSize = 367}), L"Invalid header size extracted from VC-3 payload: '367'."},
        {"a huge header", vc3Unit({.headerSize = 0x7FFFFFFF}), L"Invalid header size"},
        {"an unknown ID", vc3Unit({.id = 1236}), L"Unsupported compression id value received in VC3 stream."},
        {"no scan index payload", vc3Unit({.msips = 4}), L"would yield a zero or negative value"},
        {"too many scan indices", vc3Unit({.msips = 5}), L"Incorrect MacroblockScanIndicesPayloadSize of 1."},
        {"scan indices behind the header", vc3Unit({.msips = 1000, .scanIndices = 69}), L"do not fit the header size"},
        {"a wild scan index", vc3Unit({.vbr = true, .firstScanIndex = 0xFFFFFFF0}), L"Maximum frame size exceeded"},
        {"a header larger than its frame", vc3Unit({.size = 9000, .headerSize = 9000}), L"Maximum frame size exceeded"},
        {"a frame of gigabytes", vc3Unit({.id = 1270, .width = 65'535, .lines = 65'535}),
            L"Maximum frame size exceeded"},
        {"a frame just too long", vc3Unit({.size = 8193, .vbr = true}) + next, L"but received one unit with 8193."},
        {"a frame far too long", vc3Unit({.size = 9000, .vbr = true}) + next,
            L"foundSync: Maximum frame size exceeded"},
        {"a field of variable size", vc3Unit({.vbr = true, .frameEncoding = false}), L"Expecting frame encoding"},
    };
    for (Row const& row : rows) {
        // Validation is off here, so the refusals come from the cutting itself, and each must be
        // an InvalidFormat.
        EXPECT_THAT(failureOf([&] { analyse(row.stream, lenient); }),
            testing::AllOf(testing::StartsWith(L"InvalidFormat"), HasSubstr(row.message)))
            << row.label;
    }
}

TEST(VC3Analyzer, DropsALastFrameThatIsCutShort)
{
    // The sizes run from a few bytes of the header to one byte less than the full 8192.
    for (std::size_t const size : {3, 100, 8191})
        EXPECT_EQ(analyse(vc3Unit() + vc3Unit({.size = size})).duration(), 1) << size;

    std::size_t const fieldSize = vc3Field(2).size();
    for (std::string const& frame : {vc3Field(2) + vc3Field(3), vc3Field(3) + vc3Field(2)}) {
        // The last frame has at least one whole field here but never two. That field goes as well,
        // since its partner is incomplete, and one frame of two fields remains.
        for (std::size_t const size : {fieldSize, fieldSize + 1, 2 * fieldSize - 1}) {
            Analysis const analysis = analyse(frame + frame.substr(0, size), {}, 100'000);
            EXPECT_THAT(analysis.unitSizes(), ElementsAre(fieldSize, fieldSize)) << size;
            EXPECT_EQ(analysis.duration(), 1) << size;
        }
    }
}

TEST(VC3Analyzer, PairsFieldsAndLetsOneWithoutAPartnerStandForItsFrame)
{
    // A field lasts 1/50 in a pair and 1/25 alone, so the sum stays right when a field is lost.
    // Two equal FFCs in a row can mean a loss or a camera that does not tell its fields apart. The
    // rows 2 3 2 2 2 3 and 2 3 2 2 2 2 differ only in the last field, yet the third field lasts
    // 1/25 in one and 1/50 in the other, so the decision depends on fields further on.
    struct Row {
        char const* label;
        std::vector<int> fields; // the FFC of each
        std::vector<std::string> durations;
        long long frames;
    } const rows[] = {
        {"a lost second field", {2, 3, 2, 2, 3}, {"1/50", "1/50", "1/25", "1/50", "1/50"}, 3},
        {"two of them in a row", {2, 3, 2, 2, 2, 3}, {"1/50", "1/50", "1/25", "1/25", "1/50", "1/50"}, 4},
        {"a lost first field", {2, 3, 3, 2, 3}, {"1/50", "1/50", "1/25", "1/50", "1/50"}, 3},
        {"a lost field of a stream whose second fields come first", {3, 2, 3, 3, 2},
            {"1/50", "1/50", "1/25", "1/50", "1/50"}, 3},
        {"a camera that writes one FFC for both fields", {2, 2, 2, 2}, std::vector<std::string>(4, "1/50"), 2},
        {"such a camera behind another", {2, 3, 2, 2, 2, 2}, std::vector<std::string>(6, "1/50"), 3},
    };
    for (Row const& row : rows) {
        std::string stream;
        for (int const ffc : row.fields)
            stream += vc3Field(ffc);
        Analysis const analysis = analyse(stream, lenient);
        std::vector<std::string> durations;
        for (EditUnit const& unit : analysis.units)
            durations.push_back(text(unit.duration));
        EXPECT_EQ(durations, row.durations) << row.label;
        EXPECT_EQ(analysis.duration(), row.frames) << row.label;
    }
}

TEST(VC3Analyzer, SearchesForFramesAndTellsAGapFromTrailingBytes)
{
    auto const search = [](std::string const& stream) {
        VC3EssenceAnalyzer analyzer(inPieces(stream, 1000), 25, SEARCH_SYNC_WORD);
        // The limit holds for the bytes before the first frame and for each gap between frames.
        analyzer.maximumToSkip(100);
        return Analysis(analyzer);
    };
    std::string const allowed(100, 'x');
    // The 200 bytes at the end exceed the limit but do no harm, because no frame follows them.
    Analysis const analysis = search(allowed + vc3Unit() + "x" + vc3Unit() + allowed + allowed);
    EXPECT_THAT(analysis.unitSizes(), ElementsAre(8192, 8192));
    EXPECT_EQ(analysis.units.at(0).skippedByteCount, 100);
    EXPECT_FALSE(search(allowed + "x" + vc3Unit()).preloaded);
    // With 101 bytes the gap is one too long, and a frame behind it proves that the stream goes
    // on. The offset is the end of the last good frame, where the gap begins.
    EXPECT_EQ(failureOf([&] { search(vc3Unit() + allowed + "x" + vc3Unit()); }),
        L"InvalidFormat: The VC-3 stream is damaged at offset 8192, and more frames follow.");

    std::string const fields[] = {vc3Field(2), vc3Field(3)};
    EXPECT_EQ(search(fields[0] + allowed + fields[1]).unitSizes().size(), 2);
    // Without its first byte the second field is not found, and a single field at the end makes no
    // frame, so nothing is left to analyse.
    EXPECT_FALSE(search(fields[0] + allowed + fields[1].substr(1)).preloaded);
    EXPECT_EQ(failureOf([&] { search(fields[0] + allowed + "x" + fields[1]); }),
        L"InvalidFormat: The VC-3 stream is damaged at offset 303104, and more frames follow.");
}

TEST(VC3Analyzer, HoldsAConstantSizeClipToItsFirstFrame)
{
    auto const refusalOfClip = [](std::string const& stream) {
        auto const analyzer = share(new VC3EssenceAnalyzer(inPieces(stream), 25, DONT_SEARCH_SYNC_WORD));
        analyzer->wrappingScheme(2);
        return exceptionOf([&] { wrapAndDiscard({analyzer}, {.layout = Layout::CLIP_WRAPPED}); });
    };
    // Variable frames of 1000 bytes behind a constant one of 8192. A clip of constant size finds
    // its units by multiplication, so a shorter one must be refused there, while the plain
    // analysis takes all three.
    std::string const shorter = times(2, vc3Unit({.size = 1000, .vbr = true}));
    EXPECT_EQ(refusalOfClip(vc3Unit() + shorter), L"InvalidLength");
    EXPECT_EQ(analyse(vc3Unit() + shorter).duration(), 3);
    // An empty text means that nothing was thrown: the first frame already declares a variable
    // size.
    EXPECT_EQ(refusalOfClip(vc3Unit({.vbr = true}) + shorter), L"");
}

TEST(VC3Analyzer, AnswersForItsWrappingAndItsLastHeader)
{
    VC3EssenceAnalyzer analyzer(inPieces(vc3Field(2) + vc3Field(3)), 25, DONT_SEARCH_SYNC_WORD);
    // No header has been read yet, so there is no ID, and the element type is the one for frame
    // wrapping.
    EXPECT_EQ(analyzer.compressionID(), 0);
    EXPECT_EQ(analyzer.essenceElementType(), 0x0C);
    analyzer.editRate(30);
    analyzer.wrappingScheme(2);
    Analysis const analysis(analyzer);
    // The new edit rate leaves the duration alone: a field still lasts half of 1/25.
    EXPECT_EQ(text(analysis.units.at(0).duration), "1/50");
    EXPECT_EQ(endOf(*analysis.descriptor().essenceContainer()), "0a.0d.01.03.01.02.11.02.00");
    EXPECT_EQ(analyzer.essenceElementType(), 0x0D);
    EXPECT_EQ(analyzer.compressionID(), VC3COMPRESSIONIDVALUE_1242);
    // An edit unit holds both fields, so the bound is twice the size of one.
    EXPECT_EQ(analyzer.boundedEditUnitSize(), 2 * 303'104);
    // The setter takes the unknown value, and only the question for the element type fails.
    analyzer.wrappingScheme(3);
    EXPECT_EQ(failureOf([&] { analyzer.essenceElementType(); }),
        L"InvalidValue: Unknown wrapping kind for VC3EssenceAnalyzer.");
}

TEST(VC3Analyzer, DecodesTheTimecode)
{
    // Each byte has a binary group and a digit, from the units of the frames up. All flags but drop frame are set.
    std::string const timecode = "\xF4\xFA\xF6\xFD\xF8\xFB\xF3\xFE";
    EXPECT_EQ(analyse(vc3Unit({.timecode = timecode})).units.at(0).timecode.toString(true, false), L"23:38:56:24");
    EXPECT_FALSE(analyse(vc3Unit()).units.at(0).timecode.isDefined());

    // The 6 is a 2 for the tens of the frames plus the drop frame flag of 4, so the frame number
    // is 29.
    std::string const dropFrame = vc3Unit({.timecode = {9, 6, 0, 0, 0, 0, 1, 0}});
    VC3EssenceAnalyzer analyzer(inPieces(dropFrame), {30'000, 1001}, DONT_SEARCH_SYNC_WORD);
    EXPECT_EQ(Analysis(analyzer).units.at(0).timecode.toString(true, false), L"01:00:00:29 (DF)");
    // Drop frame does not exist at 25, so validation refuses the stream. Without validation the
    // unit merely has no timecode.
    EXPECT_EQ(exceptionOf([&] { analyse(dropFrame); }), L"InvalidValue") << "at 25 frames per second";
    EXPECT_FALSE(analyse(dropFrame, lenient).units.at(0).timecode.isDefined());
}

TEST(VC3Collector, DescribesWhatNoEncoderAtHandWrites)
{
    // In the first row pixels of 800 to 600 widen 16/9 by 4/3 to 64/27. An ssc of 1 halves the
    // chroma in both directions and 2 keeps it whole.
    struct Row {
        VC3Fields fields;
        char const* summary;
    } const rows[] = {
        {{.id = 1272, .width = 1280, .lines = 720, .size = 405'504, .pixelWidth = 800, .pixelHeight = 600, .ssc = 1},
            "1280x720, 64/27, layout 0, lines 26 0; 8 bits, subsampling 2 2, siting -; 0d.04.01.02.02.71.26.00.00"},
        {{.id = 1270, .sbd = 2, .ssc = 2},
            "16x16, 0/0, layout 0, lines 0 0; 10 bits, subsampling 1 1, siting -; 0d.04.01.02.02.71.24.00.00"},
        {{.id = 1301, .version = 1, .ssc = 2, .rgb = true},
            "16x16, 0/0, layout 0, lines 0 0; R8 G8 B8; 0a.04.01.02.02.71.00.00.00"},
        {{.id = 1256, .version = 2, .size = 1'835'008, .sbd = 2, .ssc = 2, .rgb = true},
            "1920x1080, 16/9, layout 0, lines 42 0; R10 G10 B10; 0d.04.01.02.02.71.16.00.00"},
        {{.id = 1260, .version = 2, .size = 417'792, .macf = true, .interlaced = true},
            "1440x540, 16/9, layout 1, lines 21 584; 8 bits, subsampling 2 1, siting -; 0d.04.01.02.02.71.1a.00.00"},
    };
    for (Row const& row : rows)
        EXPECT_EQ(summaryOf(analyse(vc3Unit(row.fields), withPelluxGX)), row.summary);
    // A value of 3 has no meaning to fall back on, so it fails even without validation.
    EXPECT_EQ(failureOf([] { analyse(vc3Unit({.ssc = 3}), lenient); }),
        L"Assertion: Unexpected value for chromaSubSampling.");
}

TEST(VC3Analyzer, KnowsEveryCompressionIDOfAFixedRaster)
{
    constexpr bool FIELDS = true;
    // The third byte from the end of each coding label is the ID less 1234: 1253 gives 19, which
    // is 0x13. The raster of field coded IDs has the lines of one field, 540 for a frame of 1080.
    struct Row {
        std::uint32_t id;
        std::size_t unitSize;
        int depth;
        bool isFieldCoded;
        char const* raster;
        char const* coding;
    } const rows[] = {
        {1235, 917'504, 10, false, "1920x1080, 16/9, layout 0, lines 42 0", "0a.04.01.02.02.71.01.00.00"},
        {1237, 606'208, 8, false, "1920x1080, 16/9, layout 0, lines 42 0", "0a.04.01.02.02.71.03.00.00"},
        {1238, 917'504, 8, false, "1920x1080, 16/9, layout 0, lines 42 0", "0a.04.01.02.02.71.04.00.00"},
        {1241, 458'752, 10, FIELDS, "1920x540, 16/9, layout 1, lines 21 584", "0a.04.01.02.02.71.07.00.00"},
        {1242, 303'104, 8, FIELDS, "1920x540, 16/9, layout 1, lines 21 584", "0a.04.01.02.02.71.08.00.00"},
        {1243, 458'752, 8, FIELDS, "1920x540, 16/9, layout 1, lines 21 584", "0a.04.01.02.02.71.09.00.00"},
        {1244, 303'104, 8, FIELDS, "1440x540, 16/9, layout 1, lines 21 584", "0d.04.01.02.02.71.0a.00.00"},
        {1250, 458'752, 10, false, "1280x720, 16/9, layout 0, lines 26 0", "0a.04.01.02.02.71.10.00.00"},
        {1251, 458'752, 8, false, "1280x720, 16/9, layout 0, lines 26 0", "0a.04.01.02.02.71.11.00.00"},
        {1252, 303'104, 8, false, "1280x720, 16/9, layout 0, lines 26 0", "0a.04.01.02.02.71.12.00.00"},
        {1253, 188'416, 8, false, "1920x1080, 16/9, layout 0, lines 42 0", "0a.04.01.02.02.71.13.00.00"},
        {1258, 212'992, 8, false, "960x720, 16/9, layout 0, lines 26 0", "0d.04.01.02.02.71.18.00.00"},
        {1259, 417'792, 8, false, "1440x1080, 16/9, layout 0, lines 42 0", "0d.04.01.02.02.71.19.00.00"},
    };
    for (Row const& row : rows) {
        // The IDs below 1256 get header version 1 and the others version 2.
        VC3Fields fields{.id = row.id, .version = row.id < 1256 ? 1 : 2, .size = row.unitSize};
        fields.sbd = row.depth == 10 ? 2 : 1;
        fields.interlaced = row.isFieldCoded;
        fields.frameEncoding = !row.isFieldCoded;
        fields.ffc = row.isFieldCoded ? 2 : 1;
        // Built before the FFC changes, so that an interlaced row gets a pair of fields, 2 and
        // then 3. Progressive rows repeat 1.
        std::string const first = vc3Unit(fields);
        fields.ffc = row.isFieldCoded ? 3 : 1;
        Analysis const analysis = analyse(first + vc3Unit(fields));
        EXPECT_THAT(analysis.unitSizes(), ElementsAre(row.unitSize, row.unitSize)) << row.id;
        EXPECT_EQ(summaryOf(analysis), std::string(row.raster) + "; " + std::to_string(row.depth) +
                                           " bits, subsampling 2 1, siting -; " + row.coding)
            << row.id;
    }
}

TEST(VC3Collector, DescribesAlphaAndColour)
{
    // An sbd of 3 stands for 12 bits. The colour range is 16 to 4079, that is 4095 - 16, while
    // alpha uses all of 0 to 4095.
    Analysis const deep = analyse(vc3Unit({.id = 1270, .alpha = true, .sbd = 3, .ssc = 2, .clv = 1, .rgb = true}));
    auto const& rgba = deep.descriptor<RGBAEssenceDescriptor>();
    EXPECT_EQ(samplingOf(rgba), "R12 G12 B12 A12");
    EXPECT_EQ(colourOf(rgba), "transfer 9, equations -, primaries -");
    EXPECT_THAT((std::array{rgba.componentMinRef()->value(), rgba.componentMaxRef()->value(),
                    rgba.alphaMinRef()->value(), rgba.alphaMaxRef()->value()}),
        ElementsAre(16, 4079, 0, 4095));

    // With a clv of 3 the stream itself does not tell the colour, so the descriptor must leave the
    // range and the transfer out instead of filling in a default.
    Analysis const outOfBand = analyse(vc3Unit({.id = 1270, .sbd = 2, .ssc = 2, .clv = 3, .rgb = true}));
    EXPECT_EQ(outOfBand.descriptor<RGBAEssenceDescriptor>().componentMaxRef(), nullptr);
    EXPECT_EQ(outOfBand.descriptor<RGBAEssenceDescriptor>().captureGamma(), nullptr);

    Analysis const subsampled = analyse(vc3Unit({.id = 1271, .alpha = true, .sbd = 2}));
    // Alpha has the same depth as the picture, 10 bits for an sbd of 2.
    EXPECT_EQ(subsampled.descriptor<CDCIEssenceDescriptor>().alphaSampleDepth()->value(), 10);
    EXPECT_EQ(colourOf(subsampled.descriptor<CDCIEssenceDescriptor>()), "transfer 2, equations -, primaries -");
}

} // namespace
} // namespace Quorvel::GenericContainer::VC3
