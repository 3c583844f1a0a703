/*
 * Times copying and dropping a SharedPtr while `pointer` keeps the object, so no copy frees the
 * int.
 */
#include <Quorvel/Templates/SharedPtr.h>

#include <benchmark/benchmark.h>

namespace {

void copySharedPtr(benchmark::State& state)
{
    Quorvel::Templates::SharedPtr<int> const pointer(new int(1));
    for (auto _ : state) {
        auto copy = pointer;
        benchmark::DoNotOptimize(copy);
    }
}
BENCHMARK(copySharedPtr);

} // namespace
