#include "Roads.h"

#include <Support/Programs.h>
#include <Support/Wrapping.h>

#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssenceAnalyzer.h>

namespace Quorvel::Benchmarks {
namespace {

using GenericContainer::MPEG::AVC::AVCEssenceAnalyzer;
using namespace Tests;

void wrapAVC(benchmark::State& state, std::string const& encoding, bool avcIntra)
{
    TemporaryFolder folder;
    auto const piece =
        ffmpeg("-f lavfi -i testsrc2=s=1920x1080,noise=alls=8:allf=t -c:v libx264 -preset veryfast " + encoding,
            folder / L"piece.h264");
    auto const input = repeated(piece, folder / L"large.h264");
    compareWithCopy(state, input, 2, [&](std::wstring const& output) {
        auto const analyzer = share(new AVCEssenceAnalyzer(fileSlices(input), 0xE0, true));
        analyzer->rp2027_2007_Constraints(avcIntra, false);
        analyzer->validate(true);
        wrapIntoFile({analyzer}, output);
    });
}

BENCHMARK_CAPTURE(wrapAVC, Intra100, "-frames:v 2 -pix_fmt yuv422p10le -x264-params avcintra-class=100:tff=1", true)
    ->Apply(asRoad);
BENCHMARK_CAPTURE(wrapAVC, LongGOPAt25Megabits, "-frames:v 25 -b:v 25M -slices 4", false)->Apply(asRoad);

} // namespace
} // namespace Quorvel::Benchmarks
