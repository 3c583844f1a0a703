/*
 * Measures the dictionary in two respects: how long it takes to load from the binary file and from
 * the two generations of schemas, and how long a single lookup takes. The loaders fill a new
 * dictionary in every iteration. The lookups share the standard dictionary and run through lookUp,
 * which gets the range to take its keys from and the function to measure.
 */
#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Quorvel/MetaMetadata/Loading/XSDDictionaryLoader.h>
#include <Quorvel/MetaMetadata/Loading/XSDDictionaryLoader2.h>
#include <Support/Paths.h>
#include <Support/StandardDictionary.h>

#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>
#include <type_traits>
#include <vector>

using namespace Quorvel;
using MetaMetadata::Dictionary;

namespace {

void loadBinaryDictionary(benchmark::State& state)
{
    for (auto _ : state) {
        // A new dictionary for each pass, so that no load meets the entries of the one before. Its
        // destruction is part of the measured time.
        Dictionary dictionary;
        MetaMetadata::Loading::BinaryLoader().load(Tests::dictionaryFile().c_str(), dictionary);
    }
}
BENCHMARK(loadBinaryDictionary);

void loadSchemasOfTheFirstGeneration(benchmark::State& state)
{
    for (auto _ : state) {
        Dictionary dictionary;
        MetaMetadata::Loading::XSDDictionaryLoader loader;
        loader.load(Tests::sourceFile(L"dictionary/mxf-groups.xsd").c_str(), dictionary);
    }
}
BENCHMARK(loadSchemasOfTheFirstGeneration);

void loadSchemasOfTheSecondGeneration(benchmark::State& state)
{
    for (auto _ : state) {
        Dictionary dictionary;
        MetaMetadata::Loading::XSDDictionaryLoader2 loader;
        // Elements and groups come from separate files here, and both go into the same dictionary.
        // One iteration is the two loads together.
        loader.loadDictionary(Tests::sourceFile(L"dictionary/mxf-elements.xsd").c_str(), dictionary);
        loader.loadScheme(Tests::sourceFile(L"dictionary/mxf-groups.xsd").c_str(), dictionary);
    }
}
BENCHMARK(loadSchemasOfTheSecondGeneration);

/// Looks up everything in a range of the dictionary, in an order that is as mixed as in header metadata.
template <typename Begin, typename End, typename Find>
void lookUp(benchmark::State& state, Begin begin, End end, Find find)
{
    Dictionary const& dictionary = *Tests::standardDictionary();
    using Key = std::remove_const_t<decltype((dictionary.*begin)()->first)>;
    // The keys are copied out before the timing, so that walking the range is not measured.
    std::vector<Key> keys;
    for (auto entry = (dictionary.*begin)(); entry != (dictionary.*end)(); ++entry)
        keys.push_back(entry->first);
    // The default seed gives the same order in every run. Looking keys up in the order of the
    // container would favour the caches.
    std::shuffle(keys.begin(), keys.end(), std::minstd_rand());

    // The index lives across iterations, and each iteration looks up one key. The range must not
    // be empty, as keys[0] is read at once.
    for (std::size_t i = 0; auto _ : state) {
        benchmark::DoNotOptimize(find(dictionary, keys[i]));
        // After the last key it starts again: three keys are looked up as 0, 1, 2, 0. A comparison
        // does this without a division that would add to the measured time.
        i = i + 1 == keys.size() ? 0 : i + 1;
    }
}

void findSetClass(benchmark::State& state)
{
    // The type of the key selects the overload of find: a KLV::Key here, a LocalTag in
    // findLocalTag.
    lookUp(state, &Dictionary::metaMetadataSetBegin, &Dictionary::metaMetadataSetEnd,
        [](Dictionary const& dictionary, KLV::Key const& key) { return dictionary.find(key); });
}
BENCHMARK(findSetClass);

void findProperty(benchmark::State& state)
{
    lookUp(state, &Dictionary::metaElementBegin, &Dictionary::metaElementEnd,
        [](Dictionary const& dictionary, Types::UniversalLabel const& label) {
            return dictionary.findMetaElement(label);
        });
}
BENCHMARK(findProperty);

void findLocalTag(benchmark::State& state)
{
    lookUp(state, &Dictionary::localTag2ULBegin, &Dictionary::localTag2ULEnd,
        [](Dictionary const& dictionary, Types::LocalTag const& tag) { return dictionary.find(tag); });
}
BENCHMARK(findLocalTag);

} // namespace
