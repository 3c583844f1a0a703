// The export and import of the library's own XML form cost the same for each set, however many sets there are.

#include <Quorvel/Metadata/Accessors.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Types/Numbers.h>
#include <Quorvel/XML2Partition/XML2Partition.h>
#include <Quorvel/XMLBuilder/Partition2XML.h>
#include <Support/Header.h>

#include <benchmark/benchmark.h>

using namespace Quorvel;
using namespace Quorvel::Metadata;

namespace {

enum class Shape {
    CHAIN,    ///< Each Sequence owns the next.
    FLOATING, ///< Nothing owns the Sequences.
};

std::unique_ptr<PartitionMetadata> sequences(Shape shape, std::int64_t count)
{
    auto metadata = Tests::emptyPartition();
    metadata->createMetadataSet(Structural::StructuralMetadataKeys::preface());
    Structural::Sequence* last = nullptr;
    // The count starts at 1 because the preface is a set too: a `count` of 1000 gives the preface
    // and 999 Sequences.
    for (std::int64_t i = 1; i < count; ++i) {
        auto* const next = dynamic_cast<Structural::Sequence*>(
            metadata->createMetadataSet(Structural::StructuralMetadataKeys::sequence()));
        Types::Length const duration(i);
        next->duration(&duration);
        // The first Sequence has no owner in either shape. In a CHAIN of 100,000 sets the last one
        // lies 99,998 references below it.
        if (last && shape == Shape::CHAIN)
            appendReference(*last, Structural::StructuralMetadataULs::structuralComponents(), next);
        last = next;
    }
    return metadata;
}

std::u16string exported(PartitionMetadata& metadata, bool nested)
{
    // The text is UTF-8 although the string has units of 16 bits, so its `size()` is not the
    // number of bytes.
    std::u16string buffer;
    XMLBuilder::partition2XML(&metadata, nested, false, XMLUtils::EncodingType::UTF8, buffer);
    return buffer;
}

void reportTimePerSet(benchmark::State& state)
{
    // Inverting the rate gives time for each set: 1000 sets in 5 ms are 5 µs. If 100,000 sets take
    // 500 ms the figure is the same, which is what linear cost looks like.
    state.counters["perSet"] = benchmark::Counter(static_cast<double>(state.range(0)),
        benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void xmlExport(benchmark::State& state, Shape shape, bool nested)
{
    auto const metadata = sequences(shape, state.range(0));
    for (auto _ : state)
        benchmark::DoNotOptimize(exported(*metadata, nested));
    reportTimePerSet(state);
}

void xmlImport(benchmark::State& state, Shape shape, bool nested)
{
    std::u16string const buffer = exported(*sequences(shape, state.range(0)), nested);
    // The length is found by the terminating zero. That works because UTF-8 text of XML has no
    // zero byte inside, and it gives bytes, as the importer's size argument needs.
    std::string_view const xml = reinterpret_cast<char const*>(buffer.c_str());
    // Each import fills a new partition, so sets do not pile up over the iterations. Making and
    // freeing that partition is part of the time.
    for (auto _ : state)
        XML2Partition::getPartitionMetadataFromBuffer(reinterpret_cast<unsigned char const*>(xml.data()),
            static_cast<unsigned int>(xml.size()), Tests::emptyPartition().get());
    reportTimePerSet(state);
}

void setCounts(benchmark::internal::Benchmark* benchmark)
{
    // The counts lie a hundredfold apart, so that a cost that grows faster than the number of sets
    // shows in `perSet`.
    benchmark->Arg(1000)->Arg(100'000)->Unit(benchmark::kMillisecond);
    benchmark->Repetitions(3)->ReportAggregatesOnly(); // The first run pays for fresh pages, so the median counts.
}

BENCHMARK_CAPTURE(xmlExport, nestedChain, Shape::CHAIN, true)->Apply(setCounts);
BENCHMARK_CAPTURE(xmlExport, flatChain, Shape::CHAIN, false)->Apply(setCounts);
BENCHMARK_CAPTURE(xmlExport, floating, Shape::FLOATING, true)->Apply(setCounts);
BENCHMARK_CAPTURE(xmlImport, nestedChain, Shape::CHAIN, true)->Apply(setCounts);
BENCHMARK_CAPTURE(xmlImport, flatChain, Shape::CHAIN, false)->Apply(setCounts);
BENCHMARK_CAPTURE(xmlImport, floating, Shape::FLOATING, true)->Apply(setCounts);

} // namespace
