/*
 * Measures how fast KLV::Reader steps from packet to packet. The packets are laid out in memory
 * before the timing starts, and each iteration walks them all from the first with a new source and
 * reader.
 */
#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/KLV/KeyPatterns.h>
#include <Quorvel/KLV/Reader.h>

#include <benchmark/benchmark.h>

#include <vector>

using namespace Quorvel;

namespace {

/// Walks packets of 20 bytes in memory.
void walkPackets(benchmark::State& state)
{
    std::vector<std::uint8_t> bytes;
    for (std::int64_t i = 0; i < state.range(0); ++i) {
        bytes.insert(bytes.end(), std::begin(KLV::INDEXTABLE_SEGMENT_KEY), std::end(KLV::INDEXTABLE_SEGMENT_KEY));
        // Behind the key of 16 bytes come the length 3 and three bytes of value, 20 in all.
        bytes.insert(bytes.end(), {3, 1, 2, 3});
    }
    for (auto _ : state) {
        DataIO::BorrowedDataSource source(bytes);
        KLV::Reader reader(source);
        std::uint64_t skipped = 0;
        while (!source.endOfStream())
            benchmark::DoNotOptimize(reader.nextKLV(skipped, 0));
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(walkPackets)->Arg(10'000)->Arg(1'000'000);

} // namespace
