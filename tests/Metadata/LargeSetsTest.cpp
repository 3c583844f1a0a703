#include "Fixtures.h"

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Support/Failure.h>
#include <Support/PeakMemory.h>

#include <gtest/gtest.h>

#include <random>

using namespace Quorvel;
using namespace Quorvel::Metadata;
using namespace Quorvel::Tests;

namespace {

void load(auto& target, KLV::Key const& key, Bytes const& value, auto const&... options)
{
    DataIO::BorrowedDataSource source(value);
    KLV::Packet packet(key, 4, value.size(), source, 0);
    target.load(packet, options...);
}

/// Of a local set with tags of one byte.
KLV::Key unparsableKey()
{
    std::uint8_t bytes[16] = {0x06, 0x0E, 0x2B, 0x34, 2, 0x43, 1, 1};
    return KLV::Key(bytes);
}

TEST(LargeSets, KeepEveryItem)
{
    Bytes value;
    for (int i = 0; i < 3000; ++i) {
        int const length = i == 1000 ? 0xFFFF : i % 100;
        value.insert(value.end(), {0x90, 1, static_cast<std::uint8_t>(length >> 8), static_cast<std::uint8_t>(length)});
        value.insert(value.end(), length, static_cast<std::uint8_t>(i));
    }
    PartitionDictionary const dictionary(smallDictionary(), std::make_unique<Packs::PrimerPack>());
    MetadataSet set(key(9), nullptr, nullptr);
    load(set, key(9), value, dictionary, true);
    DataIO::Memory::MemoryDataSink sink;
    set.serialize(sink, dictionary, true);
    ASSERT_EQ(sink.serializedSize(), 20 + value.size());
    EXPECT_TRUE(std::equal(value.begin(), value.end(), sink.rawBuffer() + 20));
}

TEST(LargeSets, OfGarbageTakeLittleMoreMemoryThanTheirSize)
{
    constexpr long SIZE = 16; // MiB
    Bytes const zeros(SIZE * 1024 * 1024);
    Bytes noise = zeros;
    std::generate(noise.begin(), noise.end(), std::minstd_rand());
    struct {
        KLV::Key key;
        Bytes const& value;
        std::wstring failure;
    } const cases[] = {
        {key(9), noise, L""},
        {key(9), zeros, L"InvalidMetadataSet: The Metadata Set has more items than there are local tags"},
        {unparsableKey(), noise, L""},
    };
    for (auto const& each : cases) {
        long const peak = peakMemoryOf([&] {
            auto const metadata = newMetadata();
            EXPECT_EQ(failureOf([&] { load(*metadata, each.key, each.value); }), each.failure);
        });
        EXPECT_LT(peak, SIZE + 8);
    }
}

} // namespace
