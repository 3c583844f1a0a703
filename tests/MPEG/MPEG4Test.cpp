/*
 * Feeds recorded and hand-made MPEG-4 video streams to the analyzer and checks how it cuts, trims,
 * pads and describes them. Small builders write headers bit by bit and are joined to a stream, so
 * that a test can change one field and leave the rest valid. Most streams go through analyse(),
 * where an option may set up the analyzer, and come back as an Analysis with units, essence, index
 * flags and descriptor. The last two tests need header fields that the builders do not offer and
 * write their bits themselves.
 */
#include <Quorvel/GenericContainer/MPEG/MPEG4/MPEG4EssenceAnalyzer.h>

#include "Streams.h"

#include <Quorvel/Essence/MPEG/MPEG4/VideoObjectLayer.h>
#include <Quorvel/Essence/MPEG/MPEG4/VideoObjectPlane.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Support/Bits.h>
#include <Support/Failure.h>
#include <Support/Slices.h>

#include <gmock/gmock.h>

#include <functional>

namespace Quorvel::GenericContainer::MPEG::MPEG4 {
namespace {

using namespace Tests;
using namespace std::string_literals;
using Essence::MPEG::MPEG4::VideoObjectLayer;
using Essence::MPEG::MPEG4::VideoObjectPlane;
using Metadata::Structural::CDCIEssenceDescriptor;
using testing::ElementsAre;
using testing::HasSubstr;

using Analyzer = MPEG4EssenceAnalyzer;
using Options = std::function<void(Analyzer&)>;

std::string const SEQUENCE = startCode(0xB0) + "\x01";
// The s suffix keeps the leading zero byte, at which a plain C string would end. With its start
// code a group header takes 7 bytes, which the padding test counts on.
std::string const GROUP = startCode(0xB3) + "\x00\x10\x07"s;
std::string const SEQUENCE_END = startCode(0xB1);

/// A made-up layer header of the first version. Calling it gives its bytes.
struct Layer {
    unsigned int width = 352;
    unsigned int height = 288;
    unsigned int aspectRatioInfo = 1;
    unsigned int parWidth = 0, parHeight = 0;
    unsigned int resolution = 25;
    unsigned int incrementBits = 0, increment = 0;
    bool interlaced = false;

