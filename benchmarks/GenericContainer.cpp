#include <Support/Analysis.h>
#include <Support/ScriptedAnalyzer.h>

#include <Quorvel/GenericContainer/Multiplexer/Mux.h>
#include <Quorvel/GenericContainer/Multiplexer/SystemItemGenerator.h>
#include <Quorvel/Metadata/Structural/Wrappings.h>

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <ctime>

using namespace Quorvel;
using namespace Quorvel::GenericContainer;

namespace {

constexpr long long PACKAGE_COUNT = 900'000;
constexpr long long STRETCH = 50'000;

/// Makes ten hours of a system item, long-GOP pictures of that many bytes, and two sound tracks, with a full index.
std::unique_ptr<Source> tenHours(unsigned int pictureSize)
{
    auto const& label = Metadata::Structural::Wrappings::multipleWrapping();
    Multiplexer::Mux mux(Tests::newHeaderMetadata(), label, 25, nullptr, 0, 1, 2, 1);
    Templates::SharedPtr<EssenceAnalyzer> const system(
        new Multiplexer::SystemItemGenerator(25, Utils::TimeCode(25), label));
    mux.addAnalyzer(system, false, 0, false);
    mux.addAnalyzer(Tests::scripted({.unitCount = PACKAGE_COUNT, .sizes = {pictureSize}, .pictures = "iBBPBBPBBPBB"}),
        false, 0, false);
    Tests::Script const sound{
        .kind = EssenceAnalyzer::Sound, .unitCount = PACKAGE_COUNT, .sizes = {5760}, .constant = true};
    mux.addAnalyzer(Tests::scripted(sound), false, 0, false);
    mux.addAnalyzer(Tests::scripted(sound), false, 0, false);
    mux.kagSize(512);
    auto source = mux.commit();
    source->indexTableGenerator()->indexStrategies(
        MXFIO::INDEX_NONE, MXFIO::INDEX_ALL_SEGMENTS, MXFIO::SEGMENT_AUTOMATIC);
    return source;
}

/// Returns the processor time in nanoseconds for each of the next content packages.
double pull(Source& source, long long count)
{
    bool boundary = false;
    Templates::SharedPtr<MXFIO::FutureUpdater> updater;
    Templates::Rational<long long> duration;
    std::clock_t const start = std::clock();
    for (long long number = 0; number < count; ++number) {
        DataIO::Chain package;
        source.next(package, boundary, updater, duration);
    }
    return static_cast<double>(std::clock() - start) * 1e9 / CLOCKS_PER_SEC / static_cast<double>(count);
}

double heapSize()
{
    auto const heap = mallinfo2();
    return static_cast<double>(heap.uordblks + heap.hblkhd);
}

/// A package must take as long at the end as at the start, and as long with large pictures as with small ones, for
/// essence is never copied. The memory that stays is that of the index entries.
void multiplexTenHours(benchmark::State& state)
{
    for (auto _ : state) {
        auto const source = tenHours(static_cast<unsigned int>(state.range(0)));
        double const heapBefore = heapSize();
        state.counters["first_ns"] = pull(*source, STRETCH);
        pull(*source, PACKAGE_COUNT - 2 * STRETCH);
        state.counters["last_ns"] = pull(*source, STRETCH);
        state.counters["bytes_per_package"] = (heapSize() - heapBefore) / PACKAGE_COUNT;
    }
}
BENCHMARK(multiplexTenHours)->Arg(1'000)->Arg(10'000'000)->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
