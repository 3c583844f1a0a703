/*
 * Feeds small generated VC-3 streams to the analyzer and compares the text of the refusal with the
 * one expected; an empty text stands for an accepted stream. A test names just the fields in which
 * a unit differs from the defaults of `VC3Fields`. The first three tests are mostly about rules
 * within one header, the last two about rules between successive units, which is why those join
 * several units into one stream.
 */
#include "Analyse.h"

#include <Support/Failure.h>
#include <Support/VC3Frames.h>

#include <gmock/gmock.h>

#include <algorithm>

namespace Quorvel::GenericContainer::VC3 {
namespace {

using namespace Tests;
using testing::EndsWith;
using testing::HasSubstr;

// `options` is a callable that receives the analyzer, so a test can unlock or loosen rules for one
// stream.
std::wstring refusalOf(std::string const& stream, Options const& options = {})
{
    return failureOf([&] { analyse(stream, options); });
}

TEST(VC3Validation, FindsEachBrokenRuleAndNoOther)
{
    // A row may break one rule and has to keep the others, so a row for another ID also sets the
    // version, depth and sub-sampling which that ID needs. The first two rows sit on both sides of
    // a limit: 1088 lines are 68 rows of 16 and want a header of 640 bytes, 1089 lines begin a
    // 69th row and want 644.
    struct Row {
        VC3Fields fields;
        wchar_t const* finding;
    } const rows[] = {
        {{.lines = 1088, .headerSize = 644},
            L"of 644 for the Compression ID 1274 with raster height of 1088. Expecting 640"},
        {{.lines = 1089}, L"Expecting 644"},
        {{.version = 2}, L"header version number for Compression ID 1274 shall be 3 and not 2"},
        {{.width = 16'386}, L"cannot be bigger than 16384x16384"},
        {{.lines = 0}, L"cannot be smaller than 1x1"},
        {{.width = 15}, L"the number of samples per line shall be even"},
        {{.lines = 15, .ssc = 1}, L"the number of lines shall be even"},
        {{.nalError = 1}, L"NAL (Number of Active Lines) shall be equal to ALPF"},
        {{.id = 1271}, L"Table C.2 Compression ID 1271 signal bit depth must be 10 or 12 bit."},
        {{.id = 1253, .version = 1, .sbd = 2}, L"Table C.1 Compression ID 1253 signal bit depth must be 8 bit."},
        {{.ssc = 2}, L"channel sub sampling must be 4:2:2 or 4:2:0."},
        {{.id = 1253, .ssc = 1}, L"channel sub sampling must be 4:2:2."},
        {{.id = 1270, .sbd = 2}, L"channel sub sampling must be 4:4:4(:4) or RGB(A)."},
        {{.interlaced = true}, L"source scan type must be progressive."},
        {{.id = 1242, .version = 1, .ffc = 2, .interlaced = true}, L"Field encoding must be used"},
        {{.ffc = 2}, L"Expecting progressive FFC (Field/Frame Count) indication for compression ID 1274. See"},
        {{.ffc = 0}, L"Unexpected value of 0for FFC"},
        {{.macf = true}, L"shall be 0 for Compression ID 1274."},
        {{.id = 1260, .version = 2, .interlaced = true}, L"shall be 1 for Compression ID 1260."},
        {{.alpha = true}, L"shall not be present for LB compressions"},
        {{.id = 1300, .version = 1, .alpha = true, .ssc = 2}, L"shall not be present for HVN < 0x03"},
        {{.id = 1237, .version = 1, .alpha = true}, L"only when HVN >= 0x04"},
        {{.id = 1270, .losslessAlpha = true, .sbd = 2, .ssc = 2},
            L"LLA (Lossless Alpha Flag) set to 1b is meaningless"},
        {{.id = 1272, .alpha = true, .losslessAlpha = true}, L"LLA (Lossless Alpha Flag) shall be 0"},
        {{.premultiplied = true, .clv = 3}, L"PMA (Pre-multiplied Alpha Flag) set to 1b is meaningless"},
        {{.id = 1272, .alpha = true, .premultiplied = true}, L"is carried out of band"},
        {{.rgb = true}, L"CLF (Color Format) shall be 0 for Compression ID 1274."},
        {{.id = 1256, .version = 2, .sbd = 2, .ssc = 2}, L"CLF (Color Format) shall be 1 for Compression ID 1256."},
        {{.id = 1253, .version = 1, .clv = 1}, L"cannot be ITU-R BT 2020 NCL"},
        {{.id = 1270, .sbd = 2, .ssc = 2, .clv = 2, .rgb = true}, L"cannot be paired with CLF (Color Format) RGB"},
    };
    for (Row const& row : rows) {
        std::wstring const refusal = refusalOf(vc3Unit(row.fields), [&](VC3EssenceAnalyzer& analyzer) {
            // Without this, ID 1300 ends in an OperationNotAllowed exception and its row would not
            // get as far as the alpha rule.
            analyzer.allowPelluxGX(true);
            // Leaves the rule under test as the single finding in the rows with ID 1253.
            analyzer.skipHeaderVersionValidation(row.fields.id == 1253);
        });
        EXPECT_THAT(refusal, HasSubstr(row.finding));
        // The heading ends with a line break and further findings are separated by one, so the
        // number of breaks is the number of findings. One break means that no second rule has
        // complained.
        EXPECT_EQ(std::count(refusal.begin(), refusal.end(), L'\n'), 1) << refusal;
    }
}

TEST(VC3Validation, ListsAllFindingsOfAHeader)
{
    // The default unit is progressive, so field encoding and an FFC of 2 break two independent
    // rules. The whole text is compared to pin down the heading, the order and the missing break
    // at the end.
    EXPECT_EQ(refusalOf(vc3Unit({.ffc = 2, .frameEncoding = false})),
        L"InvalidFormat: The following inconsistencies were found while validating the bitstream:\n"
        L"According to ST 2019-1:2016 - 7.2.5 Frame encoding must be used when source scan type is progressive.\n"
        L"Expecting progressive FFC (Field/Frame Count) indication for compression ID 1274. See ST 2019-1:2016 - 7.2.2 "
        L"FFC definition for details.");
}

TEST(VC3Validation, StopsAtWhatMakesTheOtherRulesMeaningless)
{
    // An SBD of 4 or an SSC of 3 names no known format, so the rules that depend on depth or
    // sub-sampling have nothing to work with.
    EXPECT_THAT(refusalOf(vc3Unit({.sbd = 4})), HasSubstr(L"Unexpected value of 4 for SBD"));
    EXPECT_THAT(refusalOf(vc3Unit({.ssc = 3})), HasSubstr(L"Unexpected value of 3 for SSC"));
    EXPECT_THAT(refusalOf(vc3Unit({.version = 2, .ssc = 1})), HasSubstr(L"4:2:0 can only be signalled"));
    EXPECT_EQ(exceptionOf([] { analyse(vc3Unit({.id = 1300})); }), L"OperationNotAllowed");
    // The same kinds of broken header pass with `lenient`, even when they follow each other in one
    // stream.
    EXPECT_EQ(refusalOf(vc3Unit({.id = 1300, .sbd = 4}) + vc3Unit({.ssc = 3}), lenient), L"");
}

TEST(VC3Validation, WantsFieldsInTurn)
{
    // After a 3 comes a 2 and after a 2 a 3. A stream may begin with either and may end with a
    // field that has no partner, as this one of three fields does.
    EXPECT_EQ(refusalOf(vc3Field(3) + vc3Field(2) + vc3Field(3)), L"");
    EXPECT_THAT(refusalOf(vc3Field(2) + vc3Field(2)), HasSubstr(L"Expecting interlaced second field FFC"));
    EXPECT_THAT(refusalOf(vc3Field(3) + vc3Field(3)), HasSubstr(L"Expecting interlaced first field FFC"));
    EXPECT_THAT(refusalOf(vc3Field(1)), HasSubstr(L"Expecting interlaced FFC"));
}

TEST(VC3Validation, RefusesAChangeOfThePictureFormat)
{
    // `first` sets the picture format and `second` departs from it. The ratio 8:6 is reported in
    // lowest terms as 4:3, and a missing one as 0:1.
    struct Row {
        VC3Fields first;
        VC3Fields second;
        wchar_t const* message;
    } const rows[] = {
        {{}, {.id = 1273}, L"Compression ID changed in bitstream from 1274 to 1273."},
        {{}, {.lines = 32}, L"Inconsistent ActiveLinesPerFrame received in bitstream, changed from 16 to 32."},
        {{}, {.width = 32}, L"Inconsistent SamplesPerLine received in bitstream, changed from 16 to 32."},
        {{.id = 1271, .sbd = 2}, {.id = 1271, .sbd = 3},
            L"ComponentDepth received in bitstream, changed from 10 to 12."},
        {{}, {.pixelWidth = 8, .pixelHeight = 6}, L"PixelAspectRatio received in bitstream, changed from 0:1 to 4:3."},
        {{}, {.ssc = 1}, L"Colorspace received in bitstream, changed from 4:2:2 to 4:2:0."},
        {{.id = 1270, .sbd = 2, .ssc = 2}, {.id = 1270, .sbd = 2, .ssc = 2, .rgb = true}, L"from YCBCR to RGB."},
        {{.id = 1272}, {.id = 1272, .alpha = true},
            L"AlphaFlag received in bitstream, changed from flag value 0 to 1."},
    };
    for (Row const& row : rows)
        EXPECT_THAT(refusalOf(vc3Unit(row.first) + vc3Unit(row.second)), EndsWith(row.message));
    // The order matters: a ratio that appears later is refused above, while one that disappears,
    // as here, is accepted.
    EXPECT_EQ(refusalOf(vc3Unit({.pixelWidth = 4, .pixelHeight = 3}) + vc3Unit()), L"")
        << "A missing ratio is no change.";
}

} // namespace
} // namespace Quorvel::GenericContainer::VC3
