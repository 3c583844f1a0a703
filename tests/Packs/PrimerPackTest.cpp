/*
 * Checks the primer's table of local tags and labels, both as bytes and through its lookups. Small
 * packets are written out by hand, read, and written again. Other tests fill a primer through add
 * and look at duplicates, removal and the growth of the length field. Broken packets must be
 * refused by their length or key.
 */
#include <Quorvel/Packs/PrimerPack.h>
#include <Support/Bytes.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

using namespace Quorvel;
using namespace Quorvel::Packs;
using namespace Quorvel::Tests;
using Types::LocalTag;
using Types::UniversalLabel;

namespace {

Bytes const KEY(std::begin(PRIMER_PACK_KEY), std::end(PRIMER_PACK_KEY));
Bytes const LABEL_A(16, 0xAA);
Bytes const LABEL_B(16, 0xBB);

LocalTag tag(std::uint8_t low)
{
    std::uint8_t const bytes[] = {0x3C, low};
    return LocalTag(bytes);
}

UniversalLabel const A(LABEL_A.data());
UniversalLabel const B(LABEL_B.data());

TEST(PrimerPack, WritesItsEntriesInTheOrderOfTheTags)
{
    PrimerPack primer;
    // Even an empty primer writes 8 bytes: the count 0 and the item size 18, which is a tag of 2
    // bytes and a label of 16.
    EXPECT_EQ(written(primer), joined({KEY, {0x83, 0, 0, 8, 0, 0, 0, 0, 0, 0, 0, 18}}));
    primer.add(tag(0x0B), A);
    primer.add(tag(0x0A), B);
    // 44 = 8 + 2 * 18. The entries were added in the opposite order.
    Bytes const expected =
        joined({KEY, {0x83, 0, 0, 44, 0, 0, 0, 2, 0, 0, 0, 18, 0x3C, 0x0A}, LABEL_B, {0x3C, 0x0B}, LABEL_A});
    EXPECT_EQ(written(primer), expected);
    EXPECT_EQ(written(readPacket<PrimerPack>(expected)), expected);
}

TEST(PrimerPack, KeepsDuplicatesAside)
{
    PrimerPack primer;
    primer.add(tag(0x0A), A);
    primer.add(tag(0x0A), B); // the tag is taken: found by neither
    primer.add(tag(0x0B), A); // the label is taken: found by its tag alone
    EXPECT_EQ(primer.count(), 2u);
    EXPECT_TRUE(*primer.find(tag(0x0A)) == A);
    EXPECT_TRUE(*primer.find(tag(0x0B)) == A);
    EXPECT_TRUE(*primer.find(A) == tag(0x0A));
    EXPECT_EQ(primer.find(B), nullptr);
    ASSERT_EQ(primer.countDuplicates(), 2u);
    EXPECT_TRUE(primer.atDuplicates(0) == std::pair(tag(0x0A), B));
    EXPECT_TRUE(primer.atDuplicates(1) == std::pair(tag(0x0B), A));

    EXPECT_TRUE(primer.remove(A));
    // Tag 0x0B still has this label, but as a duplicate it was never entered for lookup by label,
    // so there is nothing more to remove.
    EXPECT_FALSE(primer.remove(A));
    EXPECT_EQ(primer.count(), 1u);
    EXPECT_TRUE(primer.at(0) == std::pair(tag(0x0B), A));
    std::wstring const beyond = L"IndexOutOfBounds: Trying to access an element beyond the end of the data";
    EXPECT_EQ(failureOf([&] { primer.at(1); }), beyond);
    EXPECT_EQ(failureOf([&] { primer.atDuplicates(2); }), beyond);
}

TEST(PrimerPack, ReadsItemsOf18BytesWhateverTheirSizeIsSaidToBe)
{
    // 46 = 8 + 2 * 18 and two spare bytes, which are ignored. Steps of 20, as announced, would
    // miss the second tag.
    PrimerPack const primer = readPacket<PrimerPack>(
        joined({KEY, {46, 0, 0, 0, 2, 0, 0, 0, 20, 0x3C, 1}, LABEL_A, {0x3C, 2}, LABEL_B, {9, 9}}));
    EXPECT_TRUE(*primer.find(tag(1)) == A && *primer.find(tag(2)) == B);
    EXPECT_EQ(primer.berLength(), 1);
}

TEST(PrimerPack, RefusesWhatIsNoWholePrimer)
{
    std::wstring const tooShort = L"InvalidLength: Invalid data size in Value";
    // A length of 2^64 - 1 and a count of 2^32 - 1, with only 1000 bytes behind them. Space must
    // not be set aside on the strength of the count.
    Bytes const manyItems = {0x88, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 0, 0, 0, 18};
    EXPECT_EQ(failureOf([&] { readPacket<PrimerPack>(joined({KEY, {4, 0, 0, 0, 0, 0, 0, 0, 0}})); }), tooShort);
    EXPECT_EQ(failureOf([&] { readPacket<PrimerPack>(joined({KEY, manyItems, Bytes(1000)})); }), tooShort);
    Bytes otherKey = KEY;
    // Unlike in a partition pack, the last byte of the key does matter here.
    otherKey[15] = 1;
    EXPECT_EQ(failureOf([&] {
        readPacket<PrimerPack>(joined({otherKey, {8, 0, 0, 0, 0, 0, 0, 0, 18}}));
    }),
        L"InvalidKey: Trying to create a Primer from a KLV with a invalid primerPack Key.");
}

TEST(PrimerPack, OutgrowsTheLengthFieldThatItWasReadWith)
{
    PrimerPack primer = readPacket<PrimerPack>(joined({KEY, {8, 0, 0, 0, 0, 0, 0, 0, 18}}));
    // Seven items need 8 + 7 * 18 = 134 bytes, over the 127 that one length byte can tell; six
    // would still fit. All share a label, yet each has its own tag and counts.
    for (std::uint8_t i = 0; i < 7; ++i)
        primer.add(tag(i), A);
    Bytes const bytes = written(primer);
    EXPECT_EQ(bytes.size(), primer.serializedSize());
    EXPECT_EQ(readPacket<PrimerPack>(bytes).count(), 7u);
}

} // namespace
