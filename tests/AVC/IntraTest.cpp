/*
 * Checks how AVC-Intra and related streams are cut into edit units and indexed. The intra streams
 * have frames of a fixed size that start with a 512-byte header, and the tests rely on that layout
 * when they pad, strip or restore frames. An analyzer is configured first, then an Analysis runs
 * it to the end, and only after that are results such as the bounded edit unit size read. The
 * index generator at the end needs no essence: it works from the edit rate and unit size that are
 * set on the analyzer.
 */
#include "Streams.h"

#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssence_Analyzer_ReplicatedHeader.h>
#include <Quorvel/GenericContainer/MPEG/AVC/AVCK2EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/AVC/P2AVCIntraIndexTableGenerator.h>
#include <Quorvel/Metadata/Structural/GenericPictureEssenceDescriptor.h>
#include <Support/Bytes.h>
#include <Support/Essence.h>
#include <Support/Failure.h>

#include <gmock/gmock.h>

namespace Quorvel::Tests::AVC {
namespace {

using namespace GenericContainer::MPEG::AVC;
using namespace std::string_literals;
using Picture = Metadata::Structural::GenericPictureEssenceDescriptor;
using testing::Each;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

// Sizes in bytes of a whole frame, header and padding included. Each is a multiple of 512, for
// example 549 * 512 = 281'088.
constexpr std::size_t CLASS_50_FRAME = 281'088;
constexpr std::size_t CLASS_100_FRAME = 568'832;
constexpr std::size_t CLASS_100_FRAME_AT_29_97 = 472'576;
// The s suffix is needed because the literal starts with zero bytes: a conversion from a plain
// char pointer would stop at the first one and give an empty string. The result is 6 bytes long, a
// length that the replacements further down count on.
std::string const INTRA_DELIMITER = "\0\0\0\1\x09\x10"s;

// 90 macroblocks are 1440 samples, and 34 map units give 1088 lines per frame or 544 per field.
constexpr Sequence CLASS_50{.profile = 110, .level = 40, .widthInMacroblocks = 90, .heightInMapUnits = 34};
// 80 by 45 macroblocks give 1280x720. The time scale counts two ticks per frame, so the rate is
// 120'000 / (2 * 1001), about 59.94 frames per second.
constexpr Sequence CLASS_100_720P{.profile = 122,
    .level = 41,
    .chromaFormat = 2,
    .widthInMacroblocks = 80,
    .heightInMapUnits = 45,
    .progressive = true,
    .timeScale = 120'000,
    .unitsInTick = 1001};

// Fills up with zero bytes, which H.264 permits behind a NAL unit. A string longer than size would
// lose its end, so size must cover the coded data.
std::string padded(std::string bytes, std::size_t size)
{
    bytes.resize(size);
    return bytes;
}

// Works on a copy, so the shared constants above stay as they are and a row can alter one element
// in place.
Sequence with(Sequence sequence, std::function<void(Sequence&)> const& change)
{
    change(sequence);
    return sequence;
}

TEST(AVCIntra, HasUnitsOfItsClassWithAndWithoutThrottling)
{
    struct Case {
        std::string stream;
        std::size_t frameSize;
        char const* coding;
        char const* raster;
    };
    // The last two rows hold the same coded picture and differ only in padding. The frame size
    // alone decides between the codings 32.31.08 and 32.32.08.
    Case const cases[] = {
        {intra50Stream(), CLASS_50_FRAME, "32.21.02", "1440x544, 16/9, layout 1, lines 21 584"},
        {intra100Stream(), CLASS_100_FRAME, "32.31.02", "1920x544, 16/9, layout 1, lines 21 584"},
        {x264("1920x1080", 3, "-r 30000/1001 -pix_fmt yuv422p10le -x264-params avcintra-class=100:interlaced=1"),
            CLASS_100_FRAME_AT_29_97, "32.31.01", "1920x544, 16/9, layout 1, lines 21 584"},
        {x264("1920x1080", 3, "-pix_fmt yuv422p10le -x264-params avcintra-class=100"), CLASS_100_FRAME, "32.31.04",
            "1920x1088, 16/9, layout 0, lines 42 0"},
        {times(3, padded(idrUnit(CLASS_100_720P), 236'544)), 236'544, "32.31.08", "1280x720, 16/9, layout 0, lines 26"},
        {times(3, padded(idrUnit(CLASS_100_720P), 476'672)), 476'672, "32.32.08", "1280x720, 16/9, layout 0, lines 26"},
    };
    for (auto const& [stream, frameSize, coding, raster] : cases) {
        for (bool const throttling : {false, true}) {
            SCOPED_TRACE(coding + (throttling ? " throttled"s : ""));
            AVCEssenceAnalyzer analyzer(inPieces(stream), 0xE0, true);
            asAVCIntra(analyzer);
            analyzer.enableThrottling(throttling);
            // The size is not known before a unit has been read, so the same call that throws here
            // succeeds after the Analysis.
            EXPECT_EQ(exceptionOf([&] { analyzer.boundedEditUnitSize(); }), L"InvalidState");
            Analysis const analysis(analyzer);
            EXPECT_THAT(analysis.unitSizes(), ElementsAre(frameSize, frameSize, frameSize));
            EXPECT_THAT(analysis.indexFlags(), Each(0xC4));
            EXPECT_EQ(analyzer.boundedEditUnitSize(), frameSize);
            // The jump leaves out the 512 bytes of the header and another 12'288 bytes: for class
            // 50 that is 281'088 - 12'800 = 268'288.
            EXPECT_EQ(analyzer.throttlingJumpSize(), throttling ? frameSize - 512 - 12'288 : 0);
            EXPECT_FALSE(analyzer.containsTemporalDependencies());
            EXPECT_THAT(endOf(*analysis.descriptor<Picture>().pictureEssenceCoding()), EndsWith(coding));
            EXPECT_THAT(rasterOf(analysis.descriptor<Picture>()), HasSubstr(raster));
        }
    }
}

TEST(AVCIntra, CountsAFrameOfTwoFieldPicturesOnce)
{
    // All slices stand before the place to which throttling jumps.
    std::string const frame =
        padded(sps(CLASS_50) + pps() + slice('D', 0, 0, TOP_FIELD) + slice('I', 0, 1, BOTTOM_FIELD), CLASS_50_FRAME);
    // Each frame holds two field pictures. Counting pictures instead of frames would give a
    // duration of 6 and units of 1/50 second.
    Analysis const analysis = analyse(times(3, frame), [](auto& analyzer) {
        analyzer.rp2027_2007_Constraints(true, true);
        analyzer.enableThrottling(true);
    });
    EXPECT_EQ(text(analysis.units.at(2).duration), "1/25");
    EXPECT_EQ(analysis.duration(), 3);
    // The sequence crops nothing, so its own figures would give 34 * 16 = 544 lines per field.
    EXPECT_EQ(analysis.descriptor<Picture>().sampledHeight()->value(), 540u) << "The height is forced.";
}

TEST(AVCIntra, RefusesOtherStreams)
{
    // Rows built by with() change one element of a valid sequence. The messages quote the coded
    // values, which are one less than the fields used here: 33 stands for 34 map units and 89 for
    // 90 macroblocks. In the last two rows the sequence itself is acceptable; a later P picture
    // and a frame one byte longer than 236'544 cause the refusal.
    std::pair<std::string, wchar_t const*> const cases[] = {
        {ibbpStream(), L"constraints.\nSupported profiles are High_10_Profile and High_4_2_2_Profile only."},
        {idrUnit(with(CLASS_50, [](auto& s) { s.heightInMapUnits = 18; })), L"must be 33 (1080i system)"},
        {idrUnit(with(CLASS_50, [](auto& s) { s.level = 41; })), L"Class 50 Specification the only allowed levels"},
        {idrUnit(with(CLASS_50, [](auto& s) { s.widthInMacroblocks = 120; })), L"must be either 89"},
        {idrUnit(with(CLASS_100_720P, [](auto& s) { s.chromaFormat = 1; })), L"Chroma Format 4:2:2 is expected."},
        {idrUnit(with(CLASS_50, [](auto& s) { s.timeScale = 0; })), L"timing_info_present_flag must be 1."},
        {idrUnit(with(CLASS_50, [](auto& s) { s.timeScale = 60; })), L"Unexpected ratio between time_scale"},
        {idrUnit(with(CLASS_50, [](auto& s) { s.timeScale = 100; })), L"ratio for frame_mbs_only_flag == 1 essence."},
        {idrUnit(CLASS_50) + slice('P', 1, 2), L"constraints.\nAll pictures must be intra coded."},
        {padded(idrUnit(CLASS_100_720P), 236'545), L"Assertion: Unrecognized image size of 236545 for RP2027"},
    };
    for (auto const& [stream, failure] : cases)
        EXPECT_THAT(refusalOf(stream, asAVCIntra), HasSubstr(failure));
}

TEST(AVCIntra, StripsOnlyHeadersThatRepeat)
{
    auto const stripping = [](auto& analyzer) { analyzer.stripMultipleSPSPPSHeaderData(true); };
    std::string const& stream = intra50Stream();
    // The first frame keeps its header and the two others lose 512 bytes each. The erasures go
    // from back to front, as removing the earlier header first would shift the offset of the later
    // one.
    EXPECT_TRUE(analyse(stream, stripping).essence() ==
                std::string(stream).erase(2 * CLASS_50_FRAME, 512).erase(CLASS_50_FRAME, 512));
    EXPECT_TRUE(analyse(ibbpStream(), stripping).essence() == ibbpStream()) << "Slices begin in the first 512 bytes.";

    auto const frame = [](int variant) {
        return padded(INTRA_DELIMITER + sps() + pps(variant), 512) + slice('D', 0, 0);
    };
    std::size_t const size = frame(1).size();
    // The second header differs from the first in its PPS and has to stay. The third repeats the
    // second, so it goes: a header is compared with the one last in force, not with that of the
    // first frame.
    EXPECT_THAT(analyse(frame(1) + frame(2) + frame(2), stripping).unitSizes(), ElementsAre(size, size, size - 512));
}

TEST(AVCReplicatedHeader, GivesEveryFrameTheHeader)
{
    std::string const& original = intra100Stream();
    std::string stream = original;
    // Frames two and three lose their header: 518 bytes give way to a 6-byte delimiter, which
    // makes each 512 bytes shorter. The later frame is edited first so that the offset of the
    // earlier one still holds. The first frame keeps its header and gets a delimiter right behind
    // it, without a change in length.
    stream.replace(2 * CLASS_100_FRAME, 518, INTRA_DELIMITER).replace(CLASS_100_FRAME, 518, INTRA_DELIMITER);
    stream.replace(512, 6, INTRA_DELIMITER);

    // The source of the outer analyzer is empty, so the essence can only come from the inner one
    // set below.
    AVCEssence_Analyzer_ReplicatedHeader analyzer(inPieces(""), 0xE0, false);
    analyzer.setInternalEssenceAnalyzer(new AVCEssenceAnalyzer(inPieces(stream, 500), 0xE0, true));
    asAVCIntra(analyzer);
    Analysis const analysis(analyzer);
    EXPECT_TRUE(analysis.essence() == original);
    EXPECT_EQ(analysis.duration(), 3);
    // This is the size with the header put back, not the shorter one that the inner analyzer
    // delivers.
    EXPECT_EQ(analyzer.boundedEditUnitSize(), CLASS_100_FRAME);
}

TEST(AVCReplicatedHeader, RefusesStreamsThatItWouldDamage)
{
    std::string const header = padded(INTRA_DELIMITER + sps() + pps(), 512);
    // A header must fill the first 512 bytes, and a delimiter must follow it and open each later
    // frame. The third row satisfies this for its first frame and breaks it with the second.
    std::pair<char const*, std::string> const cases[] = {
        {"no header of 512 bytes", ibbpStream()},
        {"a slice behind the header", header + slice('D', 0, 0)},
        {"a later frame without a delimiter", header + INTRA_DELIMITER + slice('D', 0, 0) + slice('I', 1, 2)},
    };
    for (auto const& [name, stream] : cases) {
        AVCEssence_Analyzer_ReplicatedHeader analyzer(inPieces(stream), 0xE0, false);
        // The constructor of Analysis runs the analyzer, so the exception is raised there and
        // nothing else has to be called.
        EXPECT_EQ(exceptionOf([&] { Analysis const analysis(analyzer); }), L"InvalidFormat") << name;
    }
}

TEST(AVCK2, CutsUnitsToTheirBound)
{
    // With a bound of 2000 the first unit drops from 2500 to 2000 bytes, which removes only
    // padding. The second, with 1900, is below the bound and is not filled up to it. Without a
    // bound both pass unchanged.
    std::string const stream = padded(idrUnit(), 2500) + padded(idrUnit(), 1900);
    AVCK2EssenceAnalyzer bounded(inPieces(stream), 0xE0, true);
    bounded.boundedEditUnitSize(2000);
    EXPECT_TRUE(Analysis(bounded).essence() == padded(idrUnit(), 2000) + padded(idrUnit(), 1900));
    AVCK2EssenceAnalyzer unbounded(inPieces(stream), 0xE0, true);
    EXPECT_TRUE(Analysis(unbounded).essence() == stream);
}

/// Returns the start, the duration and the edit unit size of the segments that the generator writes.
std::string segmentsOf(P2AVCIntraIndexTableGenerator& generator, bool footer)
{
    // The count has to be taken before writing: once the body segments are written, the generator
    // has none left to announce, and the comparison below would fail.
    std::uint64_t const announced = generator.rawIndexByteCount(footer);
    DataIO::Memory::MemoryDataSink sink;
    generator.writeIndexSegments(footer, sink);
    EXPECT_EQ(sink.serializedSize(), announced);
    DataIO::Memory::MemoryDataSource source(sink.rawBuffer(), sink.serializedSize());
    std::string words;
    // Reads one segment after another until the data ends, so a generator that writes nothing
    // gives an empty string.
    for (std::uint64_t skipped = 0; !source.endOfStream();) {
        IndexTables::IndexTableSegment const segment(*KLV::Reader(source).nextKLV(skipped, 0), nullptr);
        words += std::to_string(segment.indexStartPosition().value()) + ": " +
                 std::to_string(segment.indexDuration().value()) + " of " +
                 std::to_string(segment.editUnitByteCount()->value()) + "; ";
    }
    return words;
}

TEST(P2AVCIntraIndex, HasOneSegmentForTheFirstFrameAndOneForTheOthers)
{
    AVCEssenceAnalyzer analyzer(inPieces(""), 0xE0, true);
    analyzer.editRate(25);
    analyzer.boundedEditUnitSize(512);
    // Builds a new generator on each call, so it reports how the analyzer is configured at that
    // moment.
    auto const failure = [&] { return failureOf([&] { P2AVCIntraIndexTableGenerator(analyzer, 0); }); };
    EXPECT_THAT(failure(), EndsWith(L"can only be used with rp2027_2007_Constraints"));
    asAVCIntra(analyzer);
    EXPECT_THAT(failure(), EndsWith(L"Unexpected size for bounded edit unit size"));

    analyzer.boundedEditUnitSize(1000);
    // The first frame has 1000 bytes and the others 1000 - 512 = 488, as they go without the
    // header. A total of 512 + 10 * 488 = 5392 bytes is thus 1000 + 9 * 488, or ten frames.
    P2AVCIntraIndexTableGenerator bySize(analyzer, 512 + 10 * 488);
    EXPECT_EQ(segmentsOf(bySize, false), "0: 1 of 1000; 1: 9 of 488; ");
    // Body segments are written once, so a second request yields nothing. The footer still gets
    // the complete index.
    EXPECT_EQ(segmentsOf(bySize, false), "");
    EXPECT_EQ(segmentsOf(bySize, true), "0: 1 of 1000; 1: 9 of 488; ");
    // Two seconds at an edit rate of 25 are 50 frames, one in the first segment and 49 in the
    // second.
    P2AVCIntraIndexTableGenerator byDuration(analyzer, Templates::Rational<int>(2));
    EXPECT_THAT(segmentsOf(byDuration, true), EndsWith("1: 49 of 488; "));
    P2AVCIntraIndexTableGenerator tooShort(analyzer, 100);
    EXPECT_THAT(segmentsOf(tooShort, true), EndsWith("1: -1 of 488; "));
}

} // namespace
} // namespace Quorvel::Tests::AVC
