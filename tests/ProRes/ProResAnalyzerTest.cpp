/*
 * Runs the ProRes analyzer over streams and checks the units it cuts, the descriptor it fills and
 * the errors it reports. Most streams are built by frame(), which writes a header from Fields and
 * adds one or two pictures with dummy slices; the others come from a data file or from ffmpeg.
 * analyse() feeds a stream in pieces through a new analyzer, after options such as at25 or lenient
 * have set it up. The resulting Analysis holds the units and the metadata that the tests compare.
 */
#include <Quorvel/GenericContainer/ProRes/ProResEssenceAnalyzer.h>

#include <Quorvel/Metadata/Structural/GenericPictureEssenceDescriptor.h>
#include <Quorvel/Metadata/Structural/MultipleDescriptor.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Support/Analysis.h>
#include <Support/Bits.h>
#include <Support/Essence.h>
#include <Support/Failure.h>

#include <gmock/gmock.h>

#include <functional>

namespace Quorvel::GenericContainer::ProRes {
namespace {

using namespace Tests;
using namespace Metadata::Structural;
using testing::AllOf;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

// The defaults make a valid progressive 4:2:2 frame of one macroblock at 25 fps, and a test names
// just what it changes. Values go into the header unchecked, so that reserved ones can be written
// too, but interlace also selects an array element in frame() and has to stay within 0 to 3.
struct Fields {
    int version = 1;
    int width = 16;
    int height = 16;
    int chroma = 2;
    int interlace = 0;
    int aspect = 0;
    int rate = 3; // 25 fps
    int primaries = 0;
    int transfer = 0;
    int matrix = 0;
    int alpha = 0;
    /// Every entry of a quantization matrix has this value, and 0 leaves the matrix out.
    char luma = 0;
    char chromaMatrix = 0;
    std::string stuffing{};
    int frameSizeError = 0;
};

/// A picture whose slices are one macroblock wide and have one byte.
std::string picture(int width, int lines)
{
    // Both sizes are rounded up to whole macroblocks: a width of 16 and 33 lines give 1 * 3
    // slices.
    int const slices = (width + 15) / 16 * ((lines + 15) / 16);
    Bits bits;
    bits.u(5, 8).u(3, 0);         // picture_header_size, reserved
    // This counts the 8 bytes of the picture header and, for each slice, a two-byte table entry
    // and one byte of data. One slice makes 11.
    bits.u(32, 8 + 3 * slices);   // picture_size
    bits.u(16, slices);           // deprecated_number_of_slices
    bits.u(2, 0).u(2, 0).u(4, 0); // reserved, log2_desired_slice_size_in_mb, reserved
    return bits.bytes() + times(slices, {0, 1}) + std::string(slices, 's');
}

std::string frame(Fields const& f = {})
{
    Bits header;
    header.u(16, 20).u(8, 0).u(8, f.version).append("test"); // frame_header_size to encoder_identifier
    header.u(16, f.width).u(16, f.height);
    header.u(2, f.chroma).u(2, 0).u(2, f.interlace).u(2, 0);
    header.u(4, f.aspect).u(4, f.rate);
    header.u(8, f.primaries).u(8, f.transfer).u(8, f.matrix);
    header.u(4, 0).u(4, f.alpha).u(14, 0).flag(f.luma).flag(f.chromaMatrix);
    header.append(std::string(f.luma ? 64 : 0, f.luma)).append(std::string(f.chromaMatrix ? 64 : 0, f.chromaMatrix));

    // With an odd height the top field has the extra line: 33 lines are split into 17 and 16.
    std::string const top = picture(f.width, (f.height + 1) / 2);
    std::string const bottom = picture(f.width, f.height / 2);
    // The index is the interlace mode: one progressive picture, top field first, bottom field
    // first, and for the reserved value 3 a single field.
    std::string const pictures[] = {picture(f.width, f.height), top + bottom, bottom + top, bottom};
    std::string const rest = "icpf" + header.bytes() + pictures[f.interlace] + f.stuffing;
    // The leading 4 counts the size field itself. A default frame has 4 + 4 + 20 + 11 = 39 bytes,
    // the number that many expectations below rest on. frameSizeError makes the field differ from
    // the real size.
    return Bits().u(32, 4 + rest.size() + f.frameSizeError).bytes() + rest;
}

using Options = std::function<void(ProResEssenceAnalyzer&)>;

void at25(ProResEssenceAnalyzer& analyzer) { analyzer.editRate(25); }
void lenient(ProResEssenceAnalyzer& analyzer) { analyzer.validate(false); }

Analysis analyse(std::string const& stream, Options const& options = {}, std::size_t pieceSize = 4096)
{
    ProResEssenceAnalyzer analyzer(inPieces(stream, pieceSize), 10);
    return analyseWith(analyzer, options);
}

// The result is a reference, so callers have to keep the Analysis at least to the end of the
// expression that uses it.
GenericPictureEssenceDescriptor const& descriptorOf(Analysis const& analysis)
{
    return analysis.descriptor<GenericPictureEssenceDescriptor>();
}

TEST(ProRes, CutsARealStreamWhateverThePieces)
{
    std::string const stream = dataBytes(L"standard.prores");
    // The last frame begins four bytes before its code, at its size field. With pieces of 1 and 9
    // bytes, fields are split between reads, which must not change the cut.
    std::size_t const first = stream.rfind("icpf") - 4;
    for (std::size_t const pieceSize : {1, 9, 65536}) {
        Analysis const analysis = analyse(stream, at25, pieceSize);
        EXPECT_THAT(analysis.unitSizes(), ElementsAre(first, stream.size() - first));
        EXPECT_TRUE(analysis.essence() == stream);
        EXPECT_EQ(analysis.duration(), 2);
        EXPECT_EQ(endOf(*analysis.descriptor().essenceContainer()), "0d.0d.01.03.01.02.1c.01.00");
    }
}

TEST(ProRes, FindsTheProfilesAndTheSlicesOfFfmpeg)
{
    // 15 macroblocks make slices of 8, 4, 2 and 1. Every other stream is interlaced.
    for (int profile = 0; profile < 4; ++profile) {
        // Profiles 1 and 3 are interlaced, with -top 0 and -top 1, so both field orders occur. The
        // 35 lines are no multiple of 16 either as a frame or as fields of 18 and 17.
        std::string const scan = profile % 2 ? " -flags +ildct -top " + std::to_string(profile / 2) : "";
        std::string const stream = encoded("-f lavfi -i testsrc=s=240x35 -frames:v 2 -c:v prores_ks -profile:v " +
                                           std::to_string(profile) + scan + " -pix_fmt yuv422p10le -f rawvideo");
        Analysis const analysis = analyse(stream, at25);
        EXPECT_EQ(analysis.units.size(), 2u);
        EXPECT_EQ((*descriptorOf(analysis).pictureEssenceCoding())[14], profile + 1);
    }
}

TEST(ProRes, GuessesTheProfileFromTheMatrices)
{
    // For 4:2:2 the luma matrix decides, and without one byte 14 is 4, even if there is a chroma
    // matrix. 4:4:4 gives 5, or 6 for the finest matrix tried here.
    std::pair<Fields, int> const rows[] = {
        {{}, 4},
        {{.luma = 4, .chromaMatrix = 60}, 1},
        {{.luma = 16}, 2},
        {{.chromaMatrix = 60}, 4},
        {{.chroma = 3}, 5},
        {{.chroma = 3, .luma = 4}, 5},
        {{.chroma = 3, .luma = 2}, 6},
    };
    for (auto const& [fields, byte14] : rows)
        EXPECT_EQ(endOf(*descriptorOf(analyse(frame(fields))).pictureEssenceCoding()),
            "0d.04.01.02.02.03.06.0" + std::to_string(byte14) + ".00");
}

TEST(ProRes, DescribesTheRaster)
{
    // The stored height is that of one field when the frame is interlaced. An aspect code of 1
    // means square pixels, so 16x2160 is 1/135, while 3 gives 16/9 whatever the size. Both field
    // orders report field 1; the bottom field first is told apart by the storedF2Offset checked
    // below.
    std::pair<Fields, char const*> const rows[] = {
        {{.height = 1080, .aspect = 3}, "16x1080, 16/9, layout 0, lines 42 0, signal 4, field -"},
        {{.height = 1080, .interlace = 1}, "16x540, 0/0, layout 1, lines 21 584, signal 4, field 1"},
        {{.height = 576, .interlace = 2, .aspect = 2}, "16x288, 4/3, layout 1, lines 23 336, signal 1, field 1"},
        {{.height = 2160, .aspect = 1}, "16x2160, 1/135, layout 0, lines 42 0, signal -, field -"},
        {{.height = 540}, "16x540, 0/0, layout 0, lines 0 0, signal -, field -"},
        {{.height = 33, .interlace = 1}, "16x17, 0/0, layout 1, lines 0 0, signal -, field 1"},
        {{.height = 33, .interlace = 3}, "16x16, 0/0, layout 255, lines 0 0, signal -, field -"},
    };
    for (auto const& [fields, raster] : rows) {
        // The last row has a reserved interlace mode, which validation would refuse.
        Analysis const analysis = analyse(frame(fields), lenient);
        EXPECT_EQ(rasterOf(descriptorOf(analysis)), raster);
        EXPECT_EQ(descriptorOf(analysis).storedF2Offset() != nullptr, fields.interlace == 2) << raster;
    }
}

TEST(ProRes, DescribesTheSamplingAndTheColour)
{
    // A dash stands for a property that is not set. The transfer label depends on the primaries
    // too: transfer 1 gives 2 with primaries 1, 9 with primaries 9, and nothing with primaries 11.
    // An alpha channel changes the description to a list of components with their depths.
    std::pair<Fields, char const*> const rows[] = {
        {{}, "10 bits, subsampling 2 1, siting -; transfer -, equations -, primaries -"},
        {{.chroma = 3, .primaries = 1, .transfer = 1, .matrix = 1},
            "10 bits, subsampling 1 1, siting -; transfer 2, equations 2, primaries 3"},
        {{.primaries = 9, .transfer = 1, .matrix = 9, .alpha = 1},
            "Y10 U10 V10 A8; transfer 9, equations 6, primaries 4"},
        {{.primaries = 12, .transfer = 16, .matrix = 6, .alpha = 2},
            "Y10 U10 V10 A16; transfer 10, equations 1, primaries 6"},
        {{.primaries = 11, .transfer = 1, .matrix = 1}, // DCI P3
            "10 bits, subsampling 2 1, siting -; transfer -, equations 2, primaries -"},
    };
    for (auto const& [fields, expected] : rows) {
        Analysis const analysis = analyse(frame(fields));
        EXPECT_EQ(samplingOf(descriptorOf(analysis)) + "; " + colourOf(descriptorOf(analysis)), expected);
    }
}

TEST(ProRes, GivesTheTopDescriptorOneContainerConstraintsSubDescriptor)
{
    EXPECT_EQ(analyse(frame()).descriptor().linkedSubDescriptorsCount(), 1u);

    // Analysing an empty stream serves to get header metadata and a package into which the
    // descriptors of two tracks can be put.
    Analysis const header = analyse("");
    auto& multiple = dynamic_cast<MultipleDescriptor&>(
        *header.metadata->createMetadataSet(StructuralMetadataKeys::multipleDescriptor()));
    header.package->descriptor(&multiple);
    for (unsigned int const trackID : {1, 2}) {
        ProResEssenceAnalyzer analyzer(inPieces(frame()), 10);
        // preload() reads the first frame, from which setMetadata() can then describe the track.
        analyzer.preload();
        analyzer.setMetadata(*header.metadata, header.package, trackID, trackID);
    }
    // Both tracks share the package, yet the top descriptor gets one such set and the descriptor
    // below it none.
    EXPECT_EQ(multiple.linkedSubDescriptorsCount(), 1u);
    EXPECT_EQ(multiple.subDescriptor(1)->linkedSubDescriptorsCount(), 0u);
}

TEST(ProRes, TakesTheEditRateFromTheHostOrTheFirstFrame)
{
    std::pair<int, char const*> const rates[] = {{7, "1001/60000"}, {8, "1/60"}, {10, "1001/120000"}};
    for (auto const& [code, duration] : rates)
        EXPECT_EQ(text(analyse(frame({.rate = code})).units[0].duration), duration);
    // Rate code 0 names no rate, so the host has to supply one.
    EXPECT_EQ(text(analyse(frame({.rate = 0}), at25).units[0].duration), "1/25");
    EXPECT_THAT(failureOf([] { analyse(frame({.rate = 0})); }), HasSubstr(L"Edit rate is neither set explicitly"));
    // A changed frame rate is refused even without validation, because the units would no longer
    // share one edit rate.
    EXPECT_EQ(failureOf([] { analyse(frame() + frame({.rate = 2}), lenient); }),
        L"EditRateMismatch: frameRate == 0 || frameRate == editRate_: Mismatching EditRate found in media. It was 25/1 "
        L"and changed to 24/1.");
}

TEST(ProRes, ReportsAllFindingsOfAHeaderAtOnce)
{
    // Three fields are wrong, and one exception has to name them all instead of stopping at the
    // first.
    EXPECT_EQ(failureOf([] { analyse(frame({.version = 0, .chroma = 3, .aspect = 4})); }),
        L"InvalidFormat: The following inconsistencies were found while validating the ProRes bitstream:\n"
        L"Unexpected value of 0 for the bitstream_version with chroma_format value of 3 and with alpha_channel_type "
        L"value of 0. Expecting 1 according to section 6.1.1 Frame Header Semantics @ SMPTE RDD 36:2015.\n"
        L"Unexpected chroma_format value of 3. When bitstream_version is 0, the value of chroma_format shall be 2 "
        L"(4:2:2 sampling) according to bitstream_version semantics, section 6.1.1 Frame Header Semantics @ SMPTE RDD "
        L"36:2015.\n"
        L"Unexpected aspect_ratio_information value of 4. Values beyond or equal to 4are Reserved according to Table "
        L"3, section 6.1.1 Frame Header Semantics @ SMPTE RDD 36:2015.");

    std::pair<Fields, wchar_t const*> const rows[] = {
        {{.version = 2}, L"bitstream_version value of 2"},
        {{.chroma = 1}, L"chroma_format value of 1"},
        {{.interlace = 3}, L"interlace_mode value of 3"},
        {{.rate = 12}, L"frame_rate_code value of 12"},
        {{.primaries = 10}, L"color_primaries value of 10"},
        {{.transfer = 17}, L"transfer_characteristic value of 17"},
        {{.matrix = 5}, L"matrix_coefficients value of 5"},
        {{.alpha = 3}, L"alpha_channel_type value of 3. Values"},
        {{.version = 0, .alpha = 1}, L"alpha_channel_type value of 1. When"},
    };
    // at25 supplies an edit rate, so the row with rate code 12 fails in validation and not for
    // want of a rate. It agrees with code 3 in the other rows.
    for (auto const& row : rows)
        EXPECT_THAT(failureOf([&] { analyse(frame(row.first), at25); }), HasSubstr(row.second));
}

TEST(ProRes, RefusesAChangeOfTheCodingParametersWhileValidating)
{
    // The second frame differs in its quantization matrix, which may change; the error names the
    // width of the third.
    std::string const stream = frame() + frame({.luma = 4}) + frame({.width = 32});
    EXPECT_EQ(failureOf([&] { analyse(stream); }),
        L"InvalidFormat: previousHeader.horizontal_size.data () == currentHeader.horizontal_size.data (): "
        L"Inconsistent horizontal_size received in bitstream, changed from 16 to 32.");
    EXPECT_EQ(analyse(stream, lenient).units.size(), 3u);
}

TEST(ProRes, ThrowsForDamageThatWouldLoseFrames)
{
    std::string const good = frame();
    std::string tooHigh = good;
    // Bytes 18 and 19 hold the height, which grows from 0x0010 to 0x7F10 = 32528 lines. That makes
    // 2033 slices with a table of 4066 bytes.
    tooHigh[18] = 0x7F; // The slice table would reach beyond the end of the stream.
    // The size errors of -1 and +1 make the field 38 or 40 for a frame of 39 bytes: the first is
    // less than the payload, the second promises a stuffing byte that does not follow. In the last
    // row 3 MiB of zeros lie between the frames, and the damage still has to be reported.
    struct {
        std::string stream;
        wchar_t const* failure;
    } const rows[] = {
        {good.substr(4), L"Expecting frame_size field before ProRes four-character code 'icpf'"},
        {good.substr(0, good.size() - 1), L"Unable to read enough data from bitstream to complete given slice data."},
        {frame({.frameSizeError = -1}), L"ProRes frame_size value of 38 is inferior to actual payload size of 39."},
        {tooHigh + good, L"ProRes frame_size value of 39 is inferior"},
        {frame({.frameSizeError = 1}), L"Unable to read enough stuffing from bitstream"},
        {frame({.stuffing = {0, 1}}), L"Found non 0x00 byte inside ProRes frame stuffing."},
        {good + '\0' + good, L"The ProRes stream is damaged at offset 39, and more frames follow."},
        {good + std::string(3 << 20, 0) + good, L"The ProRes stream is damaged at offset 39"},
    };
    for (auto const& row : rows)
        EXPECT_THAT(
            failureOf([&] { analyse(row.stream); }), AllOf(HasSubstr(L"InvalidFormat"), HasSubstr(row.failure)));
}

TEST(ProRes, KeepsStuffingAndPassesOverWhatItMay)
{
    std::string const good = frame();
    EXPECT_THAT(analyse(frame({.stuffing = {0, 0}}) + good + "trailing bytes").unitSizes(), ElementsAre(41, 39));
    EXPECT_THAT(analyse(frame({.stuffing = "xy"}), lenient).essence(), EndsWith("xy"));
    // The second frame ends inside its header, at the end of the stream. It is dropped, and the
    // complete frame before it is kept.
    EXPECT_THAT(analyse(good + good.substr(0, 20)).unitSizes(), ElementsAre(39));

    EXPECT_FALSE(analyse("abc" + good).preloaded);
    // A limit of exactly 3 is enough for the three bytes before the frame. The largest possible
    // limit shows that calculating with it does not overflow.
    for (unsigned long long const limit : {3ULL, ~0ULL}) {
        Analysis const analysis = analyse("abc" + good, [=](auto& analyzer) { analyzer.maximumToSkip(limit); });
        EXPECT_EQ(analysis.essence(), good);
        EXPECT_EQ(analysis.units.at(0).skippedByteCount, 3u);
    }
}

} // namespace
} // namespace Quorvel::GenericContainer::ProRes
