#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/MetadataKeys.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Quorvel/Types/Values.h>
#include <Support/Paths.h>

#include <benchmark/benchmark.h>

#include <optional>

using namespace Quorvel;
using namespace Quorvel::Metadata;

// Each figure is the time for one set, of header metadata with as many sets as the argument says.

namespace {

Templates::SharedPtr<MetaMetadata::Dictionary> dictionary()
{
    static auto const loaded = [] {
        Templates::SharedPtr<MetaMetadata::Dictionary> dictionary(new MetaMetadata::Dictionary);
        MetaMetadata::Loading::BinaryLoader().load(Tests::dictionaryFile().c_str(), *dictionary);
        return dictionary;
    }();
    return loaded;
}

KLV::Key structuralKey(std::uint8_t byte)
{
    KLV::Key key = MetadataKeys::preface();
    key[14] = byte;
    return key;
}

/// Fills the empty simple elements of a set whose types are the most common ones.
void fill(MetadataSet& set, std::uint32_t number)
{
    std::uint8_t const umid[32] = {static_cast<std::uint8_t>(number), static_cast<std::uint8_t>(number >> 8),
        static_cast<std::uint8_t>(number >> 16)};
    for (auto const& [label, element] : set) {
        auto* const simple = dynamic_cast<SimpleElement*>(element.get());
        if (!simple || !simple->empty())
            continue;
        switch (simple->metaElement()->dataType()) {
        case Types::Identifiers::UInt32:
            simple->set(std::make_unique<Types::UInt32>(number));
            break;
        case Types::Identifiers::Length:
            simple->set(std::make_unique<Types::Length>(number));
            break;
        case Types::Identifiers::UMID32:
            simple->set(std::make_unique<Types::UMID32>(umid));
            break;
        case Types::Identifiers::UTF16CharString:
            simple->set(std::make_unique<Types::UTF16String>(L"A name"));
            break;
        default:
            break;
        }
    }
}

/// Packages, each with a track, its sequence and a clip.
std::unique_ptr<PartitionMetadata> build(std::int64_t size)
{
    auto metadata = std::make_unique<PartitionMetadata>(
        std::make_unique<PartitionDictionary>(dictionary(), std::make_unique<Packs::PrimerPack>()));
    metadata->createMetadataSet(MetadataKeys::preface());
    std::uint8_t const kinds[] = {0x37, 0x3B, 0x0F, 0x11};
    for (std::uint32_t i = 1; i < size; ++i)
        fill(*metadata->createMetadataSet(structuralKey(kinds[i % 4])), i / 4);
    return metadata;
}

DataIO::Memory::MemoryDataSink write(PartitionMetadata& metadata)
{
    DataIO::Memory::MemoryDataSink sink(metadata.serializedSize(true, true));
    metadata.serialize(sink, true, PartitionMetadata::KeyOrder, true);
    return sink;
}

std::unique_ptr<PartitionMetadata> read(DataIO::Memory::MemoryDataSink const& bytes)
{
    DataIO::BorrowedDataSource source(bytes.rawBuffer(), bytes.serializedSize());
    KLV::Reader reader(source);
    std::uint64_t skipped = 0;
    auto primer = std::make_unique<Packs::PrimerPack>(*reader.nextKLV(skipped, 0));
    auto metadata =
        std::make_unique<PartitionMetadata>(std::make_unique<PartitionDictionary>(dictionary(), std::move(primer)));
    while (!source.endOfStream())
        metadata->load(*reader.nextKLV(skipped, 0));
    return metadata;
}

void countSets(benchmark::State& state)
{
    state.counters["perSet"] = benchmark::Counter(static_cast<double>(state.range(0)),
        benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void loadMetadata(benchmark::State& state)
{
    auto const bytes = write(*build(state.range(0)));
    for (auto _ : state) {
        auto metadata = read(bytes);
        state.PauseTiming();
        metadata.reset();
        state.ResumeTiming();
    }
    countSets(state);
}

void writeMetadata(benchmark::State& state)
{
    auto const metadata = build(state.range(0));
    for (auto _ : state) {
        metadata->changedSerialization();
        benchmark::DoNotOptimize(write(*metadata));
    }
    countSets(state);
}

void findMetadataSet(benchmark::State& state)
{
    auto const metadata = build(state.range(0));
    std::vector<Types::UUID> identities;
    for (auto const& [key, set] : *metadata)
        identities.push_back(*set->instanceUID());
    for (auto _ : state)
        for (auto const& identity : identities)
            benchmark::DoNotOptimize(metadata->find(MetadataULs::instanceUID(), identity));
    countSets(state);
}

void destroyMetadata(benchmark::State& state)
{
    auto const bytes = write(*build(state.range(0)));
    for (auto _ : state) {
        state.PauseTiming();
        auto metadata = read(bytes);
        state.ResumeTiming();
        metadata.reset();
    }
    countSets(state);
}

void sizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(1000)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
}
BENCHMARK(loadMetadata)->Apply(sizes);
BENCHMARK(writeMetadata)->Apply(sizes);
BENCHMARK(findMetadataSet)->Apply(sizes);
BENCHMARK(destroyMetadata)->Apply(sizes);

using Structural::CDCIEssenceDescriptor;

void getProperty(benchmark::State& state, Types::UInt32 const* (CDCIEssenceDescriptor::*getter)() const)
{
    auto const metadata = build(1);
    auto& set = dynamic_cast<CDCIEssenceDescriptor&>(*metadata->createMetadataSet(structuralKey(0x28)));
    Types::UInt32 const value(8);
    set.componentDepth(&value);
    for (auto _ : state)
        benchmark::DoNotOptimize((set.*getter)());
}
BENCHMARK_CAPTURE(getProperty, present, &CDCIEssenceDescriptor::componentDepth);
BENCHMARK_CAPTURE(getProperty, absent, &CDCIEssenceDescriptor::alphaSampleDepth);

void getUndeclaredProperty(benchmark::State& state)
{
    CDCIEssenceDescriptor const set(nullptr, nullptr);
    for (auto _ : state)
        benchmark::DoNotOptimize(set.componentDepth());
}
BENCHMARK(getUndeclaredProperty);

} // namespace
