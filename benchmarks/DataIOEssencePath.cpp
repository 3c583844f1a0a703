/*
 * Measures two ways of reading essence: searching a file for start codes while copying it, and
 * taking bit fields from memory. The copy runs from a file source through SliceReader and
 * SyncWordFinder to a file sink, in units that end at a start code or at the end of the stream.
 */
#include "Roads.h"

#include <Quorvel/DataIO/BitSliceReader.h>
#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/DataIO/File/FileSliceSource.h>
#include <Quorvel/DataIO/SyncWordFinder.h>
#include <Support/Programs.h>
#include <Support/Slices.h>

#include <limits>

using namespace Quorvel;
using namespace Quorvel::Benchmarks;
using namespace Quorvel::DataIO;

namespace {

/// Does what every analyzer of start codes does: it searches the stream and gathers it in units of at least `unitSize`.
void copyInUnits(std::wstring const& input, std::wstring const& output, std::uint64_t unitSize, std::uint64_t sliceSize)
{
    SliceReader reader(Templates::SharedPtr<SliceSource>(new File::FileSliceSource(input.c_str(), sliceSize, 0)));
    SyncWordFinder startCodes(reader, 0x00010000, 0x00FFFFFF);
    File::FileDataSink sink(output.c_str(), false, 128 << 10);
    while (!reader.endOfStream()) {
        SyncResult unit;
        // The size is tested first, so a unit that is large enough starts no further search. Each
        // hit below that size is moved into the unit with its four bytes, and the next search
        // begins behind it. Without that read the same start code would be found again.
        while (unit.skipped.size() < unitSize && startCodes.find(std::numeric_limits<std::uint64_t>::max(), unit))
            reader.read(4, unit.skipped);
        // The slices are written one after the other, so a unit is never joined into one buffer.
        for (Slice const* slice : unit.skipped)
            sink.write(slice->data(), slice->size());
    }
}

/// The stream is real MPEG-2, because evenly spaced start codes would hide the cost of the blocks.
void searchAndCopy(benchmark::State& state)
{
    Tests::TemporaryFolder const folder;
    std::wstring const input = repeated(mpeg2At50Megabits(folder / L"piece.m2v"), folder / L"input.m2v");
    auto const unitSize = static_cast<std::uint64_t>(state.range(0));
    auto const sliceSize = static_cast<std::uint64_t>(state.range(1));
    compareWithCopy(
        state, input, 1.8, [&](std::wstring const& output) { copyInUnits(input, output, unitSize, sliceSize); });
}
// Two unit sizes times two slice sizes make four runs; range(0) is the unit and range(1) the
// slice.
BENCHMARK(searchAndCopy)
    ->ArgNames({"unit", "slice"})
    ->ArgsProduct({{250'000, 4'000'000}, {64 << 10, 256 << 10}})
    ->Apply(asRoad);

void readBitFields(benchmark::State& state)
{
    constexpr std::int64_t SIZE = 1 << 20;
    constexpr unsigned int FIELD_BITS = 16;
    for (auto _ : state) {
        BitSliceReader reader(Tests::pieces({std::string(SIZE, 'x')}));
        // The field width must divide the bits of the buffer, so that the last read ends exactly
        // at its end: 8 * 1,048,576 / 16 gives 524,288 reads.
        for (std::int64_t bits = 0; bits < 8 * SIZE; bits += FIELD_BITS)
            benchmark::DoNotOptimize(reader.readUnsigned(FIELD_BITS));
    }
    state.SetBytesProcessed(state.iterations() * SIZE);
}
BENCHMARK(readBitFields);

} // namespace
