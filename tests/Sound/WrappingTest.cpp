#include "Fixtures.h"

#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>
#include <Support/Wrapping.h>

#include <Quorvel/Essence/Converters/S331MMux.h>
#include <Quorvel/Essence/Converters/WaveToS302M.h>
#include <Quorvel/GenericContainer/AES3/AES3EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/AES3/S302M/EssenceAnalyzer.h>

// These are the forms of sound that the example `wrap`, and so the interchange table, does not reach.

namespace Quorvel::Tests {
namespace {

using namespace Essence::Converters;
using namespace GenericContainer::AES3;

WaveFormat const FORMAT{.channels = 4, .bits = 24};
Rate const NTSC(30000, 1001);

std::string decodedByFfmpeg(Wrap::Analyzer const& analyzer, Wrap::Options const& options)
{
    TemporaryFolder folder;
    wrapIntoFile({analyzer}, folder / L"sound.mxf", options);
    return encoded("-i " + shellWord(folder / L"sound.mxf") + " -f s24le");
}

TEST(WrappedSound, FfmpegUnpacksOurD10Elements)
{
    std::string const sound = noise(8008 * FORMAT.frameSize());
    auto const mux = share(new S331MMux(NTSC));
    mux->addWaveStream(inPieces(waveOf(FORMAT, sound)));
    auto const analyzer = share(new AES3EssenceAnalyzer(mux, AES3EssenceAnalyzer::BITRATE_50_MBPS, false));
    EXPECT_TRUE(decodedByFfmpeg(analyzer, {.editRate = NTSC}) == sound);
}

TEST(WrappedSound, FfmpegReadsTheSoundOf302MPackets)
{
    std::string const sound = noise(5000 * FORMAT.frameSize());
    for (Layout const layout : {Layout::FRAME_WRAPPED, Layout::CLIP_WRAPPED}) {
        for (Rate const rate : {Rate(25), NTSC}) {
            auto const analyzer =
                share(new S302M::EssenceAnalyzer(share(new WaveToS302M(inPieces(waveOf(FORMAT, sound))))));
            analyzer->wrappingScheme(layout == Layout::CLIP_WRAPPED ? 4 : 3);
            EXPECT_TRUE(decodedByFfmpeg(analyzer, {.editRate = rate, .layout = layout}) == sound)
                << text(rate) << (layout == Layout::CLIP_WRAPPED ? " as a clip" : "");
        }
    }
}

} // namespace
} // namespace Quorvel::Tests
