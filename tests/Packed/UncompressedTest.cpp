/*
 * Feeds packed frames, built plane by plane, to the analyzer and compares what it reports with
 * tables of expected text. The helpers do the common work: withVC3 puts VC3 data in an ADHR box
 * behind one alpha plane, and analyse hands the stream over in pieces, so that a frame may be
 * spread over several of them. Tests that need another wrapping scheme, the state after preload or
 * control over when bytes arrive set up an Analyzer themselves. Besides descriptors, they cover
 * refusals, constant sizes, the wrapping of a large frame and memory use.
 */
#include <Quorvel/GenericContainer/PelluxUncompressed/PelluxUncompressedEssenceAnalyzer.h>

#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Support/Analysis.h>
#include <Support/Essence.h>
#include <Support/Failure.h>
#include <Support/PackedFrames.h>
#include <Support/PeakMemory.h>
#include <Support/Slices.h>
#include <Support/VC3Frames.h>
#include <Support/Wrapping.h>

#include <gmock/gmock.h>

namespace Quorvel::GenericContainer::PelluxUncompressed {
namespace {

using namespace Tests;
using namespace Metadata::Structural;
using testing::EndsWith;
using testing::HasSubstr;
using Analyzer = PelluxUncompressedEssenceAnalyzer;

// The 16x16 raster agrees with what vc3Unit() makes by default; a unit with 32 lines is refused
// beside this plane.
Plane const SMALL_ALPHA{" a08", 16, 16};
// The trailing 1 is the frame layout demanded beside two VC3 fields in one box. It comes out as
// layout 3 in the descriptor, with the full 1080 lines kept as height.
Plane const INTERLACED_ALPHA{" a08", 1920, 1080, 1};

// Validation has to be switched before Analysis takes the analyzer, because the results are
// gathered from there. An exception passes through to the caller, which the refusal test relies
// on.
Analysis analyse(std::string const& stream, bool validate = true)
{
    Analyzer analyzer(inPieces(stream, 331), 25);
    analyzer.validate(validate);
    return Analysis(analyzer);
}

std::string withVC3(std::string const& vc3, Plane const& alpha = SMALL_ALPHA)
{
    return packedFrame({alpha}, box("ADHR", vc3));
}

/// Returns the samples, the depth of alpha in a CDCI descriptor, and bytes 12 to 14 of the coding label.
std::string samplesOf(Analysis const& analysis)
{
    auto const& descriptor = analysis.descriptor<GenericPictureEssenceDescriptor>();
    std::string samples = samplingOf(descriptor);
    // Without a siting in the text, find returns npos and substr keeps everything.
    samples = samples.substr(0, samples.find(", siting"));
    // The cast gives null for other descriptor classes. Their alpha shows only in the list of
    // components, as in "B10 G10 R10 A16".
    if (auto const* cdci = dynamic_cast<CDCIEssenceDescriptor const*>(&descriptor); cdci && cdci->alphaSampleDepth())
        samples += ", alpha " + std::to_string(cdci->alphaSampleDepth()->value());
    // A byte takes two digits and a dot, so offset 15 skips five bytes and eight characters hold
    // three, as in "03.07.01".
    return samples + "; " + endOf(*descriptor.pictureEssenceCoding()).substr(15, 8);
}

TEST(UncompressedPictures, AreDescribedByTheirPlanes)
{
    // Planes without a size are 64x32, so chroma planes of 32x16 give a subsampling of 64/32 = 2
    // and 32/16 = 2. Luma and chroma of one depth are described by that depth and the subsampling.
    // Differing depths (Y10 U10 V8) or a second alpha plane lead to a list of components instead,
    // in the order in which the planes stand in the stream.
    struct Row {
        std::string frame;
        char const* samples;
    } const rows[] = {
        {packedFrame({{" y10"}, {"cb10", 32}, {"cr10", 32}}), "10 bits, subsampling 2 1; 03.07.01"},
        {packedFrame({{" crh", 32, 16}, {"cb h", 32, 16}, {"  yh"}}), "253 bits, subsampling 2 2; 03.07.01"},
        {packedFrame({{"y210"}, {" a08"}}), "10 bits, subsampling 2 1, alpha 8; 03.07.01"},
        {packedFrame({{"rl16"}, {"y416"}}), "16 bits, subsampling 1 1, alpha 16; 03.07.01"},
        {packedFrame({{"y2p4"}}), "12 bits, subsampling 2 1; 03.07.02"},
        {packedFrame({{" b10"}, {" g10"}, {" r10"}, {" a16"}}), "B10 G10 R10 A16; 03.07.01"},
        {packedFrame({{"rl08"}, {"rgS1"}}), "A8 R254 G254 B254; 03.07.02"},
        {packedFrame({{" y10"}, {"cb10"}, {"cr08"}}), "Y10 U10 V8; 03.07.01"},
        {packedFrame({{"y408"}, {" a08"}, {"rl08"}}), "Y8 U8 V8 A8 A8; 03.07.01"},
        {packedFrame({{" a16"}}), "A16; 03.07.01"},
        {withVC3(vc3Unit({.id = 1271, .sbd = 3, .ssc = 1})), "12 bits, subsampling 2 2, alpha 8; 03.07.01"},
        {withVC3(vc3Unit({.id = 1270, .sbd = 2, .ssc = 2})), "R10 G10 B10 A8; 03.07.01"},
        {withVC3(vc3Unit({.id = 1300, .ssc = 2})), "R8 G8 B8 A8; 01.05.02"},
        {withVC3(vc3Unit({.id = 1301, .ssc = 2}), {"rl16", 16, 16}), "R8 G8 B8 A16; 01.05.03"},
        {withVC3(vc3Field(2) + vc3Field(3), INTERLACED_ALPHA), "8 bits, subsampling 2 1, alpha 8; 03.07.01"},
    };
    for (Row const& row : rows) {
        SCOPED_TRACE(row.samples);
        // Three copies show that the analyzer finds where one frame ends and the next begins: each
        // unit must have the size of one whole frame.
        Analysis const analysis = analyse(times(3, row.frame));
        EXPECT_EQ(samplesOf(analysis), row.samples);
        EXPECT_EQ(analysis.unitSizes(), std::vector<std::uint64_t>(3, row.frame.size()));
        // Compared inside EXPECT_TRUE, so that a failure doesn't print all the bytes.
        EXPECT_TRUE(analysis.essence() == times(3, row.frame));
        EXPECT_EQ(analysis.duration(), 3);
    }
}

TEST(UncompressedPictures, HaveTheRasterOfTheirLuma)
{
    // The first row puts the chroma planes, 360 wide, ahead of a luma plane 720 wide. A raster
    // taken from the first plane would therefore be wrong.
    struct Row {
        std::string frame;
        char const* raster;
    } const rows[] = {
        {packedFrame({{"cb08", 360, 576, 1}, {"cr08", 360, 576, 1}, {" y08", 720, 576, 1}}),
            "720x576, 0/0, layout 3, lines 23 336"},
        {packedFrame({{"rg08", 2048, 1088}}), "2048x1088, 0/0, layout 0, lines 42 0"},
        {packedFrame({{"rg08", 1280, 720, 1}}), "1280x720, 0/0, layout 3, lines 0 0"},
        {withVC3(vc3Field(2) + vc3Field(3), INTERLACED_ALPHA), "1920x1080, 0/0, layout 3, lines 21 584"},
    };
    for (Row const& row : rows)
        EXPECT_THAT(rasterOf(analyse(row.frame).descriptor<GenericPictureEssenceDescriptor>()), HasSubstr(row.raster));
}

TEST(UncompressedPictures, AreRefusedWhenTheirPlanesMakeNoPicture)
{
    // Beside a Y plane 64 wide, Cb may be 32 or 64 wide, as the rows of the first test show, but
    // not 16. The braces around 7, 0, 0, 0 make a string of four characters, zeros included: a box
    // size of 7, less than the eight bytes that size and name take. The last two rows begin with a
    // good frame, so that later frames are seen to be checked too.
    struct Row {
        std::string stream;
        wchar_t const* message;
    } const rows[] = {
        {packedFrame({{"y210"}, {" a08", 32}}), L"Width of Y and A planes mismatch."},
        {packedFrame({{" y10"}, {"cb10", 32, 16}, {"cr10", 32}}), L"Height of Cb and Cr planes mismatch."},
        {packedFrame({{" y10", 64, 32, 1}, {"cb10"}, {"cr10"}}), L"FrameLayout of Y and Cb planes mismatch."},
        {packedFrame({{" y10"}, {"cb10", 16}, {"cr10", 16}}), L"Invalid width of Cb plane."},
        {packedFrame({{" r12"}, {"rgS1"}}), L"planes with other(non-variant) is not supported."},
        {packedFrame({{" r12"}, {" g12", 64, 16}}), L"All planes shall have same height."},
        {packedFrame({{"rg10"}, {"rg10"}, {"rg10"}}), L"stream, types are: rg10 rg10 rg10 "},
        {packedFrame({{"y208"}, {"cb08"}}), L"stream, types are: y208 cb08 "},
        {packedFrame({{"stch"}}), L"stream, types are: stch "},
        {withVC3(vc3Unit(), {" y08", 16, 16}), L"ADHR box allowed only with single alpha plane"},
        {withVC3(vc3Unit({.id = 1272, .alpha = true})), L"Can't wrap alpha plane and VC3 with alpha flag set"},
        {withVC3(vc3Unit({.lines = 32})), L"Alpha plane height is not equal VC3 height"},
        {withVC3(vc3Unit(), {" a08", 16, 16, 1}), L"is not compatible with progressive VC3"},
        {withVC3(vc3Field(2) + vc3Field(3), {" a08", 1920, 1080}), L"shall be 'mixed fields' for interlaced VC3"},
        {withVC3(vc3Unit({.size = 367})), L"ADDHR size is too small"},
        {withVC3(vc3Unit()) + packedFrame({SMALL_ALPHA}, std::string{7, 0, 0, 0} + "ADHR"), L"ADDHR size is too small"},
        {withVC3(vc3Unit()) + withVC3(vc3Unit({.size = 8191})), L"The file does not contain valid VC3 essence"},
    };
    for (Row const& row : rows) {
        EXPECT_THAT(failureOf([&] { analyse(row.stream); }),
            testing::AllOf(testing::StartsWith(L"InvalidFormat"), EndsWith(row.message)));
    }
    // 368 bytes, one more than the size refused in the table, are enough once validation is off.
    EXPECT_EQ(samplesOf(analyse(withVC3(vc3Unit({.size = 368})), false)), "8 bits, subsampling 2 1, alpha 8; 03.07.01")
        << "Without validation only the header is read.";
}

TEST(UncompressedPictures, PromiseAConstantSizeOnlyWhereTheyHaveOne)
{
    // Both streams hold two frames of different sizes: VC3 units marked as variable, and alpha
    // planes with different content.
    std::string const variableVC3 = withVC3(vc3Unit({.size = 700, .vbr = true})) + withVC3(vc3Unit({.vbr = true}));
    std::string const variableAlpha = packedFrame({{"rl08"}}) + packedFrame({{"rl08", 64, 32, 0, "1"}});
    for (std::string const& stream : {variableVC3, variableAlpha}) {
        Analyzer analyzer(inPieces(stream), 25);
        analyzer.wrappingScheme(2);
        EXPECT_EQ(Analysis(analyzer).duration(), 2);
        // Asked after Analysis has taken the analyzer; a bounded size of 0 goes with the answer
        // that the size is not constant.
        EXPECT_FALSE(analyzer.isCBE());
        EXPECT_EQ(analyzer.boundedEditUnitSize(), 0);
    }

    std::string const frame = withVC3(vc3Unit());
    Analyzer analyzer(inPieces(frame), 25);
    // preload() must come first, and && keeps that order. No unit has been taken yet, so the
    // promise rests on the preloaded data alone.
    EXPECT_TRUE(analyzer.preload() && analyzer.isCBE());
    EXPECT_EQ(analyzer.boundedEditUnitSize(), frame.size());

    // The middle frame lacks the ADHR box and is smaller. Plain analysis accepts this, but the
    // clip ends in an exception, because the first frame has already promised a constant size.
    std::string const uneven = frame + packedFrame({SMALL_ALPHA}) + frame;
    EXPECT_EQ(analyse(uneven).duration(), 3);
    auto const clip = share(new Analyzer(inPieces(uneven), 25));
    clip->wrappingScheme(2);
    EXPECT_EQ(exceptionOf([&] { wrapAndDiscard({clip}, {.layout = Layout::CLIP_WRAPPED}); }), L"InvalidLength");
}

TEST(UncompressedPictures, AreWrappedWhenAFrameIsTooLargeForALengthOfFourBytes)
{
    // 17,000,000 bytes are more than the 16,777,215 that fit in three bytes, the most that a
    // length field of four bytes (0x83 and three more) can tell.
    std::string const frame = packedFrame({{"y210", 4096, 2160, 0, std::string(17'000'000, 's')}});
    std::string const file = wrapIntoMemory({share(new Analyzer(inPieces(frame, 1 << 20), 25))});
    std::size_t const start = file.find(frame.substr(0, 100));
    // Must stop the test here: the lines below count from start, which would be npos.
    ASSERT_NE(start, std::string::npos);
    // The four bytes ahead of the frame must hold its size, so the length field has grown to make
    // room for them.
    EXPECT_EQ(ByteCoders::loadBigEndian<std::uint32_t>(reinterpret_cast<std::uint8_t const*>(&file[start - 4])),
        frame.size());
    EXPECT_TRUE(file.compare(start, frame.size(), frame) == 0);
}

TEST(UncompressedPictures, HaveEachVC3FrameValidatedAtOnceAndNotKept)
{
    std::string const frame = withVC3(vc3Field(2) + vc3Field(3), INTERLACED_ALPHA);
    auto const source = share(new DataIO::BufferSliceSource);
    Analyzer analyzer(source, 25);
    // Writes exactly one frame and expects its unit at once, before any byte of the next frame has
    // arrived. The unit is dropped on return, so the test itself keeps no frame alive.
    auto const pass = [&](std::string const& bytes) {
        source->write(makeSlice(bytes));
        EditUnit unit;
        ASSERT_TRUE(analyzer.nextEditUnit(unit));
    };
    auto const passMany = [&] {
        for (int i = 0; i < 600; ++i)
            pass(frame);
    };
    passMany(); // The sanitizers keep this much of what is freed.
    // 64 MiB for 600 frames leaves about 0.11 MiB for each, so keeping larger frames would go over
    // the limit.
    EXPECT_LT(peakMemoryOf(passMany), 64);
    // Two first fields make the second one wrong. The call that takes this very frame must throw,
    // not a later one.
    EXPECT_THAT(failureOf([&] { pass(withVC3(vc3Field(2) + vc3Field(2), INTERLACED_ALPHA)); }),
        HasSubstr(L"Expecting interlaced second field"));
}

} // namespace
} // namespace Quorvel::GenericContainer::PelluxUncompressed
