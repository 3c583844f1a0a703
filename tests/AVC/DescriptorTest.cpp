/*
 * Builds short H.264 streams, analyses them and compares the picture descriptor that comes out
 * with expected values. The streams come from x264 or are joined from parameter sets and slices,
 * so that a test can vary one syntax element at a time. An Analysis runs an analyzer over the
 * stream and gives access to the descriptor, whose linked sub-descriptor holds the AVC items.
 * Helpers flatten several properties into one string, so that a table row can state a whole
 * result. The last test holds streams that must be refused, either in any case or only with
 * validation on.
 */
#include "Streams.h"

#include <Quorvel/Metadata/Structural/AVCSubDescriptor.h>
#include <Quorvel/Metadata/Structural/MPEG2VideoDescriptor.h>
#include <Quorvel/Metadata/Structural/RGBAEssenceDescriptor.h>
#include <Support/Essence.h>

#include <gmock/gmock.h>

#include <sstream>

namespace Quorvel::Tests::AVC {
namespace {

using namespace Metadata::Structural;
using Picture = GenericPictureEssenceDescriptor;
using testing::EndsWith;
using testing::HasSubstr;

// The cast is to a reference, so a first sub-descriptor of another type throws std::bad_cast
// instead of giving null. The result is a reference too: a caller that passes a temporary Analysis
// must read what it needs within the same full expression, as the tests below do.
AVCSubDescriptor const& subDescriptorOf(Analysis const& analysis)
{
    return dynamic_cast<AVCSubDescriptor const&>(*analysis.descriptor().linkedSubDescriptor(0));
}

// Each property read here must be present, as none is tested for null. The words "closed",
// "identical" and "constant" appear only if their flag is set, so a missing word in an expected
// string means false.
std::string statisticsOf(Analysis const& analysis)
{
    AVCSubDescriptor const& set = subDescriptorOf(analysis);
    std::ostringstream words;
    // The unary plus promotes byte-sized values to int, which would otherwise print as characters.
    // std::hex stays in force once it is set, so the two parameter set flags have to come last; a
    // count added behind them would print in hexadecimal.
    words << "delay " << +set.avcDecodingDelay()->value() << ", kind " << +set.avcCodedContentKind()->value()
          << ", GOP " << set.avcMaximumGOPSize()->value() << (set.avcClosedGOPIndicator()->value() ? " closed" : "")
          << (set.avcIdenticalGOPIndicator()->value() ? " identical" : "") << ", B "
          << set.avcMaximumBPictureCount()->value() << (set.avcConstantBPictureFlag()->value() ? " constant" : "")
          << ", sets " << std::hex << +set.avcSequenceParameterSetFlag()->value() << " "
          << +set.avcPictureParameterSetFlag()->value();
    return words.str();
}

std::string codingOf(Analysis const& analysis) { return endOf(*analysis.descriptor<Picture>().pictureEssenceCoding()); }

TEST(AVCDescriptor, HasTheStatisticsOfTheStream)
{
    // Seven slices make four frames: a D/I field pair, a P field pair, a B field pair and one B
    // that names no field. Hence GOP 4 and B 2 in the expected string. The P pair, numbered 6 and
    // 7, is sent before the B pictures numbered 2 to 4 and shown after them, which accounts for
    // delay 1.
    std::string const fieldsIPBB = sps() + pps() + slice('D', 0, 0, TOP_FIELD) + delimiter() +
                                   slice('I', 0, 1, BOTTOM_FIELD) + slice('P', 1, 6, TOP_FIELD) +
                                   slice('P', 1, 7, BOTTOM_FIELD) + slice('B', 2, 2, TOP_FIELD) +
                                   slice('B', 2, 3, BOTTOM_FIELD) + slice('B', 2, 4);
    // The last two rows show how the set flags are formed. Both send the SPS with the first
    // picture only, which gives b0, and a PPS before each of the two pictures. If the PPS stays
    // the same its flag is a0; if it changes, the flag is 20, so bit 0x80 stands for constant
    // content.
    std::pair<std::string, char const*> const cases[] = {
        {baselineStream(), "delay 0, kind 1, GOP 12 closed identical, B 0 constant, sets b0 b0"},
        {ibbpStream(), "delay 1, kind 1, GOP 12 closed identical, B 2, sets b0 b0"},
        {pyramidStream(), "delay 2, kind 1, GOP 12 closed identical, B 3, sets b0 b0"},
        {openGOPStream(), "delay 2, kind 1, GOP 15, B 3, sets b0 b0"},
        {longBRunStream(), "delay 1, kind 1, GOP 21 closed identical, B 9 constant, sets b0 b0"},
        {fieldsIPBB, "delay 1, kind 4, GOP 4 closed identical, B 2 constant, sets 90 90"},
        {idrUnit() + idrUnit(), "delay 0, kind 3, GOP 1 closed identical, B 0 constant, sets a0 a0"},
        // The PPS changes without an SPS, and only behind the elements that are parsed.
        {sps() + pps(1) + slice('D', 0, 0) + pps(2) + slice('P', 1, 2),
            "delay 0, kind 3, GOP 2 closed identical, B 0 constant, sets b0 20"},
        // Trailing zero bytes change nothing.
        {idrUnit() + pps() + std::string(9, 0) + slice('P', 1, 2),
            "delay 0, kind 3, GOP 2 closed identical, B 0 constant, sets b0 a0"},
    };
    for (auto const& [stream, statistics] : cases)
        EXPECT_EQ(statisticsOf(analyse(stream)), statistics);
}

TEST(AVCDescriptor, HasProfileLevelAndBitRates)
{
    // The two slices are the fields of one frame, so the stream lasts 1/25 second. The average bit
    // rate is therefore its size in bytes times 8 times 25.
    std::string const fields =
        sps({.level = 41}) + pps() + slice('D', 0, 0, TOP_FIELD) + slice('P', 0, 1, BOTTOM_FIELD);
    Analysis const analysis = analyse(fields);
    AVCSubDescriptor const& set = subDescriptorOf(analysis);
    EXPECT_EQ(set.avcProfile()->value(), 77);
    EXPECT_EQ(set.avcLevel()->value(), 41);
    EXPECT_EQ(set.avcMaximumRefFrames()->value(), 2);
    // Without HRD parameters the maximum comes from the level: H.264 allows 50'000 units of 1000
    // bits per second at level 4.1 in the Main profile (77).
    EXPECT_EQ(set.avcMaximumBitrate()->value(), 50'000'000u);
    EXPECT_EQ(set.avcAverageBitrate()->value(), fields.size() * 8 * 25);
    EXPECT_EQ(subDescriptorOf(analyse(baselineStream())).avcProfileConstraint()->value(), 0xC0);

    // HRD parameters take precedence over the limit of the level. The coded value is one less than
    // the rate and is scaled, here by 256: (99'999 + 1) * 256 = 25'600'000. The largest value used
    // gives 2^31 * 256, which does not fit in 32 bits, so the result stays at 0xFFFFFFFF instead
    // of wrapping around.
    auto const maximumWithHRD = [](std::uint32_t value) {
        return subDescriptorOf(analyse(idrUnit({.hrdBitRateValueMinus1 = value}))).avcMaximumBitrate()->value();
    };
    EXPECT_EQ(maximumWithHRD(99'999), 25'600'000u);
    EXPECT_EQ(maximumWithHRD(0x7FFFFFFF), 0xFFFFFFFFu);
}

// The coding label depends on the profile and on whether all pictures are intra coded. Profiles
// 110 and 244 with nothing but an IDR picture get a label with 32 in its seventh byte shown, while
// profile 100 keeps 31 even then.
TEST(AVCDescriptor, NamesTheCoding)
{
    Sequence const high422{.profile = 122, .chromaFormat = 2};
    EXPECT_EQ(codingOf(analyse(baselineStream())), "0d.04.01.02.02.01.31.11.01");
    EXPECT_EQ(codingOf(analyse(idrUnit({.profile = 100}))), "0d.04.01.02.02.01.31.40.01") << "High is never intra.";
    EXPECT_EQ(codingOf(analyse(idrUnit({.profile = 110}))), "0a.04.01.02.02.01.32.20.01");
    EXPECT_EQ(codingOf(analyse(idrUnit({.profile = 244}))), "0a.04.01.02.02.01.32.00.01");
    // The P picture comes after three intra units, so the intra label cannot be settled from the
    // start of the stream.
    EXPECT_EQ(codingOf(analyse(times(3, idrUnit(high422)) + slice('P', 1, 2))), "0d.04.01.02.02.01.31.60.01");
    // Here the P slice is the second field of the first frame. One such field is enough to lose
    // the intra label, although the frame begins with an IDR field.
    EXPECT_EQ(codingOf(analyse(sps(high422) + pps() + slice('D', 0, 0, TOP_FIELD) + slice('P', 0, 1, BOTTOM_FIELD))),
        "0d.04.01.02.02.01.31.60.01");
}

TEST(AVCDescriptor, HasTheGeometry)
{
    // 34 map units of an interlaced sequence are 34 * 2 * 16 = 1088 frame lines. A crop unit is 4
    // lines here, so cropTop = 2 removes 8 lines at the top: sampled height 1080, offset 8. When
    // pic_struct 4 splits the frame into fields, these values halve to 544, 540 and 4.
    auto const hd = [](int picStruct) {
        Sequence const sequence{.widthInMacroblocks = 120, .heightInMapUnits = 34, .cropTop = 2, .picStruct = true};
        return sps(sequence) + pps() + pictureTiming(picStruct) + slice('D', 0, 0);
    };
    // The default sequence has 32 frame lines, so a single field is stored with 16. A lone field
    // still needs a field order, and it is taken from the parity of the field: 1 for top, 2 for
    // bottom.
    auto const field = [](int picStruct, Structure structure) {
        return sps({.picStruct = true}) + pps() + pictureTiming(picStruct) + slice('D', 0, 0, structure);
    };
    // The raster string shows the stored size in whole macroblocks, so the cropped height and its
    // offset are checked separately.
    struct Case {
        char const* name;
        std::string stream;
        char const* raster;
        std::uint32_t sampledHeight;
        int sampledYOffset;
    };
    Case const cases[] = {
        {"progressive", ibbpStream(), "176x144, 11/9, layout 0, lines 0 0, signal -, field -", 144, 0},
        {"MBAFF", mbaffStream(), "720x288, 16/9, layout 1, lines 23 336, signal -, field 2", 288, 0},
        {"frames in an interlaced stream", x264("1920x1080", 1, "-crf 45 -x264-params fake-interlaced=1"),
            "1920x1088, 16/9, layout 0, lines 42 0, signal -, field -", 1080, 0},
        {"pic_struct 0", hd(0), "1920x1088, 16/9, layout 0, lines 42 0, signal -, field -", 1080, 8},
        {"pic_struct 4 without MBAFF", hd(4), "1920x544, 16/9, layout 1, lines 21 584, signal -, field 2", 540, 4},
        {"pic_struct 1", field(1, TOP_FIELD), "32x16, 1/1, layout 1, lines 0 0, signal -, field 1", 16, 0},
        {"pic_struct 2", field(2, BOTTOM_FIELD), "32x16, 1/1, layout 1, lines 0 0, signal -, field 2", 16, 0},
        {"a bottom field without an aspect ratio", sps({.sampleWidth = 0}) + pps() + slice('D', 0, 0, BOTTOM_FIELD),
            "32x16, 0/1, layout 1, lines 0 0, signal -, field 2", 16, 0},
    };
    for (auto const& [name, stream, raster, sampledHeight, sampledYOffset] : cases) {
        SCOPED_TRACE(name);
        Analysis const analysis = analyse(stream);
        Picture const& descriptor = analysis.descriptor<Picture>();
        EXPECT_EQ(rasterOf(descriptor), raster);
        EXPECT_EQ(descriptor.sampledHeight()->value(), sampledHeight);
        EXPECT_EQ(descriptor.displayHeight()->value(), sampledHeight);
        // The offset is an optional property, and a descriptor without it counts as offset 0.
        EXPECT_EQ(descriptor.sampledYOffset() ? descriptor.sampledYOffset()->value() : 0, sampledYOffset);
    }

    // A width of 50 needs four macroblocks, so 64 samples are stored and cropping brings the
    // sampled and displayed width back to 50.
    Analysis const narrow = analyse(x264("50x48", 1, ""));
    EXPECT_EQ(narrow.descriptor<Picture>().storedWidth()->value(), 64u);
    EXPECT_EQ(narrow.descriptor<Picture>().sampledWidth()->value(), 50u);
    EXPECT_EQ(narrow.descriptor<Picture>().displayWidth()->value(), 50u);
}

TEST(AVCDescriptor, HasTheColoursWhileTheyHold)
{
    // Limited range scales the 8-bit levels by 4 for 10 bits: black is 16 * 4 = 64 and white 235 *
    // 4 = 940. The colour range counts both ends, (240 - 16) * 4 + 1 = 897.
    Sequence const limited{.profile = 122, .chromaFormat = 2, .bitDepth = 10, .fullRange = false, .colour = 1};
    Analysis const steady = analyse(times(2, idrUnit(limited)));
    auto const& cdci = steady.descriptor<CDCIEssenceDescriptor>();
    EXPECT_EQ(samplingOf(cdci), "10 bits, subsampling 2 1, siting -");
    EXPECT_EQ(colourOf(cdci), "transfer 2, equations 2, primaries 3");
    EXPECT_EQ(cdci.blackRefLevel()->value(), 64u);
    EXPECT_EQ(cdci.whiteRefLevel()->value(), 940u);
    EXPECT_EQ(cdci.colorRange()->value(), 897u);

    Sequence other = limited;
    other.fullRange = true;
    other.colour = 9;
    // The third unit returns to the first values. The properties must stay absent all the same,
    // because one differing unit means that no single value holds for the whole stream.
    Analysis const changing = analyse(idrUnit(limited) + idrUnit(other) + idrUnit(limited));
    EXPECT_EQ(colourOf(changing.descriptor<Picture>()), "transfer -, equations -, primaries -");
    EXPECT_EQ(changing.descriptor<CDCIEssenceDescriptor>().whiteRefLevel(), nullptr);
}

TEST(AVCDescriptor, IsRGBAWhenTheStreamOrTheHostSaysSo)
{
    // This lets the host ask for an RGBA descriptor where the stream does not say that it carries
    // RGB.
    auto const signalRGBA = [](auto& analyzer) { analyzer.applicationSignalledRGBADescriptor(true); };
    Analysis const rgb = analyse(x264("64x48", 1, "-c:v libx264rgb"));
    EXPECT_EQ(samplingOf(rgb.descriptor<Picture>()), "R8 G8 B8");
    EXPECT_EQ(rgb.descriptor<RGBAEssenceDescriptor>().componentMaxRef()->value(), 255u);

    // The stream is 4:4:4 but leaves its colour matrix open, so it is described as colour
    // difference by default and as RGBA on request.
    std::string const unspecified = idrUnit({.profile = 244, .chromaFormat = 3, .bitDepth = 12});
    EXPECT_EQ(samplingOf(analyse(unspecified).descriptor<Picture>()), "12 bits, subsampling 1 1, siting -");
    EXPECT_EQ(samplingOf(analyse(unspecified, signalRGBA).descriptor<Picture>()), "R12 G12 B12");

    // The request is refused where the stream contradicts it: the default profile carries no
    // chroma format, High is not 4:4:4 here, and a matrix other than 0 or 2 rules RGB out.
    EXPECT_THAT(refusalOf(idrUnit(), signalRGBA), HasSubstr(L"having chroma_format_idc not present"));
    EXPECT_THAT(refusalOf(idrUnit({.profile = 100}), signalRGBA), EndsWith(L"different from 4:4:4."));
    EXPECT_THAT(refusalOf(idrUnit({.profile = 244, .chromaFormat = 3, .fullRange = true, .colour = 1}), signalRGBA),
        EndsWith(L"different from 0 and different from 2."));
}

TEST(AVCDescriptor, CanBeThatOfMPEG2)
{
    // With false as the last argument the analyzer yields an MPEG-2 video descriptor without
    // sub-descriptors, so the GOP and B picture figures move to that descriptor's own properties.
    AVCEssenceAnalyzer analyzer(inPieces(ibbpStream()), 0xE0, false);
    Analysis const analysis(analyzer);
    auto const& descriptor = analysis.descriptor<MPEG2VideoDescriptor>();
    EXPECT_EQ(descriptor.linkedSubDescriptorsCount(), 0u);
    EXPECT_TRUE(descriptor.singleSequence()->value() && descriptor.closedGOP()->value());
    EXPECT_EQ(descriptor.maxGOP()->value(), 12);
    EXPECT_EQ(descriptor.bPictureCount()->value(), 2);
    // The stream has 24 frames at 25 per second. Adding 23 before the division by 24 rounds the
    // bit rate up.
    EXPECT_EQ(descriptor.bitRate()->value(), (ibbpStream().size() * 8 * 25 + 23) / 24);

    // Another PPS before the second picture leaves singleSequence unset; it does not become false.
    AVCEssenceAnalyzer changing(inPieces(idrUnit() + pps(1) + slice('P', 1, 2)), 0xE0, false);
    EXPECT_EQ(Analysis(changing).descriptor<MPEG2VideoDescriptor>().singleSequence(), nullptr);
}

TEST(AVCDescriptor, DescribesTheRestOfAStreamThatWasBegunWithoutMetadata)
{
    AVCEssenceAnalyzer analyzer(inPieces(ibbpStream()), 0xE0, true);
    // With GOPs of 12 the second one starts at unit 12, so after 14 units the Analysis begins in
    // the middle of a GOP. The 10 units left must still yield the full descriptor, from parameters
    // that the analyzer met earlier.
    for (int i = 0; i < 14 && !analyzer.done(); ++i) {
        GenericContainer::EditUnit unit;
        analyzer.nextEditUnit(unit);
    }
    Analysis const analysis(analyzer);
    EXPECT_EQ(analysis.duration(), 10);
    EXPECT_EQ(analysis.descriptor<Picture>().storedWidth()->value(), 176u);
    EXPECT_EQ(subDescriptorOf(analysis).avcProfile()->value(), 100);
}

TEST(AVCDescriptor, RefusesWhatItCannotDescribe)
{
    auto const changing = [](Sequence const& from, Sequence const& to) { return idrUnit(from) + idrUnit(to); };
    auto const timed = [](int picStruct) {
        return sps({.picStruct = true}) + pps() + pictureTiming(picStruct) + slice('D', 0, 0);
    };
    struct Case {
        std::string stream;
        // True for changes that the analyzer accepts by default and rejects only after
        // validate(true).
        bool onlyWithValidation;
        wchar_t const* failure;
    };
    // A crop unit is 4 lines, so cropping 4 units at both top and bottom takes all 32 lines of the
    // default picture. In the rows that mix frame_mbs_only_flag, the leading ": " matters: without
    // it the text would also match the message with "!sps". Frame numbers in the messages start at
    // 1, so a change in the third unit is reported on frame 3.
    Case const cases[] = {
        {idrUnit({.profile = 100, .chromaFormat = 0}), false, L"Chroma format type not supported."},
        {idrUnit({.profile = 100, .bitDepth = 17}), false, L"Bit depths above 16"},
        {idrUnit({.cropTop = 4, .cropBottom = 4}), false, L"cropping leaves no picture"},
        {idrUnit({.widthInMacroblocks = 65535, .cropTop = 1, .sampleWidth = 65533}), false, L"Type size exceeded"},
        {changing({}, {.profile = 66}), false, L"Mismatching profiles in"},
        {changing({}, {.level = 31}), false, L"Mismatching levels"},
        {changing({}, {.widthInMacroblocks = 1}), false, L"Mismatching pic width"},
        {changing({.profile = 110}, {.profile = 110, .bitDepth = 10}), false, L"Different bitDepth"},
        {changing({.profile = 122}, {.profile = 122, .chromaFormat = 2}), false, L"Different chroma formats"},
        {changing({}, {.sampleWidth = 2}), false, L"Mismatched aspect ratios"},
        {changing({}, {.progressive = true}), false, L"!sps -> frame_mbs_only_flag.data (): Cannot mix"},
        {changing({.progressive = true}, {}), false, L": sps -> frame_mbs_only_flag.data (): Cannot mix"},
        {changing({}, {.cropBottom = 1}), true,
            L"SampledHeight found in media. It was 32 and changed to 28 on frame 2."},
        {changing({.sampleWidth = 0}, {}), true, L"AspectRatio found in media. It was 0:1 and changed to 1:1 on"},
        {timed(3) + timed(0), true, L"FrameLayout found in media. It was 1 and changed to 0 on frame 2."},
        {timed(3) + timed(3) + timed(4), true, L"FieldDominance found in media. It was 1 and changed to 2 on frame 3."},
    };
    for (auto const& [stream, onlyWithValidation, failure] : cases) {
        EXPECT_THAT(refusalOf(stream, [](auto& analyzer) { analyzer.validate(true); }), HasSubstr(failure));
        // An empty refusal means that the stream was accepted. Without validation this must happen
        // exactly for the rows marked as such; the others fail in both runs.
        EXPECT_EQ(refusalOf(stream).empty(), onlyWithValidation) << std::wstring(failure);
    }
}

} // namespace
} // namespace Quorvel::Tests::AVC
