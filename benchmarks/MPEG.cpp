/*
 * Measures the wrapping of MPEG-2 video, from an elementary stream and from a transport stream.
 * Both roads end in wrapVideo; the second first passes through the demultiplexer and the PES
 * parser, which give back the elementary stream that the analyzer expects.
 */
#include "Roads.h"

#include <Support/Programs.h>
#include <Support/Wrapping.h>

#include <Quorvel/Essence/MPEG/PESParser.h>
#include <Quorvel/GenericContainer/MPEG/MPEG2Video/MPEG2VideoEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/MPEG/MPEGTS/Demultiplexer.h>

namespace Quorvel::Benchmarks {
namespace {

using namespace Tests;
using namespace GenericContainer::MPEG;

void wrapVideo(Templates::SharedPtr<DataIO::SliceSource> const& stream, std::wstring const& output)
{
    wrapIntoFile({share(new MPEG2Video::MPEG2VideoEssenceAnalyzer(stream, false, 0xE0))}, output);
}

void wrapMPEG2(benchmark::State& state)
{
    TemporaryFolder folder;
    auto const input = repeated(mpeg2At50Megabits(folder / L"piece.m2v"), folder / L"input.m2v");
    compareWithCopy(state, input, 2, [&](std::wstring const& output) { wrapVideo(fileSlices(input), output); });
}
BENCHMARK(wrapMPEG2)->Apply(asRoad);

/// Taking the packets apart costs far more than copying them, so this road is compared with what it costs ffmpeg.
void wrapMPEG2FromTransportStream(benchmark::State& state)
{
    // The PID that ffmpeg's transport stream muxer gives its first stream by default. It has to
    // fit the file made below, or the demultiplexer delivers no video.
    constexpr std::uint16_t VIDEO_PID = 0x100;
    TemporaryFolder folder;
    auto const video = mpeg2At50Megabits(folder / L"piece.m2v");
    // A bare video stream has no timestamps, but the transport stream needs them, so genpts makes
    // them. The pictures are copied, not encoded again.
    auto const piece = ffmpeg("-fflags +genpts -i " + shellWord(video) + " -c copy", folder / L"piece.ts");
    auto const input = repeated(piece, folder / L"input.ts");
    // Only builds the command line; compareWithProcess receives it as the counterpart to the
    // function below.
    auto const copyWithFFmpeg = [&](std::wstring const& output) {
        return "ffmpeg -v error -i " + shellWord(input) + " -map 0:v -c copy -f mxf " + shellWord(output);
    };
    compareWithProcess(state, 1, copyWithFFmpeg, [&](std::wstring const& output) {
        auto const packets = MPEGTS::Demultiplexer(fileSlices(input), 0).enableSliceSource(VIDEO_PID, nullptr);
        wrapVideo(share(new Essence::MPEG::PESParser(packets, 0, false)), output);
    });
}
BENCHMARK(wrapMPEG2FromTransportStream)->Apply(asRoad);

} // namespace
} // namespace Quorvel::Benchmarks
