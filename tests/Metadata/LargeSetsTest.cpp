/*
 * Loads metadata sets that are extreme in size or content. One test builds the value of a set item
 * by item, loads it and expects the same bytes back behind a key and a length of 20 bytes
 * together. The other feeds 16 MiB of zeros or noise to the loader and limits the memory that this
 * may take.
 */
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

/// Returns the key of a local set. The coding tells how many bytes its tags and lengths have.
KLV::Key localSet(std::uint8_t coding)
{
    std::uint8_t const bytes[16] = {0x06, 0x0E, 0x2B, 0x34, 2, coding, 1, 1};
    return KLV::Key(bytes);
}
constexpr std::uint8_t TAGS_OF_1_BYTE = 0x43;
constexpr std::uint8_t LENGTHS_OF_2_BYTES = 0x53;
constexpr std::uint8_t LENGTHS_OF_4_BYTES = 0x73;

TEST(LargeSets, KeepEveryItem)
{
    for (auto const& [coding, largest] : {std::pair(LENGTHS_OF_2_BYTES, 0xFFFF), {LENGTHS_OF_4_BYTES, 300'000}}) {
        KLV::Key const key = localSet(coding);
        Bytes value;
        for (int i = 0; i < 3000; ++i) {
            // Lengths run from 0 to 99, so that empty items occur too, and item 1000 alone has the
            // largest one. 0xFFFF is the most that a length field of two bytes can hold.
            int const length = i == 1000 ? largest : i % 100;
            value.insert(value.end(), {0x90, 1});
            // Writes the length with its high byte first. With two bytes, shift starts at 16 and
            // the body sees 8 and then 0; 0xFFFF thus gives FF FF.
            for (int shift = 8 * key.lengthFieldLength(); (shift -= 8) >= 0;)
                value.push_back(static_cast<std::uint8_t>(length >> shift));
            value.insert(value.end(), length, static_cast<std::uint8_t>(i));
        }
        PartitionDictionary const dictionary(smallDictionary(), std::make_unique<Packs::PrimerPack>());
        MetadataSet set(key, nullptr, nullptr);
        load(set, key, value, dictionary, true);
        DataIO::Memory::MemoryDataSink sink;
        set.serialize(sink, dictionary, true);
        ASSERT_EQ(sink.serializedSize(), 20 + value.size());
        EXPECT_TRUE(std::equal(value.begin(), value.end(), sink.rawBuffer() + 20));
    }
}

TEST(LargeSets, OfGarbageTakeLittleMoreMemoryThanTheirSize)
{
    constexpr long SIZE = 16; // MiB
    Bytes const zeros(SIZE * 1024 * 1024);
    Bytes noise = zeros;
    std::generate(noise.begin(), noise.end(), std::minstd_rand());
    // Zeros read as empty items of four bytes with the tag 00.00. 16 MiB hold 4,194,304 of them,
    // far more than the 65,536 values of a two-byte tag, hence the failure. An empty failure means
    // that loading has to succeed.
    struct {
        KLV::Key key;
        Bytes const& value;
        std::wstring failure;
    } const cases[] = {
        {key(9), noise, L""},
        {key(9), zeros, L"InvalidMetadataSet: The Metadata Set has more items than there are local tags"},
        {localSet(TAGS_OF_1_BYTE), noise, L""},
    };
    for (auto const& each : cases) {
        long const peak = peakMemoryOf([&] {
            auto const metadata = newMetadata();
            EXPECT_EQ(failureOf([&] { load(*metadata, each.key, each.value); }), each.failure);
        });
        // Leaves room for one copy of the value and 8 MiB for what is built around it.
        EXPECT_LT(peak, SIZE + 8);
    }
}

} // namespace
