/*
 * Measures the basic streams: small writes to a memory sink, reads of a big file through
 * FileDataSource and through fread, and the cutting of a chain into pieces. The two readers share
 * one file and the same piece sizes, so their rates can be compared directly.
 */
#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>
#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/Platform/File.h>
#include <Support/TemporaryFolder.h>

#include <benchmark/benchmark.h>

using namespace Quorvel;

namespace {

/// The cost of a byte must not grow with the size.
void writeMemorySink(benchmark::State& state)
{
    std::uint8_t const piece[16] = {};
    for (auto _ : state) {
        DataIO::Memory::MemoryDataSink sink;
        // Every write adds 16 bytes, so 1 << 20 takes 65,536 writes. Sizes should be multiples of
        // 16, or more is written than the rate below counts.
        for (std::int64_t written = 0; written < state.range(0); written += sizeof piece)
            sink.write(piece, sizeof piece);
        benchmark::DoNotOptimize(sink.rawBuffer());
    }
    state.SetBytesProcessed(state.iterations() * state.range(0));
}
BENCHMARK(writeMemorySink)->Arg(1 << 20)->Arg(1 << 24);

wchar_t const* bigFile()
{
    // The static object writes the 256 MiB at the first call only. It lives until the program
    // ends, which keeps the returned pointer valid for both readers.
    static struct BigFile {
        BigFile() { Tests::writeFile(path, std::vector<std::uint8_t>(256 << 20)); }
        // The folder must be declared before the path, since members are initialized in this order
        // and the path is built from the folder. The constructor's body runs after both.
        Tests::TemporaryFolder folder;
        std::wstring path = folder / L"big";
    } const file;
    return file.path.c_str();
}

/// FileDataSource and plain fread should need the same time.
void readFileDataSource(benchmark::State& state)
{
    wchar_t const* const path = bigFile();
    std::vector<std::uint8_t> piece(state.range(0));
    std::uint64_t bytes = 0;
    for (auto _ : state) {
        DataIO::File::FileDataSource source(path, -1);
        // A count of zero ends the pass. The sum runs over all iterations, so it is not multiplied
        // by their number afterwards.
        while (std::uint64_t const count = source.read(piece.data(), piece.size()))
            bytes += count;
    }
    state.SetBytesProcessed(static_cast<std::int64_t>(bytes));
}
BENCHMARK(readFileDataSource)->Arg(16)->Arg(64 << 10);

void readWithFread(benchmark::State& state)
{
    wchar_t const* const path = bigFile();
    std::vector<std::uint8_t> piece(state.range(0));
    std::uint64_t bytes = 0;
    for (auto _ : state) {
        std::FILE* const file = Platform::fopen(path, L"rb");
        while (std::size_t const count = std::fread(piece.data(), 1, piece.size(), file))
            bytes += count;
        std::fclose(file);
    }
    state.SetBytesProcessed(static_cast<std::int64_t>(bytes));
}
BENCHMARK(readWithFread)->Arg(16)->Arg(64 << 10);

/// A piece must cost the same however long the chain is.
void cutChain(benchmark::State& state)
{
    // All slices are made from this one block of 20 bytes, however long the chain is.
    auto const block = DataIO::Memory::MemoryBlockFactory::instance()->create(20);
    for (auto _ : state) {
        // Building the chain is not measured, only cutting it up.
        state.PauseTiming();
        DataIO::Chain chain;
        for (std::int64_t i = 0; i < state.range(0); ++i)
            chain.push_back(std::make_unique<DataIO::Slice>(block.block(), 0, 20));
        state.ResumeTiming();
        while (!chain.empty()) {
            DataIO::Chain piece;
            // Each cut takes two bytes from the front, so a slice of 20 bytes gives ten pieces and
            // 1,000 slices give 10,000. That is the factor 10 in the item count.
            chain.chopBegin(2, piece);
            benchmark::DoNotOptimize(piece);
        }
    }
    state.SetItemsProcessed(state.iterations() * state.range(0) * 10);
}
BENCHMARK(cutChain)->Arg(1000)->Arg(100000);

} // namespace
