/*
 * Checks how index segments and partitions are found: by the cache, by the loader that fills it,
 * and by the providers that search a file. The searches of an UnevenFile run over a ReaderOf that
 * counts the partition packs read, so they demand the right result and also a bounded effort. The
 * RIP has to be loaded before a provider that takes it is made. Other tests look at what gets
 * parsed, at a source that is still growing and at a RIP that contradicts the file.
 */
#include "MadeFile.h"

#include <Quorvel/MXFIO/BasicPartitionProvider.h>
#include <Quorvel/MXFIO/DelayLoadITEstimateProvider.h>
#include <Quorvel/MXFIO/EstimatePartitionProvider.h>
#include <Quorvel/MXFIO/FixedEditUnitCountPartitionProvider.h>
#include <Quorvel/MXFIO/IndexTableCompleteCache.h>
#include <Quorvel/MXFIO/IndexTableFullFileParseProvider.h>
#include <Quorvel/MXFIO/IndexTableParseOnRequestProvider.h>
#include <Quorvel/MXFIO/IndexTablePositionEstimateProvider.h>
#include <Quorvel/MXFIO/IndexTableStreamingProvider.h>
#include <Quorvel/MXFIO/StreamingPartitionProvider.h>
#include <Support/GrowingSource.h>

namespace Quorvel::Tests {
namespace {

using namespace MXFIO;
using Cache = Templates::SharedPtr<IndexTableCache>;

Cache newCache() { return Cache(new IndexTableCompleteCache(INDEX_SID, BODY_SID)); }

Bytes span(long long start, long long duration) { return Segment{start, duration, 1}.bytes(); }

SharedIndexSegment parsed(Bytes const& bytes)
{
    DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
    std::uint64_t skipped = 0;
    return SharedIndexSegment(
        new IndexTables::IndexTableSegmentWithGOPInfo(*KLV::Reader(source).nextKLV(skipped, 0), nullptr));
}

// -1 stands for no segment, as no segment in these tests starts there.
long long startOf(SharedIndexSegment const& segment) { return segment ? segment->indexStartPosition().value() : -1; }

TEST(IndexTableCache, AnswersWithTheSegmentThatCoversAnEditUnit)
{
    struct Case {
        char const* what;
        std::vector<Bytes> segments;
        std::map<long long, long long> startFor;
        // This is the segment that reaches furthest, not the one with the highest start: with 50
        // to 59 inside 0 to 99, it is the one at 0.
        long long lastStart;
    };
    // With two entries and an explicit duration of 0, it covers the units 10 and 11 by its entries
    // alone.
    Bytes const unfinished = Segment{.start = 10, .duration = 0, .entries = entriesAt({0, 1})}.bytes();
    // A segment ends before start + duration, so 29 is found and 30 is not. Where two overlap, the
    // later start wins: 55 gives 50, but 75 is behind the inner segment and falls back to 0. The
    // span at 100 with duration 0 answers for units on both sides of its start, 5 as well as
    // 10'000. In the last case both segments start at 10 and the first stays: the second would
    // cover 13, yet the answer is none.
    Case const cases[] = {
        {"a gap", {span(0, 10), span(20, 10)}, {{-1, -1}, {9, 0}, {10, -1}, {29, 20}, {30, -1}}, 20},
        {"one inside another", {span(0, 100), span(50, 10)}, {{55, 50}, {75, 0}}, 0},
        {"no duration", {span(100, 0)}, {{5, 100}, {10'000, 100}}, 100},
        {"no duration behind one unit", {span(1, -1), span(0, 1)}, {{0, 0}, {1, 1}, {10'000, 1}}, 1},
        {"entries without a duration", {span(0, 10), unfinished}, {{5, 0}, {11, 10}, {12, -1}}, 10},
        {"the same start at another place", {unfinished, Segment{10, 5, 0, entriesAt({9, 10, 11, 12, 13})}.bytes()},
            {{11, 10}, {13, -1}}, 10},
    };
    for (Case const& c : cases) {
        Cache const cache = newCache();
        for (Bytes const& segment : c.segments)
            cache->cache(parsed(segment));
        for (auto const& [editUnit, start] : c.startFor)
            EXPECT_EQ(startOf(cache->indexSegment(editUnit)), start) << c.what << ", edit unit " << editUnit;
        EXPECT_EQ(startOf(cache->lastAvailableSegment()), c.lastStart) << c.what;
    }
    EXPECT_EQ(exceptionOf([] { IndexTableCompleteCache(INDEX_SID, 9).cache(parsed(span(0, 1))); }), L"InvalidID");
    EXPECT_EQ(exceptionOf([] { IndexTableCompleteCache(9, BODY_SID).cache(parsed(span(0, 1))); }), L"InvalidID");
}

TEST(IndexTableLoader, StopsAtDamageButNotAtAFailingDisk)
{
    Bytes damaged = span(20, 10);
    damaged[KL + 3] = 15; // The InstanceID is too short.
    ReaderOf<> reader(
        MadeFile{{{.index = joined({span(0, 10), Segment{}.bytes(), span(10, 10), damaged})}, {}}}.bytes());
    Partition const* const header = reader.headerPartition();
    // These are the spans at 0 and 10. The empty segment between them is passed over, and the
    // damaged one ends the loading without an exception.
    EXPECT_EQ(loadPartitionSegments(header, INDEX_SID, *newCache()).size(), 2U);
    EXPECT_EQ(loadPartitionSegments(header, 9, *newCache()).size(), 0U);
    reader.watched().failsToRead = true;
    EXPECT_EQ(exceptionOf([&] { loadPartitionSegments(header, INDEX_SID, *newCache()); }), L"IOError");
}

/// In this file of 200 index partitions, the segments grow longer, so that every guess is wrong. Each index partition
/// has three segments and is followed by one with essence.
struct UnevenFile {
    UnevenFile()
    {
        // The segments of round i last i units each: they start at 0, 1, 2, then 3, 5, 7, and at
        // last 59'700, 59'900 and 60'100, with the end at 60'300. The index partition of round 200
        // is the footer.
        for (int i = 1; i <= 200; ++i) {
            Bytes index;
            for (int j = 0; j < 3; ++j, end += i) {
                index = joined({index, span(end, i)});
                starts.push_back(end);
            }
            // For small i the value is empty, but key and length still make a body of 20 bytes; at
            // i = 200 it has 820. Bodies lie at the odd places in partitions, indexes at the even
            // ones from 2.
            file.partitions.push_back({packet(PICTURE, std::string(i * i / 50, 'e'))});
            // Half of the index partitions claim the BodySID without having a body, so a BodySID
            // alone does not show where essence is.
            file.partitions.push_back({.index = index, .bodySID = i % 2 ? BODY_SID : 0});
        }
    }

    MadeFile file{{{.bodySID = BODY_SID}}};
    std::vector<long long> starts;
    long long end = 0;
};

TEST(IndexTableProvider, FindsEverySegmentOfAnUnevenFile)
{
    UnevenFile const uneven;
    Bytes const bytes = uneven.file.bytes();
    using Make = std::function<IndexTableProvider*(Reader2&)>;
    struct Case {
        char const* name;
        // What a provider reads while it is made and asked for its last segment is not counted.
        // 400 allows each partition behind the header once, while 24 requires a search that skips
        // most of them.
        int mostPacksForOneSearch;
        Make make;
    };
    Case const cases[] = {
        {"full file", 0, [](Reader2& r) { return new IndexTableFullFileParseProvider(newCache(), r, INDEX_SID); }},
        {"on request", 400, [](Reader2& r) { return new IndexTableParseOnRequestProvider(newCache(), r, INDEX_SID); }},
        {"streaming", 0, [](Reader2& r) { return new IndexTableStreamingProvider(newCache(), r, INDEX_SID, nullptr); }},
        {"delay load", 24,
            [](Reader2& r) {
                return new DelayLoadITEstimateProvider(
                    newCache(), r, *r.rip(), INDEX_SID, BODY_SID, r.footerPartition());
            }},
        {"position estimate", 24,
            [&](Reader2& r) {
                Cache const cache = newCache();
                // The footer's three segments of 200 units start at end - 600. The cache holds
                // them before the provider is given that range.
                loadPartitionSegments(r.footerPartition(), INDEX_SID, *cache);
                return new IndexTablePositionEstimateProvider(
                    cache, r, *r.rip(), INDEX_SID, BODY_SID, uneven.end - 600, 600, r.footerPartition());
            }},
    };
    for (Case const& c : cases) {
        SCOPED_TRACE(c.name);
        ReaderOf<> reader(bytes);
        reader.loadRIP();
        std::unique_ptr<IndexTableProvider> const provider(c.make(reader));
        EXPECT_EQ(startOf(provider->lastAvailableSegment()), uneven.starts.back());
        for (std::size_t i = 0; i < uneven.starts.size(); ++i) {
            // 271 and 600 have no common factor, so each start is asked for once, in scattered
            // order: numbers 100, 371, 42 and so on.
            long long const start = uneven.starts[(i * 271 + 100) % uneven.starts.size()];
            reader.packsRead = 0;
            ASSERT_EQ(startOf(provider->indexSegment(start)), start);
            ASSERT_LE(reader.packsRead, c.mostPacksForOneSearch);
        }
        EXPECT_EQ(provider->indexSegment(uneven.end), nullptr);
        EXPECT_EQ(provider->indexSegment(-1), nullptr);
    }
}

TEST(IndexTableProvider, ParsesOnlyWhatIsNeededOfALongFooter)
{
    struct CountingCache final : IndexTableCache {
        SharedIndexSegment indexSegment(long long editUnit) override { return inner->indexSegment(editUnit); }
        SharedIndexSegment lastAvailableSegment() override { return inner->lastAvailableSegment(); }
        void cache(SharedIndexSegment segment) override
        {
            // A parsed segment passes here on its way to the inner cache, so this list shows what
            // the provider parsed, in order.
            starts.push_back(startOf(segment));
            inner->cache(segment);
        }
        Cache inner = newCache();
        std::vector<long long> starts;
    };
    MadeFile file{{{}, {}}};
    for (int i = 0; i < 1000; ++i) {
        Bytes const segment = span(100 * i, 100);
        file.partitions[1].index.insert(file.partitions[1].index.end(), segment.begin(), segment.end());
    }
    ReaderOf<> reader(file.bytes());
    reader.loadRIP();
    Templates::SharedPtr<CountingCache> const cache(new CountingCache);
    DelayLoadITEstimateProvider provider(cache, reader, *reader.rip(), INDEX_SID, BODY_SID, reader.footerPartition());
    // The first unit needs the segment at 55'100. 55'199 is in the same one, 7 is in the first,
    // and 100'000 is just behind the last, so those three add nothing to the list.
    for (long long const editUnit : {55'150, 55'199, 7, 100'000})
        provider.indexSegment(editUnit);
    EXPECT_THAT(cache->starts, ElementsAre(0, 99'900, 55'100));
}

TEST(IndexTableProvider, FindsSegmentsAsTheyArriveWithoutWaiting)
{
    MadeFile const file{
        {{}, {packet(PICTURE, "a"), joined({span(0, 10), span(10, 10)})}, {.index = span(20, 10)}}, true, true, false};
    Bytes const bytes = file.bytes();
    // The body comes last in a partition and takes 21 bytes, so 50 bytes before the next partition
    // is 29 bytes before the end of the index, within span(10, 10).
    std::size_t const insideSecondSegment = file.offsets()[2] - 50;
    for (bool const streaming : {true, false}) {
        GrowingSource source(bytes, {insideSecondSegment, file.offsets()[2], bytes.size()}, false);
        Reader2 reader(source, standardDictionary(), MAX_SKIP, Partition::DEFAULT_FLAGS);
        Profile profile;
        profile.interval = 0;
        std::unique_ptr<IndexTableProvider> provider;
        if (streaming)
            provider = std::make_unique<IndexTableStreamingProvider>(newCache(), reader, INDEX_SID, &profile);
        else
            provider = std::make_unique<IndexTableParseOnRequestProvider>(newCache(), reader, INDEX_SID);
        // A segment that has arrived in part must neither be returned nor cause an exception. Once
        // the rest is there, the same provider has to find it.
        EXPECT_EQ(provider->indexSegment(15), nullptr);
        source.grow();
        EXPECT_EQ(startOf(provider->indexSegment(15)), 10);
        EXPECT_EQ(provider->indexSegment(25), nullptr);
        source.grow();
        EXPECT_EQ(startOf(provider->lastAvailableSegment()), 20);
    }
}

TEST(PartitionProvider, FindsEveryBodyOfAnUnevenFile)
{
    UnevenFile const uneven;
    Bytes const bytes = uneven.file.bytes();
    std::vector<std::uint64_t> const offsets = uneven.file.offsets();
    auto const profile = profileWith([](Profile& p) { p.unitsPerPartition = 7; });
    using Make = std::function<PartitionProvider*(Reader2&, Reader&)>;
    // The forwards case uses the plain reader, whose packs are not compared with the limit, hence
    // its 0.
    std::tuple<char const*, int, Make> const cases[] = {
        {"forwards", 0, [](Reader2&, Reader& r) { return new BasicPartitionProvider(r, BODY_SID, false); }},
        {"backwards", 400, [](Reader2& r, Reader&) { return new BasicPartitionProvider(r, BODY_SID, false); }},
        {"streaming", 400, [](Reader2& r, Reader&) { return new StreamingPartitionProvider(r, BODY_SID); }},
        {"estimate", 36, [](Reader2& r, Reader&) { return new EstimatePartitionProvider(r, *r.rip(), BODY_SID); }},
        {"fixed", 36,
            [&](Reader2& r, Reader&) {
                return new FixedEditUnitCountPartitionProvider(r, *r.rip(), BODY_SID, profile);
            }},
    };
    for (auto const& [name, mostPacksForOneSearch, make] : cases) {
        SCOPED_TRACE(name);
        ReaderOf<> reader(bytes);
        ReaderOf<Reader> plain(bytes);
        reader.loadRIP();
        std::unique_ptr<PartitionProvider> const provider(make(reader, plain));
        std::uint64_t end = 0;
        for (MadePartition const& partition : uneven.file.partitions)
            end += partition.body.size();
        EXPECT_EQ(provider->partition(end, 0), nullptr);
        // Goes backwards over the odd places, from the last body at 399 down to 3, and leaves out
        // the footer at 400. Each body ends where the one after it starts.
        for (std::size_t i = offsets.size() - 2; i > 1; i -= 2) {
            std::uint64_t const start = end - uneven.file.partitions[i].body.size();
            for (std::uint64_t const offset : {start, end - 1}) {
                reader.packsRead = 0;
                Partition const* const found = provider->partition(offset, i);
                ASSERT_EQ(found ? found->partitionAbsoluteOffset() : 0, offsets[i]) << "offset " << offset;
                ASSERT_LE(reader.packsRead, mostPacksForOneSearch);
            }
            end = start;
        }
    }
}

TEST(PartitionProvider, RefusesARIPThatDoesNotFitTheFile)
{
    MadeFile const file{{{}, {packet(PICTURE, "a")}, {}, {packet(PICTURE, "b")}, {}}};
    auto const search = [&](std::vector<std::uint64_t> const& listed) {
        return failureOf([&] {
            Packs::RandomIndexPack rip;
            for (std::uint64_t const offset : listed)
                rip.add(BODY_SID, offset);
            ReaderOf<> reader(file.bytes());
            EstimatePartitionProvider provider(reader, rip, BODY_SID);
            // The bodies take 21 bytes each, so the offset KL + 1 is the first byte of the second
            // one.
            EXPECT_TRUE(provider.partition(0, 0) && provider.partition(KL + 1, 0));
        });
    };
    auto const at = file.offsets();
    EXPECT_EQ(search({at[0], at[1], at[3], at[4]}), L"") << "The header and the footer may be listed wrongly.";
    EXPECT_THAT(search({}), HasSubstr(L"No partition for this bodySID was found in RIP."));
    // The partition at at[2] has BodySID 0 in its own pack but is listed with 1. Between two
    // bodies that is an error, unlike for the header and the footer.
    EXPECT_THAT(search({at[1], at[2], at[3]}), HasSubstr(L"of unexpected bodySID (0 instead of 1)."));
    EXPECT_THAT(search({at[1] + 1, at[3]}), HasSubstr(L"Unable to find a partition in an offset indicated in RIP."));
}

} // namespace
} // namespace Quorvel::Tests
