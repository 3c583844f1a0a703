/*
 * Runs real, freshly encoded and hand-built JPEG 2000 codestreams through the essence analyzer and
 * checks how it cuts them into units, counts and labels them, describes the pictures and refuses
 * damage. Nearly everything goes through analyse(), which configures a new analyzer and collects
 * its units, essence and descriptor, so the tests share no state but constants. Descriptors are
 * turned into short texts, which lets one table row check many properties at once. Trouble at the
 * very start shows as a stream that is not preloaded, while damage behind a good codestream
 * throws.
 */
#include <Quorvel/GenericContainer/JPEG2000/JPEG2000EssenceAnalyzer.h>

#include "Codestreams.h"

#include <Quorvel/Metadata/Structural/JPEG2000PictureSubDescriptor.h>
#include <Quorvel/Metadata/Structural/RGBAEssenceDescriptor.h>
#include <Support/Analysis.h>
#include <Support/Essence.h>
#include <Support/Failure.h>

#include <gmock/gmock.h>

namespace Quorvel::GenericContainer::JPEG2000 {
namespace {

using namespace Tests;
using namespace Tests::JPEG2000;
using namespace Metadata::Structural;
using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using Analyzer = JPEG2000EssenceAnalyzer;

// A test names just the settings that differ. By default nothing is validated and no byte may be
// skipped between codestreams.
struct Options {
    Analyzer::WrappingScheme scheme = Analyzer::FRAME_WRAPPING;
    Analyzer::ColorSpace colorSpace = Analyzer::YCBCR;
    bool validate = false;
    unsigned long long maximumToSkip = 0;
    std::size_t pieceSize = 4096;
};

// In this scheme two codestreams, one for each field, make one unit.
constexpr Options TWO_FIELDS{.scheme = Analyzer::INTERLACED_FRAME_PER_PACKET};
// JPEG 2000 stores the depth less one, so 11 means 12 bits. The two ones are the horizontal and
// vertical subsampling.
std::vector<ImageTileSize::Components> const THREE_OF_12_BITS(3, {11, 1, 1});

Analysis analyse(std::string const& stream, Options const& options = {})
{
    Analyzer analyzer(inPieces(stream, options.pieceSize), 25, options.scheme, options.colorSpace, false);
    // Validation and the skipping limit have to be set before Analysis works through the stream.
    analyzer.validate(options.validate);
    analyzer.maximumToSkip(options.maximumToSkip);
    return Analysis(analyzer);
}

GenericPictureEssenceDescriptor const& descriptorOf(Analysis const& analysis)
{
    return analysis.descriptor<GenericPictureEssenceDescriptor>();
}

TEST(JPEG2000, CutsAndDescribesARealStreamWhateverThePieces)
{
    std::string const stream = dataBytes(L"two-tiles.j2c");
    Analysis const analysis = analyse(stream);
    EXPECT_TRUE(analysis.essence() == stream);
    EXPECT_EQ(analysis.duration(), 4);
    // Pieces of 1 and 3 bytes split the two-byte markers and the length fields, so the analyzer
    // has to carry its state from piece to piece.
    for (std::size_t const pieceSize : {1, 3, 100})
        EXPECT_EQ(analyse(stream, {.pieceSize = pieceSize}).unitSizes(), analysis.unitSizes());

    EXPECT_EQ(rasterOf(descriptorOf(analysis)), "48x32, 3/2, layout 0, lines 0 0, signal 0, field -");
    EXPECT_EQ(samplingOf(descriptorOf(analysis)), "8 bits, subsampling 2 1, siting -");
    // Casting to a reference throws if the sub-descriptor has another type, which ends the test
    // instead of reading wrong values.
    auto const& sub = dynamic_cast<JPEG2000PictureSubDescriptor&>(*analysis.descriptor().linkedSubDescriptor(0));
    EXPECT_EQ(sub.rsiz()->value(), 0);
    std::vector<std::uint32_t> grid;
    for (auto const* const value :
        {sub.xsiz(), sub.ysiz(), sub.xOsiz(), sub.yOsiz(), sub.xTsiz(), sub.yTsiz(), sub.xTOsiz(), sub.yTOsiz()})
        grid.push_back(value->value());
    // The image is 48 wide and the tiles are 32 wide and 256 high, which gives two tiles side by
    // side and one row of them.
    EXPECT_THAT(grid, ElementsAre(48, 32, 0, 0, 32, 256, 0, 0));
    EXPECT_EQ(sub.csiz()->value(), 3);
    // The index counts from zero, so this is the last of three components. Its 2 agrees with the
    // horizontal subsampling reported above.
    EXPECT_EQ(sub.j2KPictureComponent(2)->xRSizi(), 2);
    EXPECT_EQ(sub.codingStyleDefault()->sGcod(), 0x00'0001'00u); // LRCP, one layer, no component transform
    EXPECT_EQ(sub.quantisationDefault()->sqcd(), 0x22);
}

TEST(JPEG2000, IsNotDeceivedByBytesThatLookLikeEOC)
{
    std::string const eoc = marker(EOC);
    // Each row puts the two bytes of EOC where they are mere content, so the analyzer must go by
    // lengths and not search for the marker. In the third row sot(20) counts 12 bytes of SOT, 6 of
    // PLT and 2 of SOD. A length of 0 in the fourth lets the tile-part run up to the real EOC.
    // "data" is a literal of its own there, since its first letters would otherwise extend the
    // hexadecimal escape.
    std::pair<char const*, std::string> const rows[] = {
        {"in a comment", segment(COM, "\0\1"s + eoc) + tilePart("data")},
        {"in a tile-part", tilePart(eoc + "data")},
        {"behind an empty tile-part", tilePart("") + sot(20) + segment(PLT, eoc) + marker(SOD)},
        {"as a packet number", sot(0) + marker(SOD) + segment(SOP, eoc) +
                                   "\xFF\x7F"
                                   "data" +
                                   marker(EPH)},
    };
    for (auto const& [label, rest] : rows) {
        std::string const one = codestream({}, rest);
        EXPECT_THAT(analyse(one + one, {.pieceSize = 3}).unitSizes(), ElementsAre(one.size(), one.size())) << label;
        // Four codestreams make two units here, each twice as long as one codestream.
        EXPECT_THAT(analyse(times(4, one), TWO_FIELDS).unitSizes(), ElementsAre(2 * one.size(), 2 * one.size()))
            << label;
    }
}

TEST(JPEG2000, TakesAnyAmountOfCodedDataWithoutALength)
{
    // A tile-part length of 0 says that the data lasts until EOC, so the analyzer has to look
    // through it for the end.
    auto const withData = [](std::string const& data) { return codestream({}, sot(0) + marker(SOD) + data); };
    // This is 17 MiB with an FF byte at the start of every 1024 bytes. FF followed by 0 is no
    // marker and must not end the data.
    std::string const coded = times(17 << 10, "\xFF" + std::string(1023, 0));
    EXPECT_EQ(analyse(withData(coded) + codestream(), {.pieceSize = 1 << 20}).units.size(), 2u);
    // As many bytes as above, but without a single FF among the coded data, are not accepted. The
    // total amount is thus not what decides.
    EXPECT_FALSE(analyse(withData(std::string(17 << 20, 0)) + codestream(), {.pieceSize = 1 << 20}).preloaded);
}

TEST(JPEG2000, ThrowsForDamageThatWouldLoseFrames)
{
    std::string const good = codestream();
    // Several lengths are made to end at a plausible place in the following codestream. 12 + 2
    // counts the SOT segment and the EOC behind it; adding the offset of CODING_STYLE ends the
    // tile-part just where a real marker stands. The TLM row counts its own length field and that
    // EOC, 2 + 2, and ends four bytes before the end of the next codestream. In "\0\6ab" a length
    // of 6 promises four bytes after the length field, but two are there.
    std::pair<char const*, std::string> const rows[] = {
        {"padding", "\0"s},
        {"no SIZ", marker(SOC) + CODING_STYLE + tilePart("") + marker(EOC)},
        {"nothing but SOC", marker(SOC) + std::string(5000, 0)},
        {"no EOC", good.substr(0, good.size() - 2)},
        {"a length beyond the end of the stream", codestream({}, sot(1 << 30))},
        {"a length that ends in the next header", codestream({}, sot(12 + 2 + good.find(CODING_STYLE)))},
        {"a CRG segment beyond the end of the stream", codestream({}, marker(CRG) + "\x7F\x02")},
        {"a length that ends in the next coded data", codestream({}, sot(12 + 2 + good.size() - 4))},
        {"a TLM segment that ends there", codestream({}, marker(TLM) + Bits().u(16, 2 + 2 + good.size() - 4).bytes())},
        {"a TLM segment without its last two bytes", marker(SOC) + siz() + marker(TLM) + "\0\6ab"s},
        {"a last tile-part that is cut", marker(SOC) + siz() + sot(0) + marker(SOD) + "data"},
        {"nothing but a main header", marker(SOC) + siz()},
        {"no marker behind the main header", marker(SOC) + siz() + std::string(5000, 0)},
    };
    for (auto const& row : rows) {
        // Good codestreams follow the damage so that it is not taken for harmless bytes at the
        // end, and so that there are frames to lose.
        std::string const rest = row.second + good + good;
        EXPECT_THAT(failureOf([&] { analyse(good + rest); }), HasSubstr(L"InvalidFormat: The JPEG 2000")) << row.first;
        // Three good fields make one whole frame and the first half of another, so here the damage
        // strikes where a second field is due.
        EXPECT_EQ(exceptionOf([&] { analyse(times(3, good) + rest, TWO_FIELDS); }), L"InvalidFormat") << row.first;
        EXPECT_FALSE(analyse(rest).preloaded) << row.first;
    }
    // The message must point to the stray byte itself, whose offset equals the length of the first
    // codestream.
    EXPECT_THAT(failureOf([&] { analyse(good + '\0' + good); }), HasSubstr(L"offset " + std::to_wstring(good.size())));
}

TEST(JPEG2000, RefusesAnotherImageSizeWithValidation)
{
    std::string const stream = codestream() + codestream({.height = 96});
    // Without validation the change of size is accepted and both codestreams become units.
    EXPECT_EQ(analyse(stream).units.size(), 2u);
    EXPECT_THAT(failureOf([&] { analyse(stream, {.validate = true}); }),
        HasSubstr(L"The JPEG 2000 image size changes from 64x48 to 64x96 at offset"));
}

TEST(JPEG2000, EndsQuietlyAtTrailingBytesAndSkipsWhatItMay)
{
    std::string const good = codestream();
    // The endings are shorter than a marker, as long as one, and longer.
    for (std::string const end : {"1", "12", "trailing bytes"})
        EXPECT_EQ(analyse(good + end).essence(), good) << end;

    // The filler consists of FF bytes, and SOC begins with FF as well, so skipping has to stop at
    // exactly the right one. Three bytes are just as many as the limit allows; the unit behind
    // them records their number.
    Analysis const padded = analyse(good + "\xFF\xFF\xFF" + good, {.maximumToSkip = 3});
    EXPECT_EQ(padded.essence(), good + good);
    EXPECT_EQ(padded.units.at(1).skippedByteCount, 3u);
}

TEST(JPEG2000, HandsOutNoCodestreamThatIsCutShort)
{
    // The first tile-part states its length and the second has none, so the cuts below fall into
    // both kinds.
    std::string const whole = codestream({}, tilePart("first") + sot(0) + marker(SOD) + "second");
    for (std::size_t size = 0; size < whole.size(); ++size) {
        // A cut codestream behind a whole one is dropped without an exception. Alone, it leaves
        // nothing to preload. Size 0 covers the whole codestream with nothing behind it and the
        // empty stream.
        EXPECT_EQ(analyse(whole + whole.substr(0, size)).essence(), whole) << size;
        EXPECT_FALSE(analyse(whole.substr(0, size)).preloaded) << size;
    }
}

TEST(JPEG2000, CountsAndTimesFieldsByTheWrappingScheme)
{
    std::string const stream = times(4, codestream({.width = 1920, .height = 540}));
    // The same 540 lines count as a whole picture, 1920 to 540 or 32/9, or as one field of 1080
    // lines, which gives 16/9.
    char const* const frames = "1920x540, 32/9, layout 0, lines 0 0, signal 0, field -";
    char const* const fields = "1920x540, 16/9, layout 1, lines 21 584, signal 4, field 1";
    // Schemes 3 and 5 make each field a unit of 1/50 second, and four of them count as a duration
    // of 2. Scheme 4 puts two fields into one unit, so there are two units of 1/25. The other
    // schemes take every codestream for a frame. The last byte but one of the label repeats the
    // number of the scheme.
    struct {
        std::uint32_t scheme;
        char const* label;
        char const* timing;
        char const* raster;
    } const rows[] = {
        {1, "07.0d.01.03.01.02.0c.01.00", "4 units of 1/25 make 4 at 25/1", frames},
        {2, "07.0d.01.03.01.02.0c.02.00", "4 units of 1/25 make 4 at 25/1", frames},
        {3, "0d.0d.01.03.01.02.0c.03.00", "4 units of 1/50 make 2 at 50/1", fields},
        {4, "0d.0d.01.03.01.02.0c.04.00", "2 units of 1/25 make 2 at 25/1", fields},
        {5, "0d.0d.01.03.01.02.0c.05.00", "4 units of 1/50 make 2 at 50/1", fields},
        {6, "0d.0d.01.03.01.02.0c.06.00", "4 units of 1/25 make 4 at 25/1", frames},
        {7, "07.0d.01.03.01.02.0c.07.00", "4 units of 1/25 make 4 at 25/1", frames},
    };
    for (auto const& row : rows) {
        Analyzer analyzer(inPieces(stream), 25, Analyzer::WrappingScheme{row.scheme}, Analyzer::YCBCR, false);
        EXPECT_EQ(analyzer.essenceElementType(), row.scheme == 2 ? 9 : 8);
        // The count passed in comes back for scheme 7 alone; scheme 4 reports its two fields and
        // the others a single element.
        EXPECT_EQ(analyzer.essenceElementCount(9), row.scheme == 7 ? 9 : row.scheme == 4 ? 2 : 1);
        Analysis const analysis(analyzer);
        EXPECT_EQ(endOf(analyzer.universalLabel()), row.label);
        EXPECT_EQ(std::to_string(analysis.units.size()) + " units of " + text(analysis.units[0].duration) + " make " +
                      std::to_string(analysis.duration()) + " at " + text(analysis.descriptor().sampleRate()->value()),
            row.timing)
            << row.label;
        EXPECT_EQ(rasterOf(descriptorOf(analysis)), row.raster) << row.label;
    }

    // Built with a frame layout instead of a scheme, the analyzer also counts two codestreams as
    // one frame, but byte 14 of the label, which held the scheme in the table, is 1.
    Analyzer byLayout(inPieces(stream), 25, FrameLayoutModes::SeparateFields, Analyzer::YCBCR, false);
    EXPECT_EQ(Analysis(byLayout).duration(), 2);
    EXPECT_EQ(byLayout.universalLabel()[14], 1);
    // Three codestreams leave the last field without a partner, which is an error in both schemes.
    for (auto const scheme : {Analyzer::INTERLACED_FIELD_PER_PACKET, Analyzer::INTERLACED_FRAME_PER_PACKET})
        EXPECT_THAT(failureOf([&] { analyse(times(3, codestream()), {.scheme = scheme}); }),
            HasSubstr(L"Second field is missing at the end of stream."));
}

TEST(JPEG2000, DescribesTheRaster)
{
    // The aspect ratio is not simply width by height: 720x592 is described as 4/3. For 2048x1080
    // the two agree, as both numbers divided by 8 give 256/135.
    std::pair<Image, char const*> const rows[] = {
        {{.width = 720, .height = 592}, "720x592, 4/3, layout 0, lines 45 0, signal 2, field -"},
        {{.width = 1280, .height = 720}, "1280x720, 16/9, layout 0, lines 26 0, signal 5, field -"},
        {{.rSiz = 3, .width = 2048, .height = 1080}, "2048x1080, 256/135, layout 0, lines 42 0, signal 7, field -"},
    };
    for (auto const& [image, raster] : rows)
        EXPECT_EQ(rasterOf(descriptorOf(analyse(codestream(image)))), raster);
    // Extreme dimensions must end in the analyzer's own exception and not in a descriptor.
    EXPECT_EQ(exceptionOf([] { analyse(codestream({.width = 0xFFFFFFFF, .height = 1})); }), L"InvalidFormat");
}

TEST(JPEG2000, DescribesTheComponents)
{
    // Writes a CRG segment that leaves the first component in place and moves the other two.
    // Offsets are in 1/65536 of a component's own sample distance, so 0x4000 is a quarter; with a
    // horizontal subsampling of 2 that makes half a luma sample.
    auto const shiftedBy = [](int x, int y) {
        return segment(CRG, Bits().u(32, 0).u(16, x).u(16, y).u(16, x).u(16, y).bytes()) + tilePart("");
    };
    // In the depth byte the top bit marks signed samples and the rest is the depth less one, so
    // 0x89 means 10 bits. Without a CRG segment no siting is set, while an offset that fits none
    // of the known positions gives 255. The 4 in front of {15, 1, 1} is a number of equal
    // components.
    struct {
        std::string stream;
        Analyzer::ColorSpace colorSpace;
        char const* sampling;
    } const rows[] = {
        {codestream({.components = {{0x89, 1, 1}}}), Analyzer::YCBCR, "10 bits, subsampling 0 -, siting -"},
        {codestream({.components = {{7, 1, 1}, {7, 2, 2}, {7, 2, 2}}}), Analyzer::YCBCR,
            "8 bits, subsampling 2 2, siting -"},
        {codestream({}, shiftedBy(0, 0)), Analyzer::YCBCR, "8 bits, subsampling 2 1, siting 0"},
        {codestream({}, shiftedBy(0x4000, 0)), Analyzer::YCBCR, "8 bits, subsampling 2 1, siting 1"},
        {codestream({}, shiftedBy(0, 0x4000)), Analyzer::YCBCR, "8 bits, subsampling 2 1, siting 6"},
        {codestream({}, shiftedBy(0x4000, 0x4000)), Analyzer::YCBCR, "8 bits, subsampling 2 1, siting 3"},
        {codestream({}, shiftedBy(1, 0)), Analyzer::YCBCR, "8 bits, subsampling 2 1, siting 255"},
        {codestream({.components = {4, {15, 1, 1}}}), Analyzer::RGB, "R16 G16 B16 A16"},
        {codestream({.components = THREE_OF_12_BITS}), Analyzer::XYZ, "X12 Y12 Z12"},
    };
    for (auto const& row : rows)
        EXPECT_EQ(samplingOf(descriptorOf(analyse(row.stream, {.colorSpace = row.colorSpace}))), row.sampling);
}

TEST(JPEG2000, NamesTheProfile)
{
    auto const codingOf = [](int rSiz) {
        return endOf(*descriptorOf(analyse(codestream({.rSiz = rSiz}))).pictureEssenceCoding());
    };
    // Some values share a label: 0x0110 and 0x0A00 are described like 0, and 0x020F like 2.
    std::pair<int, char const*> const rows[] = {
        {0, "07.04.01.02.02.03.01.01.00"},
        {2, "0a.04.01.02.02.03.01.01.7f"},
        {5, "09.04.01.02.02.03.01.01.03"},
        {4, "09.04.01.02.02.03.01.01.04"},
        {0x0105, "0d.04.01.02.02.03.01.01.00"},
        {0x0110, "07.04.01.02.02.03.01.01.00"},
        {0x020F, "0a.04.01.02.02.03.01.01.7f"},
        {0x0412, "0d.04.01.02.02.03.01.02.05"},
        {0x099B, "0d.04.01.02.02.03.01.07.3b"},
        {0x0A00, "07.04.01.02.02.03.01.01.00"},
    };
    for (auto const& [rSiz, coding] : rows)
        EXPECT_EQ(codingOf(rSiz), coding) << rSiz;
    // The lowest four bits hold the main level and the next four the sub-level: 0x040C has main
    // level 12, and 0x0423 has main level 3 with sub-level 2.
    EXPECT_EQ(failureOf([&] { codingOf(0x040C); }), L"InvalidFormat: Unexpected MainLevel '12' for IMF profile.");
    EXPECT_EQ(failureOf([&] { codingOf(0x0423); }),
        L"InvalidFormat: Expecting SubLevel to be '<=1' when MainLevel is '3' for J2K IMF 2K Single-Tile Lossy "
        L"Profile, but SubLevel is '2' instead.");
}

TEST(JPEG2000, ValidatesDigitalCinema)
{
    // Validation applies the cinema rules to streams with a cinema profile; the colour space has
    // to be given as XYZ to pass them.
    constexpr Options CINEMA{.colorSpace = Analyzer::XYZ, .validate = true};
    std::string const real = encoded("-f lavfi -i testsrc2=s=256x144:r=24 -frames:v 2 -c:v libopenjpeg -format j2k "
                                     "-profile:v cinema2k -cinema_mode 2k_24 -pix_fmt xyz12le -f rawvideo");
    Analysis const analysis = analyse(real, CINEMA);
    EXPECT_EQ(analysis.duration(), 2);
    EXPECT_EQ(samplingOf(descriptorOf(analysis)), "X'12 Y'12 Z'12");
    EXPECT_EQ(colourOf(descriptorOf(analysis)), "transfer 7, equations -, primaries -");
    // The largest value of 12 bits is 4096 - 1.
    EXPECT_EQ(analysis.descriptor<RGBAEssenceDescriptor>().componentMaxRef()->value(), 4095u);
    // The same stream fails once the colour space is left at its default of YCbCr.
    EXPECT_EQ(failureOf([&] { analyse(real, {.validate = true}); }), L"InvalidFormat: DCI colorspace should be XYZ");

    // The checks come in a fixed order, profile, image size, number of components, depth, and each
    // row passes those before its own. The second row's components have 8 bits too, yet its width
    // is reported first. Smaller images are allowed: the last row, 64x48, gets as far as its
    // depth, where the stored 7 should be at least the 11 of 12 bits.
    std::pair<Image, std::wstring> const rows[] = {
        {{.rSiz = 5}, L"Invalid ImageTileSize::rSiz value: 5(should contain 0x 03 or 0x04)"},
        {{.rSiz = 3, .width = 2049},
            L"Invalid image size: xSiz contains value 2049 (should contain 2048), ySiz: 48 (1080)"},
        {{.rSiz = 4, .width = 4096, .components = {{11, 1, 1}}},
            L"Invalid ImageTileSize::cSiz value: 1(should contain 3)"},
        {{.rSiz = 3}, L"Invalid ImageTileSize::Components::sSiz value: 7(should contain12)"},
    };
    for (auto const& row : rows)
        EXPECT_EQ(failureOf([&] { analyse(codestream(row.first), CINEMA); }), L"InvalidFormat: " + row.second);
}

} // namespace
} // namespace Quorvel::GenericContainer::JPEG2000
