/*
 * Checks ACESEssenceAnalyzer with OpenEXR frames that are put together here byte by byte, apart
 * from one test that takes them from acesFrames(). A test names just the attributes it changes,
 * and frame() supplies valid ones for the rest. The bytes pass through analyse() in pieces, and
 * the resulting Analysis holds the units, the metadata and the timecodes to compare. Refused
 * streams end in an exception, of which the tests compare the name or a part of the message.
 */
#include <Quorvel/GenericContainer/ACES/ACESEssenceAnalyzer.h>

#include <Quorvel/Metadata/Structural/RGBAEssenceDescriptor.h>
#include <Support/Analysis.h>
#include <Support/Essence.h>
#include <Support/Failure.h>
#include <Support/OpenEXR.h>

#include <gmock/gmock.h>

#include <bit>
#include <limits>
#include <map>

namespace Quorvel::GenericContainer::ACES {
namespace {

using namespace Tests;
using namespace std::string_literals;
using Metadata::Structural::RGBAEssenceDescriptor;
using Templates::Rational;
using testing::ElementsAre;
using testing::HasSubstr;

// The four bytes with which an OpenEXR file starts.
std::string const MAGIC = "\x76\x2f\x31\x01";
// The two extremes serve as window corners, to reach widths that 32 bits can't hold.
constexpr int LEAST = std::numeric_limits<int>::min();
constexpr int MOST = std::numeric_limits<int>::max();

/// The type and the value of an attribute. One without a type is left out.
using Attribute = std::pair<std::string, std::string>;
using Attributes = std::map<std::string, Attribute>;

// The corners are inclusive, so box(0, 0, 3, 1) is 4 pixels wide and 2 high.
Attribute box(int xMin, int yMin, int xMax, int yMax) { return {"box2i", exrIntegers({xMin, yMin, xMax, yMax})}; }
// Carries the bits of the float over unchanged, where a conversion would turn 1.4 into the integer
// 1.
Attribute real(float value) { return {"float", exrIntegers({std::bit_cast<int>(value)})}; }
// The parameters are wider than an int so that a test can pass 1LL << 31, which is one more than
// an int holds.
Attribute rational(std::int64_t above, std::int64_t below) { return {"rational", exrIntegers({above, below})}; }

/// The fields are pixelType, pLinear, xSampling and ySampling.
Attribute channels(std::string const& names, std::string const& fields = exrIntegers({1, 0, 1, 1}))
{
    // A channel takes 18 bytes: a letter, its null byte and four integers of 4 bytes. The inner
    // parentheses matter, because name + '\0' would add two characters as numbers instead of
    // joining them. With the closing null byte "BGR" makes 3 * 18 + 1 = 55 bytes.
    std::string list;
    for (char const name : names)
        list += name + ('\0' + fields);
    return {"chlist", list + '\0'};
}

/// A frame of 4 x 2 pixels whose attributes are those given, and otherwise valid.
std::string frame(Attributes attributes = {}, int channelCount = 3, int version = 2)
{
    // Insertion leaves existing keys alone, so an attribute given by the caller wins over the
    // default of the same name.
    attributes.insert({
        {"acesImageContainerFlag", {"int", exrIntegers({1})}},
        {"captureRate", rational(24'000, 1001)},
        {"channels", channels("BGR")},
        {"chromaticities", {"chromaticities", std::string(32, 0)}},
        {"compression", {"compression", "\0"s}},
        {"dataWindow", box(0, 0, 3, 1)},
        {"displayWindow", box(0, 0, 3, 1)},
        {"lineOrder", {"lineOrder", "\1"}},
        {"pixelAspectRatio", real(1)},
        {"screenWindowCenter", {"v2f", std::string(8, 0)}},
        {"screenWindowWidth", real(1)},
        {"vendor", {"unknown", "kept as it is"}},
    });
    // The samples depend on channelCount alone, with 2 * (8 + 8 + 4 * 3 * 2) = 80 bytes for three
    // channels and 96 for four. A caller who passes a channels attribute with four names must
    // therefore pass 4 as well.
    std::string bytes = MAGIC + exrIntegers({version});
    // The map is sorted, so the attributes are written in the order of their names, whatever order
    // the caller used.
    for (auto const& [name, attribute] : attributes) {
        // An empty type marks an attribute to leave out. As its key is already taken, the default
        // can't slip in, and a test can thus remove a required attribute by passing {}.
        if (!attribute.first.empty())
            bytes += exrAttribute(name, attribute.first, attribute.second);
    }
    // Each line has an entry in the offset table, its number and size, and its samples.
    return bytes + '\0' + std::string(2 * (8 + 8 + 4 * channelCount * 2), 'p');
}

// An edit rate of 0 leaves the choice to the captureRate of the frame. Pieces of 7 bytes cut
// through the fields of the header: the version in bytes 4 to 7 already arrives in two parts. The
// analyzer is gone on return, so tests can use only what the Analysis has gathered.
Analysis analyse(std::string const& stream, Rational<int> const& editRate = 0, std::size_t pieceSize = 7)
{
    ACESEssenceAnalyzer analyzer(inPieces(stream, pieceSize));
    analyzer.editRate(editRate);
    return Analysis(analyzer);
}

TEST(ACES, CutsFfmpegsFramesWhateverThePiecesAndThePixels)
{
    std::string stream = acesFrames("testsrc2=s=16x8", 8, 3);
    std::size_t const size = stream.size() / 3;
    // Puts the magic number into the samples of the first frame, 10 bytes before its end. An
    // analyzer that looked for the next magic number to find the end of a frame would cut here,
    // and the sizes below would differ.
    stream.replace(size - 10, 4, MAGIC);
    for (std::size_t const pieceSize : {1, 100, 65536}) {
        Analysis const analysis = analyse(stream, 0, pieceSize);
        EXPECT_THAT(analysis.unitSizes(), ElementsAre(size, size, size));
        EXPECT_TRUE(analysis.essence() == stream);
        EXPECT_EQ(analysis.duration(), 3);
        EXPECT_EQ(text(analysis.units[0].duration), "1/24");
    }
}

TEST(ACES, DescribesTheFirstFrame)
{
    // The picture is twice as wide as high, and 2 * 1.4 = 2.8 is expected as the ratio 3/1. The
    // version 1026 is 2 + 1024 and must be accepted, unlike the 514 in the next test.
    Analysis const opaque = analyse(frame({{"pixelAspectRatio", real(1.4f)}}, 3, 1026));
    auto const& rgb = opaque.descriptor<RGBAEssenceDescriptor>();
    EXPECT_EQ(rasterOf(rgb), "4x2, 3/1, layout 0, lines 0 0, signal -, field -");
    EXPECT_EQ(samplingOf(rgb), "B253 G253 R253");
    EXPECT_EQ(colourOf(rgb), "transfer 6, equations -, primaries 7");
    EXPECT_EQ(endOf(*rgb.pictureEssenceCoding()), "0d.04.01.02.02.03.04.01.00");
    EXPECT_EQ(endOf(*rgb.essenceContainer()), "0d.0d.01.03.01.02.19.01.00");
    // No edit rate was set, so this one comes from the default captureRate.
    EXPECT_EQ(text(rgb.sampleRate()->value()), "24000/1001");

    // The display window is described relative to the data window: it is 12 - 11 + 1 = 2 wide,
    // starts 11 - 10 = 1 to the right and 19 - 20 = -1, which is one line above.
    Analysis const shifted = analyse(frame(
        {{"channels", channels("ABGR")}, {"dataWindow", box(10, 20, 13, 21)}, {"displayWindow", box(11, 19, 12, 20)}},
        4));
    auto const& rgba = shifted.descriptor<RGBAEssenceDescriptor>();
    EXPECT_EQ(samplingOf(rgba), "A253 B253 G253 R253");
    // A fourth channel changes the coding label, here in the last byte but one.
    EXPECT_EQ(endOf(*rgba.pictureEssenceCoding()), "0d.04.01.02.02.03.04.02.00");
    EXPECT_EQ(rgba.displayWidth()->value(), 2u);
    EXPECT_EQ(rgba.displayXOffset()->value(), 1);
    EXPECT_EQ(rgba.displayYOffset()->value(), -1);
}

TEST(ACES, RefusesHeadersThatBreakTheStandard)
{
    // Drops the last of the 55 bytes, the null byte that closes the list. The row that keeps only
    // 40 bytes has two whole channels, 36 bytes, and 4 of the 18 bytes of the third.
    std::string const noTerminator = channels("BGR").second.substr(0, 3 * 18);
    // Each row spoils one attribute of an otherwise valid frame, so the failure can be put down to
    // that attribute.
    struct {
        // A name that frame() knows replaces its default, while one such as "empty" or "huge" adds
        // an attribute.
        std::string name;
        Attribute attribute;
        // A part of the expected message. From LEAST to MOST there are 2^32 columns, too many for
        // 32 bits. With MOST - 1 each side is 2^32 - 1, which still fits, and the window is
        // refused as too large instead. The rate 24/0 is reported in lowest terms, as 1/0.
        wchar_t const* failure;
    } const rows[] = {
        {"empty", {"string", ""}, L"shall be non-negative. Received size of '0'."},
        {"huge", {"blob", std::string(1 << 20, 0)}, L"Attribute is '1048576' bytes long."},
        {"short", {"v3f", "12345678"}, L"Attribute of type 'v3f' is 12, but received size of 8 instead."},
        {"letter", {"string", "x"}, L"Expected non-0 size of Attribute of type 'string'."},
        {"fraction", rational(1, 1LL << 31), L"TypeNotSupportedException: Type size exceeded"},
        {"channels", channels("BGR", exrIntegers({2, 0, 1, 1})),
            L"pixelType value shall be '1'. Unexpected value of '2'"},
        {"channels", channels("BGR", exrIntegers({1, 256, 1, 1})),
            L"pLinear value shall be '0'. Unexpected value of '256'"},
        {"channels", channels("BGR", exrIntegers({1, 0, 1, 2})), L"ySampling value shall be '1'"},
        {"channels", {"chlist", noTerminator}, L"Expected a null byte (0x00) terminating a chlist object."},
        {"channels", {"chlist", noTerminator.substr(0, 40)}, L"A channel does not fit"},
        {"channels", channels("GR"), L"Unexpected channel count of 2 in EXR frame."},
        {"channels", {}, L"channelList != nullptr: Required channels attribute was not found in EXR frame."},
        {"acesImageContainerFlag", {}, L"Required acesImageContainerFlag attribute was not found"},
        {"acesImageContainerFlag", {"int", exrIntegers({2})}, L"the value '1', but the value '2' was found"},
        {"chromaticities", real(1), L"Required chromaticities attribute was not found"},
        {"compression", {"compression", "\3"}, L"the value '0', but the value '3' was found"},
        {"lineOrder", {"lineOrder", "\2"}, L"the value '0' or '1', but the value '2' was found"},
        {"dataWindow", {"v2f", "12345678"},
            L"Received dataWindow attribute but it is not of type Box2i but v2f instead"},
        {"dataWindow", box(0, 5, 3, 5), L"dataWindow attribute: yMax = '5' and yMin = '5'."},
        {"dataWindow", box(LEAST, 0, MOST, 1), L"InvalidFormat: Type size exceeded"},
        {"dataWindow", box(LEAST, LEAST, MOST - 1, MOST - 1), L"The dataWindow of the EXR frame is too large."},
        {"displayWindow", box(0, 0, 4, 1), L"display width of '5' is larger than the computed stored width of '4'."},
        {"pixelAspectRatio", {}, L"m_pixelAspectRatio != nullptr: Required pixelAspectRatio attribute"},
        {"pixelAspectRatio", real(-1), L"gives no aspect ratio"},
        {"pixelAspectRatio", real(1e20f), L"gives no aspect ratio"},
        {"pixelAspectRatio", real(std::numeric_limits<float>::quiet_NaN()), L"gives no aspect ratio"},
        {"captureRate", {}, L"The edit rate needs to be set externally."},
        {"captureRate", rational(0, 1), L"The captureRate of 0/1 is no frame rate."},
        {"captureRate", rational(24, 0), L"The captureRate of 1/0 is no frame rate."},
        {"captureRate", rational(-24, 1), L"The captureRate of -24/1 is no frame rate."},
    };
    // Pieces of 4096 bytes hand over the attribute of 1 MiB in some 256 steps, where pieces of 7
    // bytes would need about 150,000.
    for (auto const& row : rows)
        EXPECT_THAT(failureOf([&] { analyse(frame({{row.name, row.attribute}}), 0, 4096); }), HasSubstr(row.failure));
    // 514 is 2 + 512, so a version is not judged by its low byte alone.
    EXPECT_THAT(failureOf([&] { analyse(frame({}, 3, 514)); }), HasSubstr(L"The value found in frame is 514 instead."));
}

TEST(ACES, RefusesAFrameThatDiffersFromTheOneBefore)
{
    // The first frame is the default one in each row, and only the frame behind it differs.
    struct {
        // Filler counts towards the size of the frame it follows. Six bytes of it after the second
        // frame alone are thus a change of size, just as one missing byte is.
        std::string second;
        // The numbers follow from the windows: box(0, 0, 4, 1) is 5 wide instead of 4, and a pixel
        // aspect ratio of 2 turns 2:1 into 4:1.
        wchar_t const* failure;
    } const rows[] = {
        {frame({{"dataWindow", box(0, 0, 4, 1)}}),
            L"Inconsistent StoredWidth received in bitstream, changed from 4 to 5."},
        {frame({{"pixelAspectRatio", real(2)}}), L"AspectRatio received in bitstream, changed from 2:1 to 4:1."},
        {frame({{"channels", channels("ABGR")}}, 4), L"changed from flag value 0 to 1."},
        {frame({{"captureRate", rational(25, 1)}}),
            L"of 24000/1001 which is different from the one present in the bitstream, of 25/1."},
        {frame() + "filler", L"OpenEXR frame has a different size than before."},
        {frame().substr(0, frame().size() - 1), L"OpenEXR frame has a different size than before."},
        {frame() + std::string(2 << 20, 0), L"Filler at the end of OpenEXR frame exceeds the maximum permitted value."},
    };
    for (auto const& row : rows)
        EXPECT_THAT(failureOf([&] { analyse(frame() + row.second, 0, 4096); }), HasSubstr(row.failure));
}

TEST(ACES, KeepsFillerAndHandsOutNoFrameThatIsCutShort)
{
    std::string const whole = frame();
    // Both frames have the same 6 bytes of filler, so their sizes agree and each unit includes its
    // filler.
    EXPECT_THAT(analyse(times(2, whole + "filler")).unitSizes(), ElementsAre(whole.size() + 6, whole.size() + 6));
    // Cuts the only frame at each possible length, from the empty stream to one byte short. The
    // analyzer must report that there is nothing to preload, not throw.
    for (std::size_t size = 0; size < whole.size(); ++size)
        EXPECT_FALSE(analyse(whole.substr(0, size)).preloaded) << size;
    // 30 bytes end within the first attribute of the second header. Such a rest is dropped
    // quietly, whereas a second frame that lacks only its last byte is refused in the test above.
    EXPECT_THAT(analyse(whole + whole.substr(0, 30)).unitSizes(), ElementsAre(whole.size()));
}

TEST(ACES, ThrowsForAnAttributeThatWouldSwallowTheLaterFrames)
{
    // The attribute claims 100,000 bytes, far more than the whole frame behind it has. Waiting for
    // them would use up that frame and end the stream without an error. The suffix s is needed
    // because the literal would otherwise stop at its first null byte.
    std::string const damaged = MAGIC + exrIntegers({2}) + "name\0type\0"s + exrIntegers({100'000});
    EXPECT_THAT(failureOf([&] { analyse(frame() + damaged + frame()); }),
        HasSubstr(L"InvalidFormat: The ACES stream is damaged at offset"));
}

TEST(ACES, TakesTheEditRateFromTheHostOrTheFirstFrame)
{
    // Without a captureRate the host's rate is used. If both are there they must agree, as the
    // next line shows.
    EXPECT_EQ(text(analyse(frame({{"captureRate", {}}}), 25).units[0].duration), "1/25");
    EXPECT_EQ(exceptionOf([] { analyse(frame(), 25); }), L"EditRateMismatch");

    // The host binds the metadata before the rate is known.
    ACESEssenceAnalyzer analyzer(inPieces(frame()));
    // The empty stream yields no units. This Analysis only lends its metadata and package to the
    // analyzer under test.
    Analysis const other = analyse("");
    ASSERT_TRUE(analyzer.setMetadata(*other.metadata, other.package, 1, 2));
    // Preloading reads the first frame, and only then can the sample rate be filled into the
    // metadata bound before.
    ASSERT_TRUE(analyzer.preload());
    EXPECT_EQ(text(other.descriptor().sampleRate()->value()), "24000/1001");
    // Once the first frame has settled the rate, the host can no longer set it.
    EXPECT_EQ(exceptionOf([&] { analyzer.editRate(25); }), L"InvalidState");
}

TEST(ACES, DecodesTheTimecode)
{
    // Each byte holds two decimal digits, so 0x10203023 reads as 10:20:30:23.
    Attribute const timeCode = {"timecode", exrIntegers({0x10'20'30'23, 0})};
    // An empty rate leaves the timecodeRate out of the frame.
    auto const atRate = [&](Attribute const& rate) {
        return analyse(frame({{"timeCode", timeCode}, {"timecodeRate", rate}})).units[0].timecode;
    };
    EXPECT_EQ(atRate({}).toString(false, false), L"10:20:30:23");
    // Without a timecodeRate the rate comes from the captureRate, and 24000/1001, about 23.98,
    // counts as 24.
    EXPECT_EQ(atRate({}).frameRate(), 24);
    EXPECT_EQ(atRate({"int", exrIntegers({30})}).frameRate(), 30);
    EXPECT_EQ(exceptionOf([&] { atRate({"int", exrIntegers({300})}); }), L"InvalidValue");
    EXPECT_FALSE(analyse(frame()).units[0].timecode.isDefined());
}

TEST(ACES, NamesItsWrapping)
{
    // The wrapping doesn't depend on the essence, so an empty stream will do.
    ACESEssenceAnalyzer analyzer(inPieces(""));
    EXPECT_EQ(analyzer.essenceElementType(), 0x12);
    analyzer.wrappingScheme(2);
    EXPECT_EQ(analyzer.essenceElementType(), 0x13);
    EXPECT_EQ(analyzer.universalLabel()[14], 2);
    // The setter accepts the value 3. The exception is expected only when the element type is
    // asked for.
    analyzer.wrappingScheme(3);
    EXPECT_EQ(exceptionOf([&] { analyzer.essenceElementType(); }), L"InvalidValue");
}

} // namespace
} // namespace Quorvel::GenericContainer::ACES
