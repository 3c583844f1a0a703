/*
 * Measures how long it takes to read a primer pack from memory and parse it. The pack is filled
 * and serialized once before the timing; each iteration reads these same bytes with a new source.
 */
#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/Packs/PrimerPack.h>

#include <benchmark/benchmark.h>

using namespace Quorvel;

namespace {

void parsePrimer(benchmark::State& state)
{
    Packs::PrimerPack primer;
    for (std::int64_t i = 0; i < state.range(0); ++i) {
        // The two bytes of i make each tag unique up to 65,535 and, swapped, each label too: 999
        // gives the tag 03 E7 and E7 03 in the label.
        std::uint8_t const tag[] = {static_cast<std::uint8_t>(i >> 8), static_cast<std::uint8_t>(i)};
        std::uint8_t const label[16] = {0x06, 0x0E, 0x2B, 0x34, 1, 1, 1, 2, tag[1], tag[0]};
        primer.add(Types::LocalTag(tag), Types::UniversalLabel(label));
    }
    DataIO::Memory::MemoryDataSink sink;
    primer.serialize(sink);
    for (auto _ : state) {
        DataIO::BorrowedDataSource source({sink.rawBuffer(), sink.serializedSize()});
        std::uint64_t skipped = 0;
        benchmark::DoNotOptimize(Packs::PrimerPack(*KLV::Reader(source).nextKLV(skipped, 0)));
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(parsePrimer)->Arg(1'000);

} // namespace
