/*
 * Checks partition packs against packets spelled out byte by byte. keyBytes and value build the
 * two halves of such a packet, and the length between them is given by each test, so that it can
 * also be wrong. Packs are read from these bytes, changed through their setters and written again.
 * The tests also pin down which keys are accepted, and that a refused key or a failed write leaves
 * nothing behind.
 */
#include <Quorvel/Packs/PartitionPack.h>
#include <Quorvel/Types/Collection.h>
#include <Support/Bytes.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

using namespace Quorvel;
using namespace Quorvel::Packs;
using namespace Quorvel::Tests;

namespace {

Bytes const LABEL_A(16, 0xAA);
Bytes const LABEL_B(16, 0xBB);

// Kind and status are bytes 13 and 14 of the key, counted from 0; the last byte is 0.
Bytes keyBytes(std::uint8_t kind, std::uint8_t status)
{
    return joined({Bytes(std::begin(FIXED_PARTITION_PACK_KEY), std::end(FIXED_PARTITION_PACK_KEY)), {kind, status, 0}});
}

/// A value in which every field has its own number.
Bytes value(Bytes const& labels)
{
    // The fields take 80 bytes and the head of the label list 8, so the value is 88 bytes long
    // plus 16 for each label. The count is written as a single byte, which limits the labels to
    // 255.
    return joined({{0, 1, 0, 3, 0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 4, 0, 0, 0, 0, 0, 0, 0, 5, 0, 0, 0, 0, 0, 0, 0, 6, 0,
                       0, 0, 0, 0, 0, 0, 7, 0, 0, 0, 0, 0, 0, 0, 8, 0, 0, 0, 9, 0, 0, 0, 0, 0, 0, 0, 10, 0, 0, 0, 11},
        LABEL_A, {0, 0, 0, static_cast<std::uint8_t>(labels.size() / 16), 0, 0, 0, 16}, labels});
}

std::unique_ptr<Types::Batch> batch(int count)
{
    auto labels = std::make_unique<Types::Batch>(16);
    for (int i = 0; i < count; ++i)
        labels->append(std::make_unique<Types::UniversalLabel>(LABEL_B.data()));
    return labels;
}

PartitionPack emptyPack()
{
    // Status 4 makes it closed and complete. Passing nullptr for the labels gives an empty list,
    // which is still written with its head.
    return {KLV::Key(keyBytes(2, 4).data()), 512, 0, 0, Types::UniversalLabel(LABEL_A.data()), nullptr};
}

TEST(PartitionPack, ReadsAndWritesEveryField)
{
    // 120 = 88 + 2 * 16, which fits in a length field of one byte.
    Bytes const bytes = joined({keyBytes(2, 4), {120}, value(joined({LABEL_A, LABEL_B}))});
    PartitionPack pack = readPacket<PartitionPack>(bytes);
    EXPECT_EQ(pack.majorVersion(), 1);
    EXPECT_EQ(pack.minorVersion(), 3);
    EXPECT_EQ(pack.kagSize(), 512u);
    EXPECT_EQ(pack.thisPartition(), 4u);
    EXPECT_EQ(pack.previousPartition(), 5u);
    EXPECT_EQ(pack.footerPartition(), 6u);
    EXPECT_EQ(pack.headerByteCount(), 7u);
    EXPECT_EQ(pack.indexByteCount(), 8u);
    EXPECT_EQ(pack.indexSID(), 9u);
    EXPECT_EQ(pack.bodyOffset(), 10u);
    EXPECT_EQ(pack.bodySID(), 11u);
    EXPECT_TRUE(pack.operationalPattern() == Types::UniversalLabel(LABEL_A.data()));
    EXPECT_EQ(pack.essenceContainers().size(), 2u);
    EXPECT_EQ(written(pack), bytes);

    // The copy must have its own labels: it is written after the original got new ones and still
    // gives the old bytes.
    PartitionPack const copy = pack;
    pack.essenceContainers(batch(3));
    EXPECT_EQ(written(copy), bytes);
    DataIO::Memory::MemoryDataSink sink;
    EXPECT_EQ(exceptionOf([&] { pack.serialize(sink); }), L"InvalidFormat"); // 136 bytes in a length field of one
    // The length is refused before the first byte goes out, so no half packet is left in the sink.
    EXPECT_EQ(sink.serializedSize(), 0u);
    pack.berLength(4);
    EXPECT_EQ(written(pack).size(), 16u + 4 + 136);
}

TEST(PartitionPack, StartsOutEmpty)
{
    PartitionPack const pack = emptyPack();
    Bytes const bytes = written(pack);
    // Key (16 bytes), length 88 in four bytes, version 1.2 and a KAG size of 0x200 = 512 make up
    // these 28 bytes.
    EXPECT_EQ(
        Bytes(bytes.begin(), bytes.begin() + 28), joined({keyBytes(2, 4), {0x83, 0, 0, 88, 0, 1, 0, 2, 0, 0, 2, 0}}));
    // An empty list: count 0, yet the item size remains 16.
    EXPECT_EQ(Bytes(bytes.end() - 8, bytes.end()), Bytes({0, 0, 0, 0, 0, 0, 0, 16}));
}

TEST(PartitionPack, AnnouncesAsManyLabelsAsItWrites)
{
    PartitionPack pack = emptyPack();
    // 5000 labels take 80,000 bytes, more than two bytes can tell, so a count or size cut to 16
    // bits would show.
    pack.essenceContainers(batch(5000));
    EXPECT_EQ(readPacket<PartitionPack>(written(pack)).essenceContainers().size(), 5000u);
}

TEST(PartitionPack, KeyTellsKindAndStatus)
{
    // Status 0x11 is accepted for kind 3 but not for kind 2, so the status can't be judged without
    // the kind.
    struct {
        std::uint8_t kind;
        std::uint8_t status;
        std::wstring expected;
    } const cases[] = {
        {2, 1, L"open"},
        {3, 2, L"closed"},
        {4, 3, L"open complete"},
        {2, 4, L"closed complete"},
        {3, 0x11, L"closed complete stream"},
        {2, 0x11, L"InvalidPartitionStatus: The key defines an invalid partition status"},
        {4, 0, L"InvalidPartitionStatus: The key defines an invalid partition status"},
        {4, 5, L"InvalidPartitionStatus: The key defines an invalid partition status"},
        {5, 4, L"InvalidPartitionKind: The key defines an invalid partition kind"},
        {1, 4, L"InvalidPartitionKind: The key defines an invalid partition kind"},
    };
    for (auto const& [kind, status, expected] : cases) {
        KLV::Key const key(keyBytes(kind, status).data());
        // Recognizing the key depends on the kind alone: a key with the invalid status 0 still
        // counts as a partition pack.
        EXPECT_EQ(isPartitionPack(key), kind >= 2 && kind <= 4);
        PartitionPack pack = emptyPack();
        std::wstring result = failureOf([&] { pack.key(key); });
        // An empty result means that nothing was thrown, so the pack has taken the new key.
        if (result.empty()) {
            EXPECT_EQ(pack.partitionKind(), kind);
            result = pack.isOpen() ? L"open" : L"closed";
            result += pack.isComplete() ? L" complete" : L"";
            result += pack.isGenericStreamsPartition() ? L" stream" : L"";
        } else {
            // A refused key must leave the old one in place.
            EXPECT_TRUE(pack.key() == emptyPack().key());
        }
        EXPECT_EQ(result, expected);
    }
    for (bool const open : {false, true})
        for (bool const complete : {false, true}) {
            PartitionPack pack = emptyPack();
            pack.key(buildPartitionPackKey(PartitionPack::BODY_PARTITION, open, complete));
            EXPECT_TRUE(pack.isOpen() == open && pack.isComplete() == complete);
        }
}

TEST(PartitionPack, RefusesWhatIsNoWholePack)
{
    Bytes otherVersion = keyBytes(2, 4);
    otherVersion[7] = 2;
    Bytes otherLastByte = keyBytes(2, 4);
    otherLastByte[15] = 1;
    // The last byte is not compared, but it is kept as read.
    EXPECT_EQ(readPacket<PartitionPack>(joined({otherLastByte, {88}, value({})})).key()[15], 1);
    EXPECT_EQ(failureOf([&] {
        readPacket<PartitionPack>(joined({otherVersion, {88}, value({})}));
    }),
        L"InvalidKey: The key is not a PartitionPack key");
    EXPECT_EQ(failureOf([&] {
        // 79 bytes end one short of the 80 that the fields take.
        readPacket<PartitionPack>(joined({keyBytes(2, 4), {79}, value({})}));
    }),
        L"InvalidLength: Invalid data size in Value");
    EXPECT_EQ(exceptionOf([&] {
        // 100 bytes leave 12 for a label of 16. The missing four do follow in the stream, but lie
        // outside the packet.
        readPacket<PartitionPack>(joined({keyBytes(2, 4), {100}, value(LABEL_A)}));
    }),
        L"InvalidLength");
}

} // namespace
