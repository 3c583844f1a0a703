#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/KLV/Reader.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/MetadataKeys.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/CDCIEssenceDescriptor.h>
#include <Quorvel/Types/Values.h>
#include <Support/StandardDictionary.h>

#include <benchmark/benchmark.h>

#include <limits>
#include <vector>

#include <malloc.h>

using namespace Quorvel;
using namespace Quorvel::Metadata;

namespace {

KLV::Key structuralKey(std::uint8_t byte)
{
    KLV::Key key = MetadataKeys::preface();
    key[14] = byte;
    return key;
}

/// Fills the empty simple elements of a set whose types are the most common ones. Its TrackID is one that many others
/// have, as in files.
void fill(MetadataSet& set, std::uint32_t number)
{
    std::uint8_t const umid[32] = {static_cast<std::uint8_t>(number), static_cast<std::uint8_t>(number >> 8),
        static_cast<std::uint8_t>(number >> 16)};
    for (auto const& [label, element] : set) {
        auto* const simple = dynamic_cast<SimpleElement*>(element);
        if (!simple || !simple->empty())
            continue;
        switch (simple->metaElement()->dataType()) {
        case Types::Identifiers::UInt32:
            simple->set(std::make_unique<Types::UInt32>(number % 4));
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

std::unique_ptr<PartitionMetadata> newMetadata()
{
    return std::make_unique<PartitionMetadata>(
        std::make_unique<PartitionDictionary>(Tests::standardDictionary(), std::make_unique<Packs::PrimerPack>()));
}

/// Packages, each with a track, its sequence and a clip.
std::unique_ptr<PartitionMetadata> build(std::int64_t size)
{
    auto metadata = newMetadata();
    metadata->createMetadataSet(MetadataKeys::preface());
    std::uint8_t const kinds[] = {0x37, 0x3B, 0x0F, 0x11};
    for (std::uint32_t i = 1; i < size; ++i)
        fill(*metadata->createMetadataSet(structuralKey(kinds[i % 4])), i / 4);
    return metadata;
}

/// Counts what is written.
class Counter final : public DataIO::DataSink {
public:
    void write(std::uint8_t const* data, std::uint64_t size) override
    {
        benchmark::DoNotOptimize(data);
        size_ += size;
    }
    std::uint64_t absoluteOffset() const override { return size_; }

private:
    std::uint64_t size_ = 0;
};

void write(PartitionMetadata& metadata, DataIO::DataSink& sink)
{
    metadata.serialize(sink, true, PartitionMetadata::KeyOrder, true);
}

std::unique_ptr<PartitionMetadata> read(DataIO::Memory::MemoryDataSink const& bytes)
{
    DataIO::BorrowedDataSource source({bytes.rawBuffer(), bytes.serializedSize()});
    KLV::Reader reader(source);
    std::uint64_t skipped = 0;
    auto primer = std::make_unique<Packs::PrimerPack>(*reader.nextKLV(skipped, 0));
    auto metadata = std::make_unique<PartitionMetadata>(
        std::make_unique<PartitionDictionary>(Tests::standardDictionary(), std::move(primer)));
    while (!source.endOfStream())
        metadata->load(*reader.nextKLV(skipped, 0));
    return metadata;
}

constexpr std::int64_t ALL_SETS = 100'000;

/// Header metadata with as many sets as the argument says, again and again until there are ALL_SETS. All sizes then
/// meet the same state of memory and caches, and differ only by what the size itself costs.
class Metadata : public benchmark::Fixture {
public:
    void SetUp(benchmark::State& state) override
    {
        // No measurement pays for pages that another one has given back to the system.
        mallopt(M_TRIM_THRESHOLD, std::numeric_limits<int>::max());
        mallopt(M_MMAP_MAX, 0);

        auto const metadata = build(state.range(0));
        bytes_ = std::make_unique<DataIO::Memory::MemoryDataSink>();
        write(*metadata, *bytes_);
        load(state);
    }
    void TearDown(benchmark::State& state) override
    {
        destroy();
        state.counters["perSet"] =
            benchmark::Counter(ALL_SETS, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
    }

protected:
    void load(benchmark::State const& state)
    {
        for (std::int64_t i = 0; i < ALL_SETS; i += state.range(0))
            all_.push_back(read(*bytes_));
    }
    void destroy()
    {
        for (auto& metadata : all_) {
            metadata.reset();
            // The heap merges small blocks that are free only when it is asked for a large one or gets one back, as
            // from large header metadata. Here small ones pay for that too, and not what is measured after them.
            benchmark::DoNotOptimize(std::make_unique_for_overwrite<char[]>(100'000));
        }
        all_.clear();
    }

    std::unique_ptr<DataIO::Memory::MemoryDataSink> bytes_;
    std::vector<std::unique_ptr<PartitionMetadata>> all_;
};

BENCHMARK_DEFINE_F(Metadata, load)(benchmark::State& state)
{
    for (auto _ : state) {
        state.PauseTiming();
        destroy();
        state.ResumeTiming();
        load(state);
    }
}

BENCHMARK_DEFINE_F(Metadata, write)(benchmark::State& state)
{
    for (auto _ : state)
        for (auto const& metadata : all_) {
            metadata->changedSerialization();
            Counter sink;
            benchmark::DoNotOptimize(metadata->serializedSize(true, true));
            write(*metadata, sink);
        }
}

BENCHMARK_DEFINE_F(Metadata, find)(benchmark::State& state)
{
    std::vector<Types::UUID> identities; // the same in all
    for (auto const& [key, set] : *all_.front())
        identities.push_back(*set->instanceUID());
    for (auto _ : state)
        for (auto const& metadata : all_)
            for (auto const& identity : identities)
                benchmark::DoNotOptimize(metadata->find(MetadataULs::instanceUID(), identity));
}

/// Adds a set that owns all others.
MetadataSet* addOwner(PartitionMetadata& metadata)
{
    auto* const owner = metadata.createMetadataSet(structuralKey(0x18));
    auto& list = dynamic_cast<CollectionReferenceElement&>(*owner->find(MetadataULs::packages()));
    for (auto const& [key, set] : metadata)
        if (set.get() != owner)
            list.appendUnverifiedReference(std::make_unique<Types::StrongReference>(*set->instanceUID()));
    return owner;
}

BENCHMARK_DEFINE_F(Metadata, clone)(benchmark::State& state)
{
    std::vector<MetadataSet*> owners;
    for (auto const& metadata : all_)
        owners.push_back(addOwner(*metadata));
    std::vector<std::unique_ptr<PartitionMetadata>> copies;
    auto const cloneAll = [&] {
        for (MetadataSet const* const owner : owners)
            owner->clone(true, copies.emplace_back(newMetadata()).get());
    };
    cloneAll(); // so that the heap has room for the copies, whatever ran before
    for (auto _ : state) {
        state.PauseTiming();
        copies.clear();
        state.ResumeTiming();
        cloneAll();
    }
}

BENCHMARK_DEFINE_F(Metadata, destroy)(benchmark::State& state)
{
    for (auto _ : state) {
        destroy();
        state.PauseTiming();
        load(state);
        state.ResumeTiming();
    }
}

void sizes(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(1000)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
    benchmark->Repetitions(7)->MinTime(0.2)->ReportAggregatesOnly(); // others may use the machine: look at the medians
}
BENCHMARK_REGISTER_F(Metadata, load)->Apply(sizes);
BENCHMARK_REGISTER_F(Metadata, write)->Apply(sizes);
BENCHMARK_REGISTER_F(Metadata, find)->Apply(sizes);
BENCHMARK_REGISTER_F(Metadata, clone)->Apply(sizes);
BENCHMARK_REGISTER_F(Metadata, destroy)->Apply(sizes);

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
