/*
 * Compares the search for a start code with memchr over the same 64 MiB. Both look for something
 * that should not be there, so that they have to pass over every byte. The bytes are made once, in
 * essence(), and are shared as a constant chain.
 */
#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/DataIO/SyncWordFinder.h>
#include <Support/Slices.h>

#include <benchmark/benchmark.h>

#include <cstring>
#include <limits>
#include <random>

using namespace Quorvel::DataIO;

namespace {

// A multiple of BLOCK_SIZE, so that the chain ends at exactly this size, after 1,024 blocks.
constexpr std::uint64_t SIZE = 64 << 20;
constexpr std::uint64_t BLOCK_SIZE = 64 << 10;
constexpr std::uint8_t MISSING = 0xFF;

/// Random bytes, as compressed essence has them, but for start codes and one byte that is MISSING.
Chain const& essence()
{
    static Chain const chain = [] {
        Chain blocks;
        // The generator keeps its default seed, so runs with the same library search the same
        // bytes.
        std::mt19937 random;
        // The upper bound is inclusive, hence MISSING - 1: the values go from 0 to 254.
        std::uniform_int_distribution<int> byte(0, MISSING - 1);
        while (blocks.size() < SIZE) {
            auto const holder = Memory::MemoryBlockFactory::instance()->create(BLOCK_SIZE);
            std::uint8_t* const bytes = holder.block()->buffer();
            for (std::uint64_t i = 0; i < BLOCK_SIZE; ++i) {
                bytes[i] = static_cast<std::uint8_t>(byte(random));
                // The second of two zeros becomes 2, so 0, 0, 1 turns into 0, 2, 1 and a block
                // holds no two zeros in a row.
                if (i > 0 && bytes[i - 1] == 0 && bytes[i] == 0)
                    bytes[i] = 2;
            }
            blocks.push_back(std::make_unique<Slice>(holder.block()));
        }
        return blocks;
    }();
    return chain;
}

/// The measure: the fastest way to pass over the same bytes.
void findMissingByte(benchmark::State& state)
{
    Chain const& bytes = essence();
    for (auto _ : state)
        for (Slice const* slice : bytes)
            benchmark::DoNotOptimize(std::memchr(slice->data(), MISSING, slice->size()));
    state.SetBytesProcessed(state.iterations() * SIZE);
}
BENCHMARK(findMissingByte);

void findMissingStartCode(benchmark::State& state)
{
    SliceReader reader(Quorvel::Tests::pieces({}));
    SyncWordFinder finder(reader, 0x00010000, 0x00FFFFFF);
    for (auto _ : state) {
        // The shared chain is constant, so each pass gives the reader a clone. The search before
        // has used up the last one.
        Chain stream = essence().clone();
        reader.unget(stream);
        SyncResult result;
        // A hit would end the search early and make the rate look too high, so it counts as an
        // error.
        if (finder.find(std::numeric_limits<std::uint64_t>::max(), result))
            state.SkipWithError("There is a start code");
    }
    state.SetBytesProcessed(state.iterations() * SIZE);
}
BENCHMARK(findMissingStartCode);

} // namespace
