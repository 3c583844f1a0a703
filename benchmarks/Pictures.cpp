/*
 * Measures the wrapping of several picture formats. Each benchmark makes a small piece, with
 * ffmpeg or from frames built in memory, and passes it to wrapRepeated with the analyzer as
 * template argument. That function repeats the piece to a large file and has compareWithCopy
 * measure the wrapping, so the benchmarks differ only in the piece, the edit rate, the wanted
 * figure and the arguments of the analyzer.
 */
#include "Roads.h"

#include <Support/OpenEXR.h>
#include <Support/PackedFrames.h>
#include <Support/Programs.h>
#include <Support/Wrapping.h>

#include <Quorvel/GenericContainer/ACES/ACESEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/DV/DVEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/JPEG2000/JPEG2000EssenceAnalyzer.h>
#include <Quorvel/GenericContainer/PelluxUncompressed/PelluxUncompressedEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/ProRes/ProResEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/VC3/VC3EssenceAnalyzer.h>

namespace Quorvel::Benchmarks {
namespace {

using namespace GenericContainer;
using namespace Tests;

// Two frames of a test picture with noise that changes over time, so that they are neither trivial
// to compress nor equal. The space at the end is needed, because the callers append their encoder
// options directly.
std::string const HD_PICTURES = "-f lavfi -i testsrc2=s=1920x1080,noise=alls=8:allf=t -frames:v 2 ";

/// Wraps the piece, repeated to a large file, with an analyzer that is made of the stream and the arguments.
template <typename Analyzer, typename... Arguments>
void wrapRepeated(
    benchmark::State& state, std::wstring const& piece, int editRate, double wanted, Arguments const&... arguments)
{
    // The large file lies beside the piece, so the caller's folder must exist until this function
    // returns.
    auto const input = repeated(piece, piece + L".large");
    compareWithCopy(state, input, wanted, [&](std::wstring const& output) {
        // The arguments are used again for each output, so they are passed on as constants and not
        // moved. The edit rate goes to the wrapping only; an analyzer that needs a rate gets it
        // among its own arguments.
        wrapIntoFile({share(new Analyzer(fileSlices(input), arguments...))}, output, {.rate = editRate});
    });
}

void wrapProRes(benchmark::State& state)
{
    TemporaryFolder folder;
    auto const piece = ffmpeg(HD_PICTURES + "-c:v prores_ks -profile:v 3 -f rawvideo", folder / L"piece");
    wrapRepeated<ProRes::ProResEssenceAnalyzer>(state, piece, 25, 1.3, 10u);
}
BENCHMARK(wrapProRes)->Apply(asRoad);

void wrapJPEG2000(benchmark::State& state)
{
    using Analyzer = JPEG2000::JPEG2000EssenceAnalyzer;
    TemporaryFolder folder;
    auto const piece =
        ffmpeg(HD_PICTURES + "-c:v jpeg2000 -format j2k -pix_fmt yuv422p -f rawvideo", folder / L"piece");
    wrapRepeated<Analyzer>(state, piece, 25, 1.3, 25, Analyzer::FRAME_WRAPPING, Analyzer::YCBCR, false);
}
BENCHMARK(wrapJPEG2000)->Apply(asRoad);

void wrapACES(benchmark::State& state)
{
    TemporaryFolder folder;
    std::string const frame = acesFrames("testsrc2=s=1920x1080", 1080, 1);
    writeString(folder / L"piece", frame);
    wrapRepeated<ACES::ACESEssenceAnalyzer>(state, folder / L"piece", 24, 1.3);
}
BENCHMARK(wrapACES)->Apply(asRoad);

void wrapVC3(benchmark::State& state)
{
    TemporaryFolder folder;
    // The encoder accepts only certain combinations of picture size, frame rate, pixel format and
    // bit rate, so these options cannot be changed one by one.
    auto const piece = ffmpeg(HD_PICTURES + "-c:v dnxhd -b:v 120M -pix_fmt yuv422p -f dnxhd", folder / L"piece");
    wrapRepeated<VC3::VC3EssenceAnalyzer>(state, piece, 25, 1.3, 25, VC3::DONT_SEARCH_SYNC_WORD);
}
BENCHMARK(wrapVC3)->Apply(asRoad);

void wrapUncompressedPlanes(benchmark::State& state)
{
    TemporaryFolder folder;
    auto const plane = [](char const* code, std::uint32_t width) {
        // Two bytes for each sample: 2 * 1920 * 1080 makes 4,147,200 bytes for luma, and each
        // chroma plane of half the width has 2,073,600.
        return Plane{code, width, 1080, 0, std::string(2 * width * 1080, 's')};
    };
    // Codes have four characters, so the space in front of y16 belongs to the code.
    std::string const frame = packedFrame({plane(" y16", 1920), plane("cb16", 960), plane("cr16", 960)});
    writeString(folder / L"piece", frame);
    wrapRepeated<PelluxUncompressed::PelluxUncompressedEssenceAnalyzer>(state, folder / L"piece", 25, 1.3, 25);
}
BENCHMARK(wrapUncompressedPlanes)->Apply(asRoad);

void wrapDVWithValidation(benchmark::State& state)
{
    TemporaryFolder folder;
    // One second of picture and of stereo sound at 48 kHz. The name of the output makes ffmpeg
    // choose the DV format.
    auto const piece = ffmpeg(
        "-f lavfi -i testsrc2=s=720x576:d=1 -f lavfi -i sine=r=48000:d=1 -ac 2 -pix_fmt yuv420p", folder / L"piece.dv");
    wrapRepeated<DV::DVEssenceAnalyzer>(state, piece, 25, 1.6, nullptr);
}
BENCHMARK(wrapDVWithValidation)->Apply(asRoad);

} // namespace
} // namespace Quorvel::Benchmarks
