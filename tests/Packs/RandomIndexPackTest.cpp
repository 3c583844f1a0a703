/*
 * Checks the Random Index Pack, which pairs partition offsets with BodySIDs, in both directions:
 * packs filled by hand are compared with exact bytes, and hand-made packets are read back or
 * refused. KEY and ENTRY are the pieces from which the expected and the damaged packets are
 * joined.
 */
#include <Quorvel/Packs/RandomIndexPack.h>
#include <Support/Bytes.h>
#include <Support/Failure.h>

#include <gmock/gmock.h>

using namespace Quorvel;
using namespace Quorvel::Packs;
using namespace Quorvel::Tests;
using testing::ElementsAre;
using testing::Pair;

namespace {

Bytes const KEY(std::begin(RIP_KEY), std::end(RIP_KEY));
Bytes const ENTRY = {0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0x40, 0};

TEST(RandomIndexPack, WritesItsEntriesInTheOrderOfTheOffsets)
{
    RandomIndexPack pack;
    EXPECT_EQ(written(pack), joined({KEY, {0x83, 0, 0, 4, 0, 0, 0, 24}}));
    pack.add(0, 0x9000);
    pack.add(1, 0x4000);
    pack.add(0, 0);
    pack.add(7, 0x4000); // taken
    // Three entries of 12 bytes and the closing four-byte length give a value of 40, and 16 + 4 +
    // 40 is the 60 at the end. The offset 0x4000 belongs to BodySID 1 already, so adding it for 7
    // changes nothing.
    Bytes const expected =
        joined({KEY, {0x83, 0, 0, 40}, Bytes(12), ENTRY, {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0x90, 0}, {0, 0, 0, 60}});
    EXPECT_EQ(written(pack), expected);
    EXPECT_EQ(written(readPacket<RandomIndexPack>(expected)), expected);
}

TEST(RandomIndexPack, FindsThePartitionsOfABody)
{
    RandomIndexPack pack;
    pack.add(2, 0x9000);
    pack.add(1, 0x4000);
    pack.add(2, 0x100);
    EXPECT_THAT(pack.find(2), ElementsAre(0x100, 0x9000));
    EXPECT_THAT(pack.offsetIndexedMap(), ElementsAre(Pair(0x100, 2), Pair(0x4000, 1), Pair(0x9000, 2)));
    // Pairs with the same BodySID keep the order in which they were added, while find() sorts by
    // offset.
    EXPECT_THAT(pack.sidIndexedMap(), ElementsAre(Pair(1, 0x4000), Pair(2, 0x9000), Pair(2, 0x100)));
    EXPECT_EQ(failureOf([&] { pack.find(3); }), L"NotFound: BodySid not found: 3");
}

TEST(RandomIndexPack, ReadsLooselyWhereItMay)
{
    Bytes otherVersion = KEY;
    otherVersion[14] = 2;
    EXPECT_FALSE(isRandomIndexPack(KLV::Key(otherVersion.data())));
    // Reading tolerates another byte 14 and a closing length that does not match the packet's
    // size.
    EXPECT_EQ(readPacket<RandomIndexPack>(joined({otherVersion, {16}, ENTRY, {9, 9, 9, 9}})).size(), 1u);
}

TEST(RandomIndexPack, RefusesWhatIsNoWholePack)
{
    Bytes otherKey = KEY;
    otherKey[13] = 0x10;
    // A value has to be 12 bytes per entry plus 4. A length of 12 leaves out the 4, 20 leaves 4
    // bytes over, and the third packet promises 16 but brings 15.
    struct {
        Bytes bytes;
        wchar_t const* failure;
    } const cases[] = {
        {joined({KEY, {12}, ENTRY}), L"InvalidLength: Not enough data to read Pack"},
        {joined({KEY, {20}, ENTRY, Bytes(8)}), L"InvalidLength: Invalid data size in Value"},
        {joined({KEY, {16}, ENTRY, {0, 0, 0}}), L"InvalidLength: Invalid data size in Value"},
        {joined({KEY, {0x88}, Bytes(8, 0xFF), ENTRY}), L"InvalidLength: Invalid data size in Value"},
        {joined({otherKey, {4, 0, 0, 0, 21}}),
            L"InvalidKey: Trying to create a RIP from a KLV with a invalid RIP Key."},
    };
    for (auto const& each : cases)
        EXPECT_EQ(failureOf([&] { readPacket<RandomIndexPack>(each.bytes); }), each.failure);
}

TEST(RandomIndexPack, HoldsNoMorePartitionsThanTheFileHasRoomFor)
{
    constexpr std::uint32_t COUNT = 70'000;
    RandomIndexPack many;
    for (std::uint32_t i = 0; i < COUNT; ++i)
        many.add(1, std::uint64_t{i} * 105);
    Bytes const bytes = written(many);
    EXPECT_EQ(failureOf([&] { readPacket<RandomIndexPack>(bytes); }),
        L"InvalidLength: There is no room for so many partitions before the Random Index Pack");

    DataIO::Memory::MemoryDataSource value(bytes.data() + 20, many.valueLength());
    // The same value is accepted once the packet's last argument is 70,000 * 105 = 7,350,000,
    // which leaves 105 bytes for each partition.
    KLV::Packet packet(RandomIndexPack::key(), 4, many.valueLength(), value, std::uint64_t{COUNT} * 105);
    EXPECT_EQ(RandomIndexPack(packet).size(), COUNT);
}

} // namespace
