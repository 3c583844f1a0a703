/*
 * Times how values of the library's types come into being, either by cloning one that exists or by
 * reading bytes through BaseTypeFactory. An `Item` holds the bytes and can be built from again and
 * again. The benchmarks for single types are registered from the list QUORVEL_VALUES before `main`
 * runs; batches and UUIDs have their own.
 */
#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/KLV/Value.h>
#include <Quorvel/Types/Factories/BaseTypeFactory.h>
#include <Quorvel/Types/Factories/UID.h>
#include <Quorvel/Types/Values.h>

#include <benchmark/benchmark.h>

using namespace Quorvel;
using namespace Quorvel::Types;
using Factories::BaseTypeFactory;
using Identifiers::Identifier;

namespace {

/// The item of a local set, as the factory finds it.
class Item {
public:
    explicit Item(std::vector<std::uint8_t> const& bytes) : source_(bytes.data(), bytes.size()) {}

    auto build(auto... types)
    {
        // The build before has moved the position, and `remaining` counts from there, so without
        // this step a second build would not see the whole item.
        source_.seek(0);
        KLV::Value value(source_, source_.remaining(), nullptr);
        return BaseTypeFactory::instance().create(value, types...);
    }

private:
    DataIO::Memory::MemoryDataSource source_;
};

void makeAndFree(benchmark::State& state, Identifier type)
{
    // The factory runs once, outside the loop, so its cost is not in the figure.
    auto const value = Item(std::vector<std::uint8_t>(64)).build(type);
    for (auto _ : state)
        benchmark::DoNotOptimize(value->clone());
}

void buildThroughFactory(benchmark::State& state, Identifier type)
{
    Item item(std::vector<std::uint8_t>(64));
    for (auto _ : state)
        benchmark::DoNotOptimize(item.build(type));
}

// The variable exists only so that its initializer registers the benchmarks. Batch itself falls
// through the comparison of identifiers; `buildBatch` covers it, with a type for its items.
int const valueBenchmarks = [] {
#define X(Class, Id)                                                                                                   \
    if constexpr (Identifiers::Id > Identifiers::Batch) {                                                              \
        benchmark::RegisterBenchmark("makeAndFree/" #Class, makeAndFree, Identifiers::Id);                             \
        benchmark::RegisterBenchmark("buildThroughFactory/" #Class, buildThroughFactory, Identifiers::Id);             \
    }
    QUORVEL_VALUES(X)
#undef X
    return 0;
}();

void buildBatch(benchmark::State& state)
{
    auto const count = static_cast<std::uint32_t>(state.range(0));
    // A head of two 32-bit numbers, the count and the item size, stands before the items. Four
    // items take 8 + 64 = 72 bytes.
    std::vector<std::uint8_t> bytes(8 + 16 * count);
    ByteCoders::storeBigEndian(count, &bytes[0]);
    ByteCoders::storeBigEndian(std::uint32_t{16}, &bytes[4]);
    Item item(bytes);
    for (auto _ : state)
        benchmark::DoNotOptimize(item.build(Identifiers::Batch, Identifiers::StrongReference));
}
BENCHMARK(buildBatch)->Arg(4)->Arg(1000);

void generateUUID(benchmark::State& state)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(Factories::UID::generateUUID(Factories::UID::TIME_SNAP_VERSION_1));
}
BENCHMARK(generateUUID);

} // namespace
