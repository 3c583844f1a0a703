/*
 * Checks what the analyzer makes of MPEG-2 video: where it cuts the pictures, and which time
 * codes, durations, index flags, labels and descriptor values it derives. Streams come from
 * ffmpeg, from a data file, or from the header builders, which can also produce what an encoder
 * wouldn't. Most tests pass a stream through analyse() and turn the resulting Analysis into one
 * line of text with geometryOf(), statisticsOf() or timeCodesOf(), so that a table row can hold
 * the whole expectation. Tests that question the analyzer afterwards create their own.
 */
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>

#include "MPEG2Headers.h"

#include <Quorvel/Essence/MPEG/S328MHelpers.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/UserDataListener.h>
#include <Quorvel/Metadata/Structural/CodingEquationsULs.h>
#include <Quorvel/Metadata/Structural/ColorPrimariesULs.h>
#include <Quorvel/Metadata/Structural/MPEG2VideoDescriptor.h>
#include <Quorvel/Metadata/Structural/TransferCharacteristicsULs.h>
#include <Support/Failure.h>
#include <Support/Slices.h>

#include <gmock/gmock.h>

#include <functional>
#include <sstream>

namespace Quorvel::GenericContainer::MPEG::MPEG2Video {
namespace {

using namespace Tests;
using namespace Tests::MPEG2;
using namespace std::string_literals;
using Essence::MPEG::S328M_TIME_CODE;
using Essence::MPEG::S328MHelpers::decodeS328MTimecode;
using Essence::MPEG::S328MHelpers::encodeS328MTimecode;
using Metadata::Structural::CDCIEssenceDescriptor;
using Metadata::Structural::MPEG2VideoDescriptor;
using testing::ElementsAre;
using testing::HasSubstr;
using Utils::TimeCode;

using Analyzer = MPEG2VideoEssenceAnalyzer;
using Options = std::function<void(Analyzer&)>;
constexpr bool D10 = true;

// The analyzer ends with this call and just the Analysis is returned. A test that needs bitrate()
// or editRate() afterwards therefore has to keep an analyzer of its own.
Analysis analyse(std::string const& stream, bool d10 = false, Options const& options = {})
{
    Analyzer analyzer(inPieces(stream), d10, 0xE0);
    return analyseWith(analyzer, options);
}

void validating(Analyzer& analyzer) { analyzer.validate(true); }

std::string mpeg2(std::string const& arguments)
{
    return encoded(PICTURES + "-c:v mpeg2video " + arguments + " -f mpeg2video");
}

// Each time code brings a space in front, and the final substr() removes the first one. With no
// units at all it throws std::out_of_range, so the stream needs at least one picture.
std::wstring timeCodesOf(Analysis const& analysis)
{
    std::wstring all;
    for (EditUnit const& unit : analysis.units)
        all += L" " + unit.timecode.toString(true, true);
    return all.substr(1);
}

// Sizes are those the descriptor stores, which for interlaced pictures means the lines of one
// field: 576i reads 720x288. The unary plus makes small integer types print as numbers, not as
// characters.
std::string geometryOf(Analysis const& analysis)
{
    auto const& picture = analysis.descriptor<CDCIEssenceDescriptor>();
    std::ostringstream out;
    out << picture.storedWidth()->value() << 'x' << picture.storedHeight()->value() << " shows "
        << picture.displayWidth()->value() << 'x' << picture.displayHeight()->value() << '+'
        << picture.displayYOffset()->value() << " as " << text(picture.aspectRatio()->value()) << ", lines "
        << picture.videoLineMap(0)->value() << ' ' << picture.videoLineMap(1)->value() << ", signal "
        << +picture.signalStandard()->value() << ", layout " << +picture.frameLayout()->value();
    // Progressive pictures have no field dominance, so their text ends with the layout.
    if (picture.fieldDominance())
        out << ", field " << +picture.fieldDominance()->value();
    return out.str();
}

std::string statisticsOf(Analysis const& analysis)
{
    auto const& video = analysis.descriptor<MPEG2VideoDescriptor>();
    std::ostringstream out;
    out << "GOP " << video.maxGOP()->value() << (video.closedGOP()->value() ? " closed" : "")
        << (video.identicalGOP()->value() ? " identical" : "") << ", B " << video.bPictureCount()->value()
        << (video.constantBFrames()->value() ? " constant" : "") << ", " << endOf(*video.pictureEssenceCoding());
    return out.str();
}

// The suffix on the literal keeps its leading zero byte; as a plain C string it would be empty.
std::string s328m(std::string const& elements) { return startCode(0xB2) + "\0\1"s + elements; }

std::string s328mTimeCode(char tag, TimeCode const& timeCode)
{
    auto const bytes = encodeS328MTimecode(timeCode, false).bytes;
    return s328m(tag + std::string(bytes.begin(), bytes.end()));
}

TEST(MPEG2Video, CutsAStreamIntoItsPicturesHoweverItArrives)
{
    std::string const stream = dataBytes(L"mpeg2-open-gop.m2v");
    // Pieces of 1 and 7 bytes split start codes and headers between two reads, which must not
    // change the result.
    for (std::size_t const pieceSize : {1, 7, 65536}) {
        SCOPED_TRACE(pieceSize);
        Analyzer analyzer(inPieces(stream, pieceSize), false, 0xE0);
        analyzer.validate(true);
        Analysis const analysis(analyzer);
        ASSERT_EQ(analysis.units.size(), 25u);
        EXPECT_TRUE(analysis.essence() == stream);
        EXPECT_EQ(analysis.duration(), 25);
        EXPECT_EQ(analysis.units[0].timecode.toString(true, true), L"10:00:00:00");
        EXPECT_EQ(analysis.units[24].timecode.toString(true, true), L"10:00:00:24");
        auto flags = analysis.indexFlags();
        flags.resize(12);
        EXPECT_THAT(flags, ElementsAre(0xC0, 0x22, 0x33, 0x33, 0x22, 0x33, 0x33, 0x22, 0x33, 0x33, 0x40, 0x33));

        auto const& descriptor = analysis.descriptor<MPEG2VideoDescriptor>();
        EXPECT_EQ(endOf(*descriptor.essenceContainer()), "02.0d.01.03.01.02.04.60.01");
        EXPECT_EQ(descriptor.profileAndLevel()->value(), 0x48);
        EXPECT_FALSE(descriptor.singleSequence()->value());
        // The largest 64-bit value means that there is no rate to report, and the descriptor then
        // leaves its bit rate out. Callers must not calculate with it.
        EXPECT_EQ(analyzer.bitrate(), ~0ull);
        EXPECT_EQ(descriptor.bitRate(), nullptr);
    }
}

TEST(MPEG2Video, MeasuresTheGroupsOfPictures)
{
    std::string const bbp = Picture{B}() + Picture{B}() + Picture{P}();
    // Lengths and runs are counted in stored order, and a group or run that the end of the stream
    // closes counts too: I, then I P, gives a GOP of 2 that isn't identical. Without a GOP header
    // the length stays 0. The 4:2:2 rows keep the default chroma format, so their coding label
    // follows from the profile and level byte.
    struct {
        char const* name;
        std::string stream;
        char const* statistics;
    } const cases[] = {
        {"open", dataBytes(L"mpeg2-open-gop.m2v"), "GOP 12, B 2 constant, 03.04.01.02.02.01.01.11.00"},
        {"closed", mpeg2("-frames:v 25 -g 12 -bf 2 -flags +cgop -sc_threshold 1000000000"),
            "GOP 10 closed identical, B 2, 03.04.01.02.02.01.01.11.00"},
        {"every B run ends at a GOP header", mpeg2("-frames:v 11 -g 2 -bf 1"),
            "GOP 2, B 1 constant, 03.04.01.02.02.01.01.11.00"},
        {"the last GOP is the longest", Sequence{}() + GOP{}() + Picture{}() + GOP{}() + Picture{}() + Picture{P}(),
            "GOP 2 closed, B 0, 03.04.01.02.02.01.01.11.00"},
        {"a later B run is longer",
            Sequence{}() + GOP{}() + Picture{}() + bbp + GOP{}() + Picture{}() + Picture{B}() + bbp,
            "GOP 5 closed, B 3, 03.04.01.02.02.01.01.11.00"},
        {"4:2:2 I frames", Sequence{.profileAndLevel = 0x85}() + times(2, GOP{}() + Picture{}()),
            "GOP 1 closed identical, B 0, 03.04.01.02.02.01.02.02.00"},
        {"4:2:2 at High level", Sequence{.profileAndLevel = 0x82}() + GOP{}() + Picture{}() + bbp,
            "GOP 4 closed identical, B 2 constant, 03.04.01.02.02.01.04.03.00"},
        {"High profile without I frames", Sequence{.profileAndLevel = 0x14}() + bbp,
            "GOP 0 closed, B 2, 09.04.01.02.02.01.07.04.00"},
        {"MPEG-1", Sequence{.mpeg1 = true}() + GOP{}() + Picture{}() + bbp,
            "GOP 4 closed identical, B 2 constant, 03.04.01.02.02.01.01.03.00"},
    };
    for (auto const& row : cases)
        EXPECT_EQ(statisticsOf(analyse(row.stream)), row.statistics) << row.name;
}

TEST(MPEG2Video, DescribesTheGeometry)
{
    struct {
        char const* name;
        std::string headers;
        bool d10;
        char const* geometry;
    } const cases[] = {
        {"576i", Sequence{}(), false, "720x288 shows 720x288+0 as 4/3, lines 23 336, signal 0, layout 1, field 1"},
        {"1080i", Sequence{1920, 1088, 1}() + displayExtension(1920, 1080, 1), false,
            "1920x544 shows 1920x540+0 as 16/9, lines 21 584, signal 4, layout 1, field 1"},
        {"720p", Sequence{.width = 1280, .height = 720, .aspectRatioCode = 3, .progressive = true}(), false,
            "1280x720 shows 1280x720+0 as 16/9, lines 26 0, signal 5, layout 0"},
        {"size extension", Sequence{.width = 4100, .height = 2160, .aspectRatioCode = 4, .progressive = true}(), false,
            "4112x2160 shows 4100x2160+0 as 221/100, lines 0 0, signal 0, layout 0"},
        {"MPEG-1", Sequence{.width = 352, .height = 288, .aspectRatioCode = 8, .mpeg1 = true}(), false,
            "352x288 shows 352x288+0 as 352/263, lines 0 0, signal 0, layout 0"},
        {"MPEG-1, reserved aspect", Sequence{.width = 352, .height = 288, .aspectRatioCode = 15, .mpeg1 = true}(),
            false, "352x288 shows 352x288+0 as 11/9, lines 0 0, signal 0, layout 0"},
        {"SMPTE 328M line", Sequence{}() + s328m("\x02?\x05\x80?\x01\x00\x15"s), false,
            "720x288 shows 720x288+0 as 4/3, lines 21 334, signal 0, layout 1, field 1"},
        {"D-10 625", Sequence{720, 608, 2, 3, 50'000'000}(), D10,
            "720x304 shows 720x288+16 as 4/3, lines 7 320, signal 1, layout 1, field 1"},
        {"D-10 525", Sequence{720, 512, 2, 4, 50'000'000}(), D10,
            "720x256 shows 720x243+13 as 4/3, lines 7 270, signal 1, layout 1, field 1"},
        {"D-10 without blanking lines", Sequence{720, 576, 2, 3, 50'000'000}(), D10,
            "720x288 shows 720x288+0 as 4/3, lines 7 320, signal 1, layout 1, field 1"},
    };
    for (auto const& row : cases)
        EXPECT_EQ(geometryOf(analyse(row.headers + Picture{}(), row.d10)), row.geometry) << row.name;
    EXPECT_THAT(geometryOf(analyse(Sequence{}() + Picture{.topFieldFirst = false}())), HasSubstr("field 2"));
}

TEST(MPEG2Video, DescribesColourSamplingAndBitRate)
{
    using namespace Metadata::Structural;
    // The header holds the bit rate in units of 400: 300,000,000 gives 750,000, which doesn't fit
    // into 18 bits, so the extension has to supply the upper part, 2. Colour code 6 must lead to
    // three different labels for primaries, transfer and matrix.
    Analysis const analysis =
        analyse(MPEG2::Sequence{.bitRate = 300'000'000, .chromaFormat = 2}() + displayExtension(0, 0, 6) + Picture{}());
    auto const& descriptor = analysis.descriptor<MPEG2VideoDescriptor>();
    EXPECT_EQ(*descriptor.colorPrimaries(), ColorPrimariesULs::st170m());
    EXPECT_EQ(*descriptor.captureGamma(), TransferCharacteristicsULs::itu709());
    EXPECT_EQ(*descriptor.codingEquations(), CodingEquationsULs::itu601());
    EXPECT_EQ(descriptor.horizontalSubsampling()->value(), 2u);
    EXPECT_EQ(descriptor.verticalSubsampling()->value(), 1u);
    EXPECT_EQ(descriptor.codedContentType()->value(), 2);
    EXPECT_EQ(descriptor.bitRate()->value(), 300'000'000u);

    // 5,000,000,000 is more than 32 bits can hold, so the rate is left out rather than truncated.
    // Colour code 0 likewise leaves out the primaries.
    Analysis const odd = analyse(MPEG2::Sequence{.bitRate = 5'000'000'000}() + displayExtension(0, 0, 0) + Picture{}());
    EXPECT_EQ(odd.descriptor<MPEG2VideoDescriptor>().bitRate(), nullptr);
    EXPECT_EQ(odd.descriptor<MPEG2VideoDescriptor>().colorPrimaries(), nullptr);
}

TEST(MPEG2Video, TakesTheFrameRateExtensionIntoTheEditRate)
{
    // No frame rate code stands for 15 pictures per second, so the header has to name another rate
    // and scale it with its extension, for instance 30 * 1/2.
    EXPECT_EQ(text(analyse(mpeg2("-frames:v 1 -r 15")).descriptor().sampleRate()->value()), "15/1");
}

TEST(MPEG2Video, GivesEachPictureItsTimeCode)
{
    std::string const picture = Picture{}();
    std::string const pulldown = Picture{.repeatFirstField = true}();
    std::string const fields = Picture{.structure = TOP}() + Picture{.structure = BOTTOM}();
    std::string const first = Picture{.userData = s328mTimeCode(3, TimeCode(25, 1, 2, 3, 4, false, false))}();
    std::string const second = Picture{.userData = s328mTimeCode(4, TimeCode(25, 5, 6, 7, 8, false, false))}();
    // The GOP header sets the time code and the following pictures count on from it. If the second
    // GOP repeats the time code of the first, counting stops and later pictures keep that value,
    // even behind a header with another hour. A GOP in between with 09:59:59:24 shows that time
    // does move, so the same 10:00:00:00 is then a new start. Repeated fields count as time:
    // pictures of 3, 2, 3 and 2 fields begin at fields 0, 3, 5 and 8, which lie in frames 0, 1, 2
    // and 4.
    struct {
        char const* name;
        std::string stream;
        wchar_t const* timeCodes;
    } const cases[] = {
        {"the same in every GOP", Sequence{}() + times(2, GOP{}() + picture + picture) + GOP{.hours = 11}() + picture,
            L"10:00:00:00 10:00:00:01 10:00:00:00 10:00:00:00 10:00:00:00"},
        {"pairs of frames",
            Sequence{.frameRateCode = 6}() + GOP{}() + picture + GOP{.pictures = 1}() + times(2, picture),
            L"10:00:00:00.0 10:00:00:00.1 10:00:00:01.0"},
        {"a day later",
            Sequence{}() + GOP{}() + picture + GOP{false, 9, 59, true, 59, 24}() + picture + GOP{}() +
                times(2, picture),
            L"10:00:00:00 09:59:59:24 10:00:00:00 10:00:00:01"},
        {"drop frame", Sequence{.frameRateCode = 4}() + GOP{true, 0, 0, true, 59, 29}() + times(2, picture),
            L"00:00:59:29 (DF) 00:01:00:02 (DF)"},
        {"no marker bit", Sequence{}() + GOP{.marker = false}() + picture, L"--:--:--:--"},
        {"invalid", Sequence{}() + GOP{.dropFrame = true}() + times(2, picture), L"00:00:00:00 00:00:00:01"},
        {"field pictures", Sequence{}() + GOP{}() + times(2, fields),
            L"10:00:00:00 10:00:00:00 10:00:00:01 10:00:00:01"},
        {"repeated fields", Sequence{}() + GOP{}() + times(2, pulldown + picture),
            L"10:00:00:00 10:00:00:01 10:00:00:02 10:00:00:04"},
        {"SMPTE 328M", Sequence{}() + first + picture + second, L"01:02:03:04 01:02:03:05 05:06:07:08"},
    };
    for (auto const& row : cases)
        EXPECT_EQ(timeCodesOf(analyse(row.stream)), row.timeCodes) << row.name;

    // The user data says 01:02:03:04, but with this option the picture goes on counting from the
    // GOP header.
    auto const ignoring = [](Analyzer& analyzer) { analyzer.ignoreS328timecodes(true); };
    EXPECT_EQ(
        timeCodesOf(analyse(Sequence{}() + GOP{}() + picture + first, false, ignoring)), L"10:00:00:00 10:00:00:01");
}

TEST(S328M, CodesTimeCodesOfBothFamilies)
{
    // Frames and seconds are stored as decimal digits, 12 as 0x12 and 56 as 0x56. Drop frame adds
    // 0x40 to the first byte. The field phase sits elsewhere in each family: 0x80 in the second
    // byte for 30 frames, 0x40 in the fourth for 25. Encoder and decoder must therefore be given
    // the same family.
    struct {
        TimeCode timeCode;
        bool thirtyFrameFamily;
        S328M_TIME_CODE record;
    } const cases[] = {
        {{25, 12, 34, 56, 12, false, false}, false, {{0x12, 0x56, 0x9A, 0x09, 0x40, 0x00, 0x20, 0x00, 0x10}}},
        {{30, 12, 34, 56, 12, true, false}, true, {{0x52, 0x56, 0x9A, 0x09, 0x40, 0x00, 0x20, 0x00, 0x10}}},
        {{60, 12, 34, 56, 17, false, true}, true, {{0x17, 0xD6, 0x9A, 0x09, 0x40, 0x00, 0x20, 0x00, 0x10}}},
        {{50, 12, 34, 56, 17, false, true}, false, {{0x17, 0x56, 0x9A, 0x49, 0x40, 0x00, 0x20, 0x00, 0x10}}},
    };
    for (auto const& row : cases) {
        EXPECT_EQ(encodeS328MTimecode(row.timeCode, row.thirtyFrameFamily).bytes, row.record.bytes);
        EXPECT_EQ(decodeS328MTimecode(row.record, row.timeCode.frameRate(), row.thirtyFrameFamily).toString(true, true),
            row.timeCode.toString(true, true));
    }
    // At 25 frames per second there are no pairs of frames, so the stored phase is ignored.
    EXPECT_FALSE(decodeS328MTimecode(cases[3].record, 25, false).fieldPhase());
    // The first byte reads as frame 39, which doesn't exist at 25 frames per second.
    EXPECT_EQ(exceptionOf([] { decodeS328MTimecode({{0x39}}, 25, false); }), L"InvalidValue");
}

TEST(MPEG2Video, TimesFieldsAndRepeatedPictures)
{
    Analysis const fields = analyse(Sequence{}() + times(2, GOP{}() + Picture{I, 0, TOP}() + Picture{P, 0, BOTTOM}() +
                                                                Picture{B, 1, TOP}() + Picture{B, 1, BOTTOM}()));
    EXPECT_EQ(fields.units.size(), 8u);
    EXPECT_EQ(text(fields.units[0].duration), "1/50");
    EXPECT_EQ(fields.duration(), 4);
    EXPECT_THAT(statisticsOf(fields), HasSubstr("GOP 2 closed identical, B 1"));

    // A repeated field makes three fields per picture, 3/50 second. Three pictures take nine
    // fields or 4.5 frames, which count as 5.
    Analysis const pulldown = analyse(Sequence{}() + times(3, Picture{.repeatFirstField = true}()));
    EXPECT_EQ(text(pulldown.units[0].duration), "3/50");
    EXPECT_EQ(pulldown.duration(), 5);

    // In a progressive sequence the flag repeats whole frames: three in all if the top field is
    // first, otherwise two. At 60 frames per second that is 3/60 and 2/60 second, together 5 edit
    // units.
    Analyzer analyzer(
        inPieces(Sequence{.frameRateCode = 8, .progressive = true}() + Picture{.repeatFirstField = true}() +
                 Picture{.topFieldFirst = false, .repeatFirstField = true}()),
        false, 0xE0);
    Analysis const repeated(analyzer);
    EXPECT_EQ(text(repeated.units[0].duration), "1/20");
    EXPECT_EQ(text(repeated.units[1].duration), "1/30");
    EXPECT_EQ(repeated.duration(), 5);
    EXPECT_EQ(text(analyzer.editRate()), "60/1");

    // A field picture, a reserved structure and an interlaced frame can't repeat a field. This
    // throws even without validation.
    for (Picture const& misplaced :
        {Picture{.structure = TOP, .repeatFirstField = true}, Picture{.structure = RESERVED, .repeatFirstField = true},
            Picture{.repeatFirstField = true, .progressiveFrame = false}})
        EXPECT_THAT(failureOf([&] { analyse(Sequence{}() + misplaced()); }), HasSubstr(L"Repeat first field"));
}

TEST(MPEG2Video, PairsFieldsAndLetsOneWithoutAPartnerStandForItsFrame)
{
    auto const top = [](Type type, unsigned int reference) { return Picture{type, reference, TOP}(); };
    auto const bottom = [](Type type, unsigned int reference) { return Picture{type, reference, BOTTOM}(); };
    auto const whole = [&](Type type, unsigned int reference) {
        return top(type, reference) + bottom(type, reference);
    };
    std::string const start = Sequence{}() + GOP{}();
    // A field without a partner lasts as long as a whole frame, so later pictures keep their place
    // in time. Fields don't pair across a GOP header or another frame. Equal temporal references
    // normally make a pair, but some streams number the two fields apart: bottom 1 and top 0 are
    // paired, as are bottom 5 and top 4, while bottom 3 and top 6 between them stay alone. The cut
    // field ends after 13 bytes, before its structure is known, and gives no unit.
    struct {
        char const* name;
        std::string stream;
        /// Each edit unit has an F for a frame, or an f for half of one.
        std::string durations;
    } const cases[] = {
        {"a lost second field", start + whole(I, 0) + top(P, 1) + whole(P, 2), "ffFff"},
        {"a lost first field", start + whole(I, 0) + bottom(P, 1) + whole(P, 2), "ffFff"},
        {"a second field before a GOP header", start + whole(I, 0) + top(I, 1) + GOP{}() + bottom(I, 0) + top(P, 1),
            "ffFFF"},
        {"a second field at the start", start + bottom(P, 0) + whole(B, 1) + whole(B, 2), "Fffff"},
        {"a cut second field", start + whole(I, 0) + top(P, 1) + bottom(P, 1).substr(0, 13), "ffF"},
        {"frames between the fields", start + top(I, 0) + Picture{P, 1}() + whole(P, 2), "FFff"},
        {"I frames with two numbers, behind right ones",
            start + whole(I, 0) + times(2, start + top(I, 0) + bottom(P, 1) + whole(P, 1)), "ffffffffff"},
        {"two numbers in all frames, and two lost fields",
            start + bottom(I, 1) + top(P, 0) + bottom(P, 3) + bottom(P, 5) + top(P, 4) + top(P, 6) + bottom(P, 9) +
                top(P, 8),
            "ffFffFff"},
    };
    for (auto const& [name, stream, durations] : cases) {
        for (std::size_t const pieceSize : {1, 65536}) {
            Analyzer analyzer(inPieces(stream, pieceSize), false, 0xE0);
            Analysis const analysis(analyzer);
            std::string found;
            for (EditUnit const& unit : analysis.units)
                found += unit.duration == Templates::Rational<int>(1, 25)   ? 'F'
                         : unit.duration == Templates::Rational<int>(1, 50) ? 'f'
                                                                            : '?';
            EXPECT_EQ(found, durations) << name;
            // Two halves make a frame: "ffFff" has four halves and one whole, (4 + 2) / 2 = 3 edit
            // units.
            EXPECT_EQ(analysis.duration(), (std::ranges::count(found, 'f') + 2 * std::ranges::count(found, 'F')) / 2)
                << name;
            // Compares just the beginning, because the cut field is not part of the essence.
            EXPECT_TRUE(stream.starts_with(analysis.essence())) << name;
        }
    }
}

TEST(MPEG2Video, FlagsLeadingBPicturesAndLargeTemporalReferences)
{
    Analysis const analysis =
        analyse(Sequence{}() + GOP{}() + Picture{I, 1}() + Picture{B, 0}() + Picture{P, 128}() + Picture{I, 5}());
    EXPECT_THAT(analysis.indexFlags(), ElementsAre(0xC0, 0x13, 0x2A, 0x80));
    EXPECT_EQ(analysis.units[0].index.temporalReference, 1);
    EXPECT_EQ(analysis.units[2].index.temporalReference, 127);
}

TEST(MPEG2Video, DropsAFrameWhoseBPicturesWereCutOffOnRequest)
{
    auto const checking = [](Analyzer& analyzer) { analyzer.checkLastGopContinuity(true); };
    // The references 0, 3 and 1 leave a gap at 2, so one of the three pictures isn't counted.
    // Adding the missing B picture closes the gap, and all four count.
    std::string const cut = Sequence{}() + GOP{}() + Picture{I, 0}() + Picture{P, 3}() + Picture{B, 1}();
    EXPECT_EQ(analyse(cut, false, checking).duration(), 2);
    EXPECT_EQ(analyse(cut + Picture{B, 2}(), false, checking).duration(), 4);
}

TEST(MPEG2Video, TakesD10FromFFmpeg)
{
    std::string const intra = "-frames:v 3 -g 1 -pix_fmt yuv422p -flags +ildct+low_delay -top 1 ";
    auto const rate = [](std::string const& bits, std::string const& buffer) {
        return " -b:v " + bits + " -minrate " + bits + " -maxrate " + bits + " -bufsize " + buffer +
               " -rc_init_occupancy " + buffer;
    };
    // D-10 gives each frame the same size: 30,000,000 / 8 / 25 = 150,000 bytes. The buffer is set
    // to one frame in bits, 150,000 * 8 = 1,200,000. The 525-line rate of 49,999,840 isn't a
    // multiple of 400; the header rounds it up to 50,000,000, which is what the analyzer reports.
    // Throttling must not change any of these values.
    struct {
        std::string stream;
        std::uint64_t bitRate, unitSize;
        int boundedSize;
        std::string labelByte;
    } const cases[] = {
        {mpeg2(intra + "-s 720x608" + rate("30M", "1200000")), 30'000'000, 150'000, 150'488, "05"},
        {mpeg2(intra + "-s 720x512 -r 30000/1001" + rate("49999840", "1668328")), 50'000'000, 208'541, 208'856, "02"},
    };
    for (auto const& row : cases) {
        for (bool const throttling : {false, true}) {
            Analyzer analyzer(inPieces(row.stream), D10, 0xE0);
            analyzer.enableThrottling(throttling);
            Analysis const analysis(analyzer);
            EXPECT_EQ(analysis.unitSizes(), std::vector(3, row.unitSize));
            EXPECT_EQ(analyzer.bitrate(), row.bitRate);
            EXPECT_EQ(analyzer.boundedEditUnitSize(), row.boundedSize);
            EXPECT_EQ(analyzer.itemTypeIdentifier(), 0x05);
            EXPECT_EQ(analyzer.essenceElementType(), 0x01);
            auto const& descriptor = analysis.descriptor<CDCIEssenceDescriptor>();
            // D-10 is described by the plain picture descriptor, not by the one for long-GOP
            // MPEG-2.
            EXPECT_EQ(dynamic_cast<MPEG2VideoDescriptor const*>(&descriptor), nullptr);
            EXPECT_EQ(endOf(*descriptor.essenceContainer()), "01.0d.01.03.01.02.01." + row.labelByte + ".01");
            EXPECT_EQ(endOf(*descriptor.pictureEssenceCoding()), "01.04.01.02.02.01.02.01." + row.labelByte);
        }
    }
}

TEST(MPEG2Video, EndsQuietlyOrThrowsWithValidation)
{
    std::string const good = Sequence{720, 608, 2, 3, 50'000'000}() + Picture{}();
    // Gives a sequence that differs from good in what the function changes, so that a row fails
    // for one reason.
    auto const sequence = [](auto change) {
        Sequence changed{720, 608, 2, 3, 50'000'000};
        change(changed);
        return changed() + Picture{}();
    };
    // Without validation some changes end the essence after the first unit, such as a new frame
    // rate or a P picture in D-10, while others, like a new width, are passed over and give two
    // units. With validation each row throws. A D-10 rate of 40,004,800 is still taken for
    // 40,000,000, but 49,994,800 is refused. The limit of 250,000 bytes is 50,000,000 / 8 / 25,
    // which the picture with as many added bytes exceeds.
    struct {
        std::string second;
        bool d10;
        std::size_t unitsWithoutValidation;
        wchar_t const* message;
    } const cases[] = {
        {sequence([](Sequence& s) { s.frameRateCode = 9; }), false, 1, L"frame rate value of 9."},
        {sequence([](Sequence& s) { s.frameRateCode = 4; }), false, 1, L"from '25/1' to '30000/1001'."},
        {sequence([](Sequence& s) { s.bitRate = 49'994'800; }), D10, 1, L"bitratevalue of 49994800."},
        {sequence([](Sequence& s) { s.bitRate = 40'004'800; }), D10, 2, L"'50000000' and changed to '40000000'."},
        {Picture{P}(), D10, 1, L"picture coding type of 2."},
        {Picture{}() + std::string(250'000, 'x'), D10, 1, L"at most 250000."},
        {sequence([](Sequence& s) { s.width = 704; }), false, 2,
            L"stored width information has changed. It was '720' and changed to '704' for frame 1."},
        {sequence([](Sequence& s) { s.progressive = true; }), false, 2, L"FrameLayout information"},
        {sequence([](Sequence& s) { s.chromaFormat = 2; }), false, 2, L"VerticalSubsampling information"},
        {sequence([](Sequence& s) { s.profileAndLevel = 0x44; }), false, 2, L"ProfileAndLevel information"},
    };
    for (auto const& row : cases) {
        EXPECT_EQ(analyse(good + row.second, row.d10).units.size(), row.unitsWithoutValidation) << row.message;
        EXPECT_THAT(failureOf([&] { analyse(good + row.second, row.d10, validating); }),
            AllOf(testing::StartsWith(L"InvalidFormat"), HasSubstr(row.message)));
    }
    EXPECT_THAT(failureOf([] { analyse(Sequence{}() + displayExtension(0, 0, 0) + Picture{}(), false, validating); }),
        HasSubstr(L"The colour_primaries field can't be 0"));
    // This option throws by itself, without validation. Frames are counted from 0, so the second
    // one is frame 1.
    EXPECT_THAT(failureOf([&] { analyse(good + good, false, [](Analyzer& a) { a.forceSingleSequence(true); }); }),
        HasSubstr(L"Second MPEG-2 SequenceHeader received in frame 1 "));
}

TEST(MPEG2Video, TakesPulldownForNoChangeOfTheFieldOrder)
{
    std::string const line = s328m("\x02?\x05\x80?\x01\x00\x15"s);
    std::string const first = Sequence{}() + line + Picture{}();
    std::string const repeated = Sequence{}() + line + Picture{.repeatFirstField = true}();
    auto const bottomFirst = [&](unsigned int temporalReference) {
        return Sequence{}() + line + Picture{.temporalReference = temporalReference, .topFieldFirst = false}();
    };
    std::string const twoRepeated = repeated + Picture{.topFieldFirst = false, .repeatFirstField = true}();
    // A picture that repeats its first field shows top, bottom, top, so the next one properly
    // begins with the bottom field. In the last row the repeating B picture is stored behind the
    // bottom-first picture but shown before it, so the field order can't be judged until the B
    // picture is known.
    struct {
        char const* label;
        std::string stream;
    } const rows[] = {
        {"behind one repeated field", repeated + bottomFirst(0)},
        {"behind two", twoRepeated + bottomFirst(0)},
        {"before a B picture that repeats one and is shown first",
            first + bottomFirst(1) + Picture{.type = B, .repeatFirstField = true}() + Picture{P, 2}()},
    };
    for (auto const& row : rows)
        EXPECT_EQ(failureOf([&] { analyse(row.stream, false, validating); }), L"") << row.label;

    std::string const changed = Sequence{}() + Picture{.temporalReference = 1, .topFieldFirst = false}();
    // Here nothing is repeated, so the new order is a real change. The B picture of the second
    // stream is shown first as well, but without a repeated field it excuses nothing.
    for (std::string const& stream : {Sequence{}() + Picture{}() + Sequence{}() + Picture{.topFieldFirst = false}(),
             Sequence{}() + Picture{}() + changed + Picture{B}() + Picture{P, 2}()})
        EXPECT_THAT(failureOf([&] { analyse(stream, false, validating); }),
            HasSubstr(L"FieldDominance information has changed. It was '1' and changed to '2' for frame 1."));
    EXPECT_THAT(failureOf([&] { analyse(first + bottomFirst(0), false, validating); }),
        HasSubstr(L"VideoLineMap[1] information has changed. It was '334' and changed to '333' for frame 1."));
}

TEST(MPEG2Video, BeginsAtASequenceHeaderWithinTheMaximumToSkip)
{
    // The GOP and picture in front have no sequence header to be decoded with, so nothing is
    // loaded unless skipping is allowed. The end code 0xB7 belongs to the picture before it, which
    // is why each unit is as long as first. The nine bytes of a cut header at the end give no
    // unit.
    std::string const before = GOP{}() + Picture{}();
    std::string const first = Sequence{}() + Picture{}() + startCode(0xB7);
    std::string const stream = before + first + first + Sequence{}().substr(0, 9);
    EXPECT_FALSE(analyse(stream).preloaded);
    Analysis const analysis = analyse(stream, false, [](Analyzer& analyzer) { analyzer.maximumToSkip(100); });
    EXPECT_THAT(analysis.unitSizes(), ElementsAre(first.size(), first.size()));
    EXPECT_EQ(analysis.units[0].skippedByteCount, before.size());
}

TEST(MPEG2Video, ShowsUserDataToTheListenerAndKeepsEveryByte)
{
    struct Listener : UserDataListener {
        void receiveUserData(DataIO::Chain& userData) override { calls.push_back(bytesOf(userData)); }
        void headerComplete() override { calls.push_back("complete"); }
        std::vector<std::string> calls;
    } listener;

    std::string const code = startCode(0xB2);
    // Four blocks of user data lead to three calls, the last of them empty, and then to the end of
    // the header. The time code record is cut after two bytes, so the one from the GOP header
    // stays in force. Whatever the listener receives, the essence keeps all bytes.
    std::string const stream = Sequence{}() + code + "GA94" + code + GOP{}() + s328m("\x03\x12\x56") +
                               Picture{.userData = code + std::string(70'000, 'x')}();
    Analysis const analysis = analyse(stream, false, [&](Analyzer& analyzer) { analyzer.userDataListener(&listener); });
    EXPECT_THAT(listener.calls, ElementsAre(code + "GA94", code, "", "complete"));
    EXPECT_TRUE(analysis.essence() == stream);
    EXPECT_EQ(timeCodesOf(analysis), L"10:00:00:00");
}

TEST(MPEG2Video, NamesItsWrapping)
{
    // The label doesn't depend on the stream, so an empty one will do. The last digit of 0xE1
    // returns in its eighth byte, 61, where 0xE0 gave 60 above. For a transport stream that byte
    // no longer names the stream, and the item and element types change with the kind of wrapping.
    Analyzer analyzer(inPieces(""), false, 0xE1);
    EXPECT_EQ(endOf(analyzer.universalLabel()), "02.0d.01.03.01.02.04.61.01");
    EXPECT_EQ(analyzer.itemTypeIdentifier(), 0x15);
    EXPECT_EQ(analyzer.essenceElementType(), 0x05);
    analyzer.wrappingScheme(2);
    analyzer.wrappingKind(Analyzer::WrappingKind::TransportStream);
    EXPECT_EQ(endOf(analyzer.universalLabel()), "02.0d.01.03.01.02.09.09.02");
    EXPECT_EQ(analyzer.itemTypeIdentifier(), 0x17);
    EXPECT_EQ(analyzer.essenceElementType(), 0x06);
}

} // namespace
} // namespace Quorvel::GenericContainer::MPEG::MPEG2Video
