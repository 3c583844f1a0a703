/*
 * Measures the wrapping of PCM against a file copy, and the conversions between WAVE, S302M and
 * S331M against the length of the sound. For the conversions, the input is made once before the
 * timed loop and kept as a chain of slices. Each iteration then builds a new stream and a new
 * converter from it, because reading runs both to their end. `measure` turns the time into the
 * counters.
 */
#include "Roads.h"

#include <Support/Programs.h>
#include <Support/Wrapping.h>

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/Essence/AES3/S302M/Source.h>
#include <Quorvel/Essence/Converters/S331MDemux.h>
#include <Quorvel/Essence/Converters/S331MMux.h>
#include <Quorvel/Essence/Converters/WaveToS302M.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/KLV/Value.h>

namespace Quorvel::Benchmarks {
namespace {

using namespace Tests;
using namespace Essence::Converters;
using Stream = Templates::SharedPtr<DataIO::SliceSource>;

/// Eight channels of 24 bits fill 0.8 GB in 695 seconds. The argument is the denominator of the edit rate.
void wrapEightChannelsOfPCM(benchmark::State& state)
{
    TemporaryFolder folder;
    // 48,000 samples of 8 channels with 3 bytes are 1,152,000 bytes a second, so 695 seconds make
    // 800,640,000 bytes, just above LARGE_FILE_SIZE.
    auto const input = ffmpeg("-f s24le -ar 48000 -ac 8 -t 695 -i /dev/zero -c:a copy", folder / L"input.wav");
    // At 25 each edit unit has 1920 samples. At 30000/1001 the mean is 1601.6, so the units cannot
    // all have the same size.
    Jobs::Rate const rate = state.range(0) == 1 ? 25 : Jobs::Rate(30000, 1001);
    compareWithCopy(state, input, 1.5, [&](std::wstring const& output) {
        wrapIntoFile(
            {share(new GenericContainer::Wave::WaveEssenceAnalyzer(fileSlices(input)))}, output, {.rate = rate});
    });
}
BENCHMARK(wrapEightChannelsOfPCM)->Arg(1)->Arg(1001)->Apply(asRoad);

// The conversions work in memory on 24-bit noise. Their figure is how many times as fast as the sound they run.

constexpr int SECONDS = 10;
constexpr std::uint64_t READ_SIZE = 64 * 1024;

DataIO::Chain allOf(DataIO::SliceSource& source)
{
    DataIO::Chain all;
    while (!source.endOfStream())
        all.push_back(source.read(READ_SIZE));
    return all;
}

Stream streamOf(DataIO::Chain const& bytes)
{
    auto const stream = share(new DataIO::BufferSliceSource);
    for (DataIO::Slice const* slice : bytes)
        stream->write(std::make_unique<DataIO::Slice>(*slice));
    stream->close();
    return stream;
}

DataIO::Chain noisyWave(int channels)
{
    TemporaryFolder folder;
    // The whole file is in the chain before `folder` goes away, so the timed loops never wait for
    // the disk. Eight channels take 11,520,000 bytes.
    return allOf(*fileSlices(ffmpeg("-f s24le -ar 48000 -ac " + std::to_string(channels) + " -t " +
                                        std::to_string(SECONDS) + " -i /dev/urandom -c:a copy",
        folder / L"noise.wav")));
}

void discard(DataIO::SliceSource& source)
{
    while (!source.endOfStream())
        benchmark::DoNotOptimize(source.read(READ_SIZE));
}

void measure(benchmark::State& state, std::function<void()> const& conversion)
{
    for (auto _ : state)
        conversion();
    // The library multiplies SECONDS by the iterations and divides by the time: 10 seconds of
    // sound converted in 20 ms give 500. The 200 below thus allows 50 ms.
    state.counters["realTimes"] = benchmark::Counter(SECONDS, benchmark::Counter::kIsIterationInvariantRate);
    state.counters["wantedAtLeast"] = 200;
}

void encodeS302M(benchmark::State& state)
{
    DataIO::Chain const wave = noisyWave(8);
    measure(state, [&] {
        WaveToS302M packets(streamOf(wave));
        discard(packets);
    });
}
BENCHMARK(encodeS302M)->Unit(benchmark::kMillisecond);

void decodeS302M(benchmark::State& state)
{
    WaveToS302M encoder(streamOf(noisyWave(8)));
    // The packets are made before the loop, so that only the decoding is timed.
    DataIO::Chain const packets = allOf(encoder);
    measure(state, [&] {
        Essence::AES3::S302M::Source sound(streamOf(packets));
        discard(sound);
    });
}
BENCHMARK(decodeS302M)->Unit(benchmark::kMillisecond);

/// The argument is the number of channels in each of the WAVE inputs that make up the eight.
void encodeS331M(benchmark::State& state)
{
    DataIO::Chain const wave = noisyWave(static_cast<int>(state.range(0)));
    measure(state, [&] {
        S331MMux mux(25);
        // With one channel for each input this adds eight streams, with eight channels a single
        // one. Both mix the same amount of sound, so their figures can be compared.
        for (int channel = 0; channel < 8; channel += static_cast<int>(state.range(0)))
            mux.addWaveStream(streamOf(wave));
        discard(mux);
    });
}
BENCHMARK(encodeS331M)->Arg(1)->Arg(8)->Unit(benchmark::kMillisecond);

void decodeS331M(benchmark::State& state)
{
    struct Demux : S331MDemux {
        using S331MDemux::S331MDemux;
        // The handlers drop what is found, which leaves the time of taking the elements apart.
        void handleGroupFormat(std::uint8_t, Jobs::Rate const&, std::uint8_t) override {}
        void handleGroupData(std::size_t, KLV::Value&) override {}
    };
    S331MMux mux(25);
    mux.addWaveStream(streamOf(noisyWave(8)));
    DataIO::Chain const elements = allOf(mux);
    measure(state, [&] {
        Demux demux(2);
        for (DataIO::Slice const* element : elements) {
            // Each slice of the chain is taken for one whole element. The source only borrows its
            // bytes, which `elements` keeps through all iterations.
            DataIO::BorrowedDataSource source({element->data(), element->size()});
            KLV::Value value(source, element->size());
            demux.handleData(value);
        }
    });
}
BENCHMARK(decodeS331M)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace Quorvel::Benchmarks
