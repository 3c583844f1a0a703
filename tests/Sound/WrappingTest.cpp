/*
 * Wraps generated noise into MXF and checks that the same sound comes out again. One route goes
 * through a temporary file and the ffmpeg tools, the other through memory and the reading helpers.
 * The analyzers are set up first, with wrapping scheme and group size, and then handed to the
 * wrapping call together with a layout and an edit rate. Many lengths and rates are chosen so that
 * edit units do not fall on whole sample frames.
 */
#include "Fixtures.h"

#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/TemporaryFolder.h>
#include <Support/Wrapping.h>

#include <Quorvel/Essence/Converters/S331MMux.h>
#include <Quorvel/Essence/Converters/WaveToS302M.h>
#include <Quorvel/GenericContainer/AES3/AES3EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/AES3/S302M/EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>

#include <cmath>

// These are the forms of sound that the example `wrap`, and so the interchange table, does not reach.

namespace Quorvel::Tests {
namespace {

using namespace Essence::Converters;
using namespace GenericContainer::AES3;
using GenericContainer::Wave::WaveEssenceAnalyzer;

WaveFormat const FORMAT{.channels = 4, .bits = 24};
// At 48000 Hz an edit unit lasts 48000 * 1001 / 30000 = 1601.6 sample frames, so only every fifth
// one ends on a whole frame.
Rate const NTSC(30000, 1001);

// Returns the sound as raw 24-bit little-endian samples, the layout of the noise that went in, so
// that callers can compare bytes. The folder has to live until ffmpeg has read the file.
std::string decodedByFfmpeg(Jobs::Analyzer const& analyzer, Jobs::WrapOptions const& options)
{
    TemporaryFolder folder;
    wrapIntoFile({analyzer}, folder / L"sound.mxf", options);
    return encoded("-i " + shellWord(folder / L"sound.mxf") + " -f s24le");
}

TEST(WrappedSound, FfmpegUnpacksOurD10Elements)
{
    // 8008 sample frames are exactly five edit units of 1601.6, so no unit is left incomplete.
    std::string const sound = noise(8008 * FORMAT.frameSize());
    auto const mux = share(new S331MMux(NTSC));
    mux->addWaveStream(inPieces(waveOf(FORMAT, sound)));
    auto const analyzer = share(new AES3EssenceAnalyzer(mux, AES3EssenceAnalyzer::BITRATE_50_MBPS, false));
    EXPECT_TRUE(decodedByFfmpeg(analyzer, {.rate = NTSC}) == sound);
}

TEST(WrappedSound, FfmpegReadsTheSoundOf302MPackets)
{
    // 5000 sample frames are about 2.6 edit units at 25 Hz and 3.1 at the other rate, so the last
    // unit is short and must still be delivered.
    std::string const sound = noise(5000 * FORMAT.frameSize());
    for (Layout const layout : {Layout::FRAME_WRAPPED, Layout::CLIP_WRAPPED}) {
        for (Rate const rate : {Rate(25), NTSC}) {
            auto const analyzer =
                share(new S302M::EssenceAnalyzer(share(new WaveToS302M(inPieces(waveOf(FORMAT, sound))))));
            // The scheme of the analyzer has to go with the layout given to the wrapping: 4 for a
            // clip, 3 for frames.
            analyzer->wrappingScheme(layout == Layout::CLIP_WRAPPED ? 4 : 3);
            EXPECT_TRUE(decodedByFfmpeg(analyzer, {.layout = layout, .rate = rate}) == sound)
                << text(rate) << (layout == Layout::CLIP_WRAPPED ? " as a clip" : "");
        }
    }
}

TEST(WrappedSound, AClipInGroupsLastsAsLongAsItsSound)
{
    // At 25 Hz an edit unit has 1920 sample frames, and a single one more begins a seventh unit.
    // In the last row a full group takes 8008 of the 11000 sample frames, and the other 2992 fill
    // 1.87 units, which makes 5 + 2 = 7.
    struct {
        Rate rate;
        unsigned group;
        std::size_t frames;
        long long duration;
    } const rows[] = {
        {25, 4, 6 * 1920, 6},
        {25, 4, 6 * 1920 + 1, 7},
        {NTSC, 2, 6406, 4}, // Both groups are a fraction of a sample shorter than two edit units,
        {NTSC, 3, 4805, 3}, // and this one is that much longer than three.
        {NTSC, 5, 11'000, 7},
    };
    for (auto const& row : rows) {
        auto const analyzer = share(new WaveEssenceAnalyzer(inPieces(waveOf({}, noise(4 * row.frames)))));
        analyzer->wrappingScheme(WaveEssenceAnalyzer::CLIP_WRAPPING);
        analyzer->groupEditUnits(row.group);
        TemporaryFolder folder;
        wrapIntoFile({analyzer}, folder / L"clip.mxf", {.layout = Layout::CLIP_WRAPPED, .rate = row.rate});
        double const seconds = std::stod(ffprobe("-show_entries format=duration", folder / L"clip.mxf"));
        // The duration is printed in decimals of a second, so the product can lie just below a
        // whole number. Rounding keeps 6.9999 from counting as 6.
        EXPECT_EQ(std::lround(seconds * row.rate.numerator() / row.rate.denominator()), row.duration)
            << row.frames << " sample frames in groups of " << row.group;
    }
}

TEST(WrappedSound, AClipInGroupsIsReadByTheEditUnit)
{
    using Make = Jobs::Analyzer (*)(Templates::SharedPtr<DataIO::SliceSource>, unsigned group);
    // Each call builds a new analyzer on a new source, as wrapping uses both up. The lambdas
    // capture nothing, or they would not convert to the function pointer Make.
    Make const wave = [](auto input, unsigned group) -> Jobs::Analyzer {
        auto const analyzer = share(new WaveEssenceAnalyzer(input));
        analyzer->wrappingScheme(WaveEssenceAnalyzer::CLIP_WRAPPING);
        analyzer->groupEditUnits(group);
        return analyzer;
    };
    Make const s302M = [](auto input, unsigned group) -> Jobs::Analyzer {
        auto const analyzer = share(new S302M::EssenceAnalyzer(share(new WaveToS302M(input))));
        analyzer->wrappingScheme(4);
        analyzer->groupEditUnits(group);
        return analyzer;
    };
    // Five units of 1601.6 sample frames make 8008, but four make 6406.4, so the second group
    // begins inside a sample frame. At 44100 Hz and 24 Hz a unit has 1837.5, and two make 3675.
    struct {
        char const* what;
        Make make;
        std::uint32_t samplingRate;
        Rate rate;
        unsigned group;
    } const rows[] = {
        {"five edit units at 29.97 Hz", wave, 48000, NTSC, 5},
        {"groups that begin between two sample frames", wave, 48000, NTSC, 4},
        {"44.1 kHz at 24 Hz", wave, 44100, 24, 2},
        {"SMPTE 302M", s302M, 48000, NTSC, 5},
    };
    for (auto const& row : rows) {
        WaveFormat format = FORMAT;
        format.rate = row.samplingRate;
        // 20000 sample frames are about 12.5 units at 1601.6 and 10.9 at 1837.5, so each row also
        // ends in an incomplete group.
        std::string const file = waveOf(format, noise(20'000 * format.frameSize()));
        auto const editUnitsInGroupsOf = [&](unsigned group) {
            std::string const mxf =
                wrapIntoMemory({row.make(inPieces(file), group)}, {.layout = Layout::CLIP_WRAPPED, .rate = row.rate});
            std::vector<std::uint8_t> const bytes(mxf.begin(), mxf.end());
            return each(tracksOf(*OpenFile(bytes).essence()).at(0), &Delivery::bytes);
        };
        // The lists hold one entry for each delivery, so the borders between edit units must agree
        // as well as the bytes. Groups of one serve as the reference.
        EXPECT_TRUE(editUnitsInGroupsOf(row.group) == editUnitsInGroupsOf(1)) << row.what;
    }
}

} // namespace
} // namespace Quorvel::Tests
