/*
 * Measures the wrapping of essence into files, in this process or through the example program
 * `wrap`, against a plain copy of the same input. Most inputs of the program are a short encoded
 * piece that `repeated` makes large, so little has to be encoded. `writeHours` stands apart: it
 * keeps its input in memory, discards the output and compares lengths of essence instead.
 */
#include "Roads.h"

#include <Support/Analysis.h>
#include <Support/Programs.h>
#include <Support/Wrapping.h>

#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>

namespace Quorvel::Benchmarks {
namespace {

using namespace Tests;
using GenericContainer::MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer;
using GenericContainer::Wave::WaveEssenceAnalyzer;

/// Sound of 16 channels with 32 bits at 96 kHz has edit units of 245,760 bytes, as 50 Mbit/s video has.
void writeConstantSizeEssence(benchmark::State& state)
{
    // The folder holds the input, so it has to outlive the comparison, as in the benchmarks below.
    TemporaryFolder folder;
    // One second is 96,000 samples of 64 bytes, or 6,144,000 bytes, so 130 seconds come to
    // 798,720,000 bytes, close to LARGE_FILE_SIZE.
    auto const input = ffmpeg("-f s32le -ar 96000 -ac 16 -t 130 -i /dev/zero -c:a copy", folder / L"input.wav");
    compareWithCopy(state, input, 1.3,
        [&](std::wstring const& output) { wrapIntoFile({share(new WaveEssenceAnalyzer(fileSlices(input)))}, output); });
}
BENCHMARK(writeConstantSizeEssence)->Apply(asRoad);

void compareWrapProgram(benchmark::State& state, std::wstring const& input, double wanted)
{
    compareProcessWithCopy(state, input, wanted, [&](std::wstring const& output) {
        return example(L"wrap") + " -o " + shellWord(output) + " " + shellWord(input);
    });
}

void wrapProgramOnMPEG2(benchmark::State& state)
{
    TemporaryFolder folder;
    compareWrapProgram(state, repeated(mpeg2At50Megabits(folder / L"piece.m2v"), folder / L"input.m2v"), 2);
}
BENCHMARK(wrapProgramOnMPEG2)->Apply(asRoad);

void wrapProgramOnAVC(benchmark::State& state, std::string const& encoding)
{
    TemporaryFolder folder;
    compareWrapProgram(state, repeated(avcInHD(encoding, folder / L"piece.h264"), folder / L"input.h264"), 2);
}
BENCHMARK_CAPTURE(wrapProgramOnAVC, Intra100, AVC_INTRA_100)->Apply(asRoad);
BENCHMARK_CAPTURE(wrapProgramOnAVC, LongGOPAt25Megabits, AVC_LONG_GOP_AT_25_MEGABITS)->Apply(asRoad);
// At 25 pictures a second these take about 25,000 bytes each, against 125,000 at 25 Mbit/s. The
// input of equal size thus holds about five times as many pictures, and the work for each picture
// weighs more.
BENCHMARK_CAPTURE(wrapProgramOnAVC, LongGOPAt5Megabits, "-frames:v 50 -b:v 5M")->Apply(asRoad);

void wrapProgramOnVC3(benchmark::State& state)
{
    TemporaryFolder folder;
    // The format is named with `-f` because ffmpeg cannot tell it from the ending `.vc3`.
    auto const piece = ffmpeg("-f lavfi -i testsrc2=s=1920x1080 -frames:v 2 -c:v dnxhd -b:v 120M -pix_fmt yuv422p "
                              "-f dnxhd",
        folder / L"piece.vc3");
    compareWrapProgram(state, repeated(piece, folder / L"input.vc3"), 1.3);
}
BENCHMARK(wrapProgramOnVC3)->Apply(asRoad);

/// Each edit unit is a single sample of eight channels, of which there are 33 million.
void wrapProgramOnSamples(benchmark::State& state)
{
    TemporaryFolder folder;
    auto const input = ffmpeg("-f s24le -ar 48000 -ac 8 -t 695 -i /dev/zero -c:a copy", folder / L"input.wav");
    compareProcessWithCopy(state, input, 2, [&](std::wstring const& output) {
        // The edit rate equals the sampling rate, which makes 695 × 48,000 = 33,360,000 edit units
        // of 24 bytes.
        return example(L"wrap") + " --op-atom --rate 48000 -o " + shellWord(output) + " " + shellWord(input);
    });
}
BENCHMARK(wrapProgramOnSamples)->Apply(asRoad);

/// Writes and closes so many hours of tiny pictures with an index. The edit units per second must not fall with the
/// length of the file.
void writeHours(benchmark::State& state)
{
    TemporaryFolder folder;
    auto const second = readFile(ffmpeg("-f lavfi -i color=s=16x16:r=25:d=1 -bf 2", folder / L"second.m2v"));
    auto const seconds = state.range(0) * 3600;
    std::string stream;
    // The one encoded second is repeated in memory before the timing starts, so neither ffmpeg nor
    // the disk is in the figure.
    for (int i = 0; i < seconds; ++i)
        stream.append(second.begin(), second.end());
    for (auto _ : state)
        wrapAndDiscard({share(new MPEG2VideoEssenceAnalyzer(inPieces(stream), false, 0xE0))});
    // One hour counts as 3600 × 25 = 90,000 edit units in each iteration, ten hours as 900,000.
    state.SetItemsProcessed(state.iterations() * seconds * 25);
}
BENCHMARK(writeHours)->Arg(1)->Arg(10)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace Quorvel::Benchmarks
