/*
 * Measures how AVC streams are wrapped, once as intra pictures and once as long GOP. A run repeats
 * an encoded piece into a large input, then gives compareWithCopy a function that wraps this input
 * into whatever output path it receives.
 */
#include "Roads.h"

#include <Support/Wrapping.h>

#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssenceAnalyzer.h>

namespace Quorvel::Benchmarks {
namespace {

using GenericContainer::MPEG::AVC::AVCEssenceAnalyzer;
using namespace Tests;

void wrapAVC(benchmark::State& state, std::string const& encoding, bool avcIntra)
{
    TemporaryFolder folder;
    auto const input = repeated(avcInHD(encoding, folder / L"piece.h264"), folder / L"large.h264");
    compareWithCopy(state, input, 2, [&](std::wstring const& output) {
        // Analyzer and slices are made inside the function, so a further call does not go on with
        // a stream that is already used up.
        auto const analyzer = share(new AVCEssenceAnalyzer(fileSlices(input), 0xE0, true));
        analyzer->rp2027_2007_Constraints(avcIntra, false);
        analyzer->validate(true);
        wrapIntoFile({analyzer}, output);
    });
}

BENCHMARK_CAPTURE(wrapAVC, Intra100, AVC_INTRA_100, true)->Apply(asRoad);
BENCHMARK_CAPTURE(wrapAVC, LongGOPAt25Megabits, AVC_LONG_GOP_AT_25_MEGABITS, false)->Apply(asRoad);

} // namespace
} // namespace Quorvel::Benchmarks