    std::string operator()() const
    {
        Bits bits;
        bits.append(startCode(0x20)).flag(false).u(8, 1).flag(false).u(4, aspectRatioInfo);
        if (aspectRatioInfo == 15)
            bits.u(8, parWidth).u(8, parHeight);
        // An incrementBits of 0 clears the fixed-rate flag and writes no increment. Otherwise it
        // must be the width that holds the times 0 to resolution - 1, such as 5 bits for 25 or 4
        // for 16, because a reader derives the width from the resolution.
        bits.flag(false).u(2, 0).u(1, 1).u(16, resolution).u(1, 1).flag(incrementBits != 0).u(incrementBits, increment);
        bits.u(1, 1).u(13, width).u(1, 1).u(13, height).u(1, 1).flag(interlaced);
        return bits.u(4, 0b1000).u(4, 0b1100).u(8, 0x7F).bytes(); // no OBMC, sprite or matrix; no further tools
    }
};

// The values 0 to 3 are written as the two bits of the coding type, so the order must stay.
enum Type { I, P, B, S };

std::string plane(Type type, std::size_t size = 16)
{
    // The six bits are an empty modulo_time_base, a marker and the start of the time. The 0xFF
    // bytes carry on with ones, so vop_coded is set whatever the width of the time, and no such
    // plane passes for a placeholder. `size` includes the 5 header bytes and must not be smaller,
    // or the unsigned subtraction wraps around.
    std::string const header = Bits().append(startCode(0xB6)).u(2, type).u(6, 0b011111).bytes();
    return header + std::string(size - header.size(), '\xFF');
}

/// Returns a plane without picture data, `time` ticks behind a full second.
std::string planeAt(unsigned int time, Type type, bool coded = true, unsigned int seconds = 0)
{
    Bits bits;
    // A field of `seconds` bits with the value 1 is empty for 0 and a single one for 1. Only these
    // two work: 2 would give 01, which reads as no second.
    bits.append(startCode(0xB6)).u(2, type).u(seconds, 1).flag(false); // modulo_time_base
    // Five bits suit a resolution of 25, so the time may be 0 to 24.
    return bits.u(1, 1).u(5, time).u(1, 1).flag(coded).u(16, 0x7FFF).bytes();
}

/// An encoder that packs a B-VOP behind the next P-VOP puts a placeholder where the P-VOP would stand.
std::string const PACKED = planeAt(0, I) + planeAt(2, P) + planeAt(1, B);
// Only the cleared vop_coded bit differs from the P-VOP in PACKED; the equal time, 2, tells it
// from a skipped picture.
std::string const PLACEHOLDER = planeAt(2, P, false);

std::string visualObject(unsigned int type, unsigned int colourCode)
{
    Bits bits;
    bits.append(startCode(0xB5)).flag(false).u(4, type).flag(true).u(3, 5).flag(false).flag(true);
    return bits.u(8, colourCode).u(8, colourCode).u(8, colourCode).u(5, 0b01111).bytes();
}

Analysis analyse(std::string const& stream, Options const& options = {})
{
    Analyzer analyzer(inPieces(stream), 0xE0);
    return analyseWith(analyzer, options);
}

void validating(Analyzer& analyzer) { analyzer.validate(true); }
void storingLittle(Analyzer& analyzer) { analyzer.storeAll(false); }
void withFixedHeaders(Analyzer& analyzer) { analyzer.decoderSonySpecificInfo(true); }

/// Returns the value of the descriptor's private item.
std::string itemOf(Analysis const& analysis)
{
    // The caller must know that the descriptor holds an item, since the first one is dereferenced
    // at once; another kind of element makes the cast throw std::bad_cast.
    auto const* const value =
        dynamic_cast<Metadata::SimpleElement const&>(**analysis.descriptor().invalidBegin()).value();
    return value ? std::string(value->rawBuffer(), value->rawBuffer() + value->serializedSize()) : "";
}

TEST(MPEG4, CutsAStreamIntoItsPlanesHoweverItArrives)
{
    std::string const stream = dataBytes(L"mpeg4-b-vops.m4v");
    // Slices of one byte split every start code, which must not change the result.
    for (std::size_t const pieceSize : {1, 7, 65536}) {
        Analyzer analyzer(inPieces(stream, pieceSize), 0xE0);
        analyzer.validate(true);
        Analysis const analysis(analyzer);
        ASSERT_EQ(analysis.units.size(), 25u);
        EXPECT_TRUE(analysis.essence() == stream);
        EXPECT_EQ(analysis.duration(), 25);
        auto flags = analysis.indexFlags();
        flags.resize(5);
        EXPECT_THAT(flags, ElementsAre(0x80, 0x20, 0x30, 0x30, 0x20));
        auto const& descriptor = analysis.descriptor<CDCIEssenceDescriptor>();
        EXPECT_EQ(rasterOf(descriptor), "48x32, 3/2, layout 0, lines 23 336, signal -, field -");
        EXPECT_EQ(endOf(*descriptor.essenceContainer()), "01.0d.01.03.01.02.04.60.01");
        EXPECT_EQ(endOf(*descriptor.pictureEssenceCoding()), "03.04.01.02.02.01.20.02.03");
    }
}

TEST(MPEG4, GoesOnBehindASpritePlane)
{
    EXPECT_THAT(
        analyse(SEQUENCE + Layer{}() + plane(I) + plane(S) + plane(P)).indexFlags(), ElementsAre(0x80, 0x20, 0x20));
}

TEST(MPEG4, CountsNoPlaceholderOfPackedBPlanesAsAPicture)
{
    // The last P-VOP of the start has the time 2. A plane is dropped only if it is not coded and
    // repeats that time; time 3, or time 2 a second later, is a skipped picture, which is kept and
    // makes the duration 4. The cut header breaks off after 4 of the 5 time bits and adds nothing.
    std::string const start = SEQUENCE + Layer{}() + PACKED;
    struct {
        char const* name;
        std::string rest;
        std::string kept;
    } const cases[] = {
        {"a placeholder", PLACEHOLDER + planeAt(3, P), planeAt(3, P)},
        {"a placeholder at the end", PLACEHOLDER, ""},
        {"a skipped picture", planeAt(3, P, false), planeAt(3, P, false)},
        {"a skipped picture a second later", planeAt(2, P, false, 1), planeAt(2, P, false, 1)},
        {"a coded picture", planeAt(2, P), planeAt(2, P)},
        {"a cut header", PLACEHOLDER.substr(0, 5), ""},
    };
    for (auto const& row : cases) {
        SCOPED_TRACE(row.name);
        Analysis const analysis = analyse(start + row.rest);
        EXPECT_EQ(analysis.essence(), start + row.kept);
        EXPECT_EQ(analysis.duration(), row.kept.empty() ? 3 : 4);
        // The dropped bytes are counted to the unit in front of them, here the B-VOP; those of the
        // cut header are not.
        EXPECT_EQ(analysis.units[2].skippedByteCount, row.rest.starts_with(PLACEHOLDER) ? PLACEHOLDER.size() : 0);
    }
}

TEST(MPEG4, DescribesRateAndGeometry)
{
    // The rate is resolution over increment: 5994 / 100 = 59.94 becomes 60000/1001. Without a
    // usable increment the resolution counts alone, and 2397 or 30000 are matched to a usual rate.
    // The picture ratio is size times pixel ratio: 720 * 16 / (576 * 15) = 4/3. A pixel height of
    // 0 is treated like square pixels, 352 / 288 = 11/9.
    struct {
        Layer layer;
        char const* rate;
        // Interlaced pictures are described by field, so 576 lines become 288, while the ratio
        // still rests on 576. A row gives only the part of the raster it cares about.
        char const* raster;
    } const cases[] = {
        {{.aspectRatioInfo = 4}, "25/1", "352x288, 16/9, layout 0, lines 23 336"},
        {{.height = 240, .aspectRatioInfo = 3, .resolution = 30000}, "30000/1001",
            "352x240, 4/3, layout 0, lines 23 286"},
        {{.resolution = 2397}, "24000/1001", "352x288, 11/9, layout 0, lines 23 286"},
        {{.incrementBits = 5, .increment = 2}, "25/2", "352x288, 11/9, layout 0, lines 23 336"},
        {{.incrementBits = 5, .increment = 0}, "25/1", "352x288"},
        {{.resolution = 5994, .incrementBits = 13, .increment = 100}, "60000/1001", "352x288"},
        {{.resolution = 30000, .incrementBits = 15, .increment = 1000}, "30/1", "352x288"},
        {{.resolution = 16, .incrementBits = 4, .increment = 1}, "16/1", "352x288"},
        {{.width = 720, .height = 576, .aspectRatioInfo = 15, .parWidth = 16, .parHeight = 15, .interlaced = true},
            "25/1", "720x288, 4/3, layout 1"},
        {{.aspectRatioInfo = 15, .parWidth = 16, .parHeight = 0}, "25/1", "352x288, 11/9"},
    };
    for (auto const& row : cases) {
        // The layer comes twice under validation, so an equal header must not count as a change.
        Analysis const analysis = analyse(SEQUENCE + times(2, row.layer() + plane(I)), validating);
        EXPECT_EQ(text(analysis.descriptor().sampleRate()->value()), row.rate);
        EXPECT_THAT(rasterOf(analysis.descriptor<CDCIEssenceDescriptor>()), testing::StartsWith(row.raster));
    }
}

TEST(MPEG4, DescribesColourAsBT709UnlessTheStreamSaysOtherwise)
{
    auto const colourWith = [](std::string const& object) {
        return colourOf(analyse(SEQUENCE + object + Layer{}() + plane(I)).descriptor<CDCIEssenceDescriptor>());
    };
    // The default applies only if there is no visual object. Codes of 0 are a statement of the
    // stream and leave the three values unset.
    EXPECT_EQ(colourWith(""), "transfer 2, equations 2, primaries 3");
    EXPECT_EQ(colourWith(visualObject(1, 5)), "transfer 1, equations 1, primaries 2");
    EXPECT_EQ(colourWith(visualObject(1, 0)), "transfer -, equations -, primaries -");
}

TEST(MPEG4, NeverLosesALayerHeaderThatTheDescriptorLacks)
{
    std::string const layer = Layer{}();
    std::string const other = Layer{.width = 320}();
    std::string const headers = SEQUENCE + visualObject(1, 1) + startCode(0x00);
    std::string const comment = startCode(0xB2) + "text";

    // The layer moves into the item, so its repetition can go from the essence as well. The layer
    // with a width of 320 is in no item and has to stay, or the pictures behind it would lose
    // their header.
    Analysis const analysis =
        analyse(headers + layer + comment + GROUP + plane(I) + layer + plane(I) + other + plane(I), storingLittle);
    EXPECT_EQ(analysis.essence(), GROUP + plane(I) + plane(I) + other + plane(I));
    EXPECT_EQ(itemOf(analysis), startCode(0x04) + layer);

    // Everything up to the next start code belongs to the layer, here 80 bytes. That is too long
    // for the item, so the layer stays in the essence.
    std::string const withMatrices = layer + std::string(80 - layer.size(), 'm');
    Analysis const large = analyse(headers + withMatrices + plane(I), storingLittle);
    EXPECT_EQ(large.essence(), withMatrices + plane(I));
    EXPECT_EQ(itemOf(large), "");
}

TEST(MPEG4, PadsEveryGroupButTheLast)
{
    std::string const start = SEQUENCE + Layer{}();
    std::string const stream = start + GROUP + plane(I, 30'000) + plane(P, 20'000) + GROUP + plane(I, 300'000) + GROUP +
                               plane(I, 100) + SEQUENCE_END;
    Analysis const analysis = analyse(stream, [](Analyzer& analyzer) { analyzer.paddGOVs(250'000); });
    // The stream's headers count towards the first group. Its P plane unit therefore takes 250'000
    // - first bytes, 20'000 of picture and the rest padding. The second group has 7 + 300'000
    // bytes and is over the size already; the last has 7 + 100 + 4 with the end code and stays as
    // it is.
    std::size_t const first = start.size() + GROUP.size() + 30'000;
    EXPECT_THAT(analysis.unitSizes(), ElementsAre(first, 250'000 - first, 300'007, 111));
    EXPECT_TRUE(bytesOf(analysis.units[1].data).substr(20'000) == std::string(230'000 - first, '\x7F'));

    std::string const group = GROUP + PACKED;
    auto const padded = [](std::string bytes) { return bytes.append(100 - bytes.size(), '\x7F'); };
    // Placeholders do not count: the 100 bytes are made up of the kept planes and padding.
    Analysis const packed =
        analyse(start + times(3, group + PLACEHOLDER), [](Analyzer& analyzer) { analyzer.paddGOVs(100); });
    EXPECT_EQ(packed.essence(), padded(start + group) + padded(group) + group);
}

TEST(MPEG4, PreparesAStreamForDecodersWithFixedHeaders)
{
    std::string const layer = Layer{.height = 280, .aspectRatioInfo = 4}();
    std::string const stream = times(2, layer + plane(I) + plane(P));
    EXPECT_FALSE(analyse(stream).preloaded);

    Analysis const analysis = analyse(stream, withFixedHeaders);
    std::string const group = GROUP + plane(I) + plane(P);
    EXPECT_TRUE(analysis.essence() == group + std::string(76'800 - group.size(), '\x7F') + group);
    EXPECT_THAT(rasterOf(analysis.descriptor<CDCIEssenceDescriptor>()), testing::StartsWith("352x288, 16/9"));
    EXPECT_EQ(itemOf(analysis), startCode(0x04) + startCode(0x20) + "\x05\x10\x40\x06\x68\x58\x21\x20\xa3\x1f");
}

TEST(MPEG4, EndsQuietlyOrThrows)
{
    std::string const good = SEQUENCE + Layer{}() + plane(I);
    // A new rate ends the analysis even without validation, which leaves 1 unit; the other changes
    // then pass and give 2. With validation each of them throws.
    struct {
        std::string rest;
        std::size_t unitsWithoutValidation;
        wchar_t const* failureWithValidation;
    } const changes[] = {
        {Layer{.resolution = 30000}() + plane(I), 1, L"from '25/1' to '30000/1001'."},
        {Layer{.width = 320}() + plane(I), 2, L"It was '352' and changed to '320' for frame 1."},
        {Layer{.height = 240}() + plane(I), 2, L"stored height information has changed."},
        {Layer{.interlaced = true}() + plane(I), 2, L"Bitstream interlaced information has changed."},
    };
    for (auto const& row : changes) {
        EXPECT_EQ(analyse(good + row.rest).units.size(), row.unitsWithoutValidation) << row.failureWithValidation;
        EXPECT_THAT(failureOf([&] { analyse(good + row.rest, validating); }), HasSubstr(row.failureWithValidation));
    }

    // Behind an end code new headers are needed, so the second sequence gives a unit and the bare
    // plane does not. The unexpected start code and the cut layer header below end the analysis
    // without a failure, whereas the last two streams throw even without validation.
    EXPECT_EQ(analyse(good + SEQUENCE_END + good + SEQUENCE_END + plane(I)).units.size(), 2u);
    EXPECT_EQ(analyse(good + GROUP + startCode(0xC3) + plane(I)).units.size(), 1u);
    EXPECT_EQ(analyse(good + Layer{}().substr(0, 8)).units.size(), 1u);
    EXPECT_EQ(exceptionOf([] { analyse(SEQUENCE + Layer{.resolution = 0}() + plane(I)); }), L"InvalidFormat");
    EXPECT_EQ(failureOf([] { analyse(SEQUENCE + visualObject(3, 1)); }),
        L"InvalidFormat: Trying to load unsupported Visual Object : mesh ID");
}

TEST(MPEG4Headers, FollowTheSyntaxOfTheSecondVersion)
{
    Bits bits;
    bits.append(startCode(0x20)).flag(true).u(8, 4).flag(true).u(4, 2).u(3, 1).u(4, 1);  // type, version 2, aspect
    bits.flag(true).u(2, 1).flag(true).flag(true).u(64, ~0ull).u(15, 0x7FFF);            // control and VBV parameters
    bits.u(2, 3).u(4, 0).u(1, 1).u(16, 25).u(1, 1).flag(false).flag(true).flag(true);    // grayscale, rate, interlaced
    bits.u(2, 2).u(6, 3).u(2, 3).flag(false).flag(true);                                 // GMC, no shape-adaptive DCT
    bits.flag(true).u(4, 7).u(4, 10).u(3, 0).flag(false);                                // 10 bits, no matrices
    bits.flag(true).flag(true).flag(true).u(2, 3).flag(true).u(3, 0).flag(true).align(); // tools, with NEWPRED
    std::size_t const layerSize = bits.bytes().size();
    // The plane depends on the layer: a resolution of 25 gives 5 bits of time, and NEWPRED
    // identifiers take 3 more, hence 8 bits for 200 and 199. The two ones of 110 are two seconds.
    bits.append(startCode(0xB6)).u(2, S).u(3, 0b110).u(1, 1).u(5, 17).u(1, 1).flag(true);  // time, coded
    bits.u(8, 200).flag(true).u(8, 199).u(1, 1).flag(true);                                // identifiers, rounding
    // A size has 13 bits and a marker: 64 << 1 | 1 = 129 is the width 64 with its marker behind
    // it.
    bits.u(14, 64 << 1 | 1).u(14, 48 << 1 | 1).u(28, ~0u).flag(false).flag(true).u(8, 99); // shape
    bits.u(3, 5).flag(true).flag(false);

    // Slices of 3 bytes let fields cross slice borders. The layer must be loaded first, since
    // vop.load() takes from it which fields exist and how wide they are.
    DataIO::BitSliceReader reader(inPieces(bits.bytes(), 3));
    VideoObjectLayer layer;
    layer.load(reader);
    EXPECT_EQ(layer.bytes.size(), layerSize);
    EXPECT_EQ(layer.bits_per_pixel, 10);
    EXPECT_TRUE(layer.newpred_enable && layer.reduced_resolution_vop_enable);
    VideoObjectPlane vop;
    vop.load(reader, layer);
    EXPECT_EQ(vop.modulo_time_base, 2);
    EXPECT_EQ(vop.vop_id_for_prediction, 199);
    EXPECT_EQ(vop.vop_height, 48);
    EXPECT_EQ(vop.intra_dc_vlc_thr, 5);
    EXPECT_TRUE(vop.top_field_first && reader.endOfStream());
}

TEST(MPEG4Headers, ReadFineGranularityLayersWithoutMatrices)
{
    // Both layers are equal but for the matrix flag: the clear one is read, the set one makes the
    // analysis throw.
    auto const layerWith = [](bool matrix) {
        Bits bits;
        bits.append(startCode(0x20)).flag(false).u(8, 0x12).u(2, 3).u(3, 1).u(4, 1).flag(false); // FGS and FGST
        bits.u(1, 1).u(16, 30).u(1, 1).flag(false).u(1, 1).u(14, 176 << 1 | 1).u(14, 144 << 1 | 1).flag(false);
        return bits.u(4, 1).flag(false).flag(true).flag(matrix).u(2, 3).bytes(); // frequency weighting of FGST
    };
    EXPECT_THAT(rasterOf(analyse(SEQUENCE + layerWith(false) + plane(I)).descriptor<CDCIEssenceDescriptor>()),
        testing::StartsWith("176x144"));
    EXPECT_EQ(failureOf([&] { analyse(SEQUENCE + layerWith(true) + plane(I)); }), L"Assertion: To implement");
}

} // namespace
} // namespace Quorvel::GenericContainer::MPEG::MPEG4
