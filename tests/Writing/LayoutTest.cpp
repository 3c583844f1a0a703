/*
 * Compares the partitions of written files with one-line descriptions, then runs through 512
 * combinations of settings to see that essence and indexes come through whole. Each case starts
 * with a fresh Production and Creator, writes all units into memory and has WalkedFile parse the
 * bytes. In a description, H, B, F and G stand for header, body, footer and generic stream
 * partitions, 3*2 for two elements under BodySID 3, and index3:0-2 for a segment of that BodySID
 * over edit units 0 and 1.
 */
#include "Fixtures.h"

#include <functional>

namespace Quorvel::Tests {
namespace {

using Setup = std::function<void(Production&, Creator&)>;

struct LayoutCase {
    char const* name;
    Setup setup;
    char const* layout;
};

void expectLayouts(bool indexesAfterEssence, std::vector<LayoutCase> const& cases)
{
    for (LayoutCase const& c : cases) {
        SCOPED_TRACE(c.name);
        Production production;
        MemoryFile file;
        Creator creator(indexesAfterEssence, production.metadata, file, 0, 0, {});
        c.setup(production, creator);
        production.writeUnits(creator);
        EXPECT_EQ(WalkedFile(file.bytes).layout(), c.layout);
    }
}

/// Returns the setup of five edit units, cut after every two, with one more setting.
template <typename Value>
Setup cutStreamWith(
    void (PullCreator::*setting)(Value), std::type_identity_t<Value> value, IndexTableGeneration footer = INDEX_NONE)
{
    // Everything is captured by value because the setup runs after this function has returned. The
    // type of the value follows from the setter alone, so a literal 2 converts to whatever the
    // setter takes.
    return [=](Production& production, Creator& creator) {
        production.add(creator, 5, INDEX_NEW_SEGMENTS, footer);
        creator.masterEditUnitsPerPartition(2);
        (creator.*setting)(value);
    };
}

// With five edit units and a cut after every two, the essence falls into 2, 2 and 1. Where no
// setting moves it, the segment of each part opens the next partition.
TEST(Layout, OfOneStream)
{
    using P = PullCreator;
    expectLayouts(false,
        {
            {"no stream", [](auto&, auto&) {}, "H meta | F meta"},
            {"no stream and no essence in the header", [](auto&, auto& c) { c.headerPartitionHasEssence(false); },
                "H meta | F meta"},
            {"the defaults", [](auto& p, auto& c) { p.add(c, 5); }, "H meta 1*5 | B index1:0-5 | F meta"},
            {"a cut by seconds",
                [](auto& p, auto& c) {
                    p.add(c, 5, INDEX_NONE, INDEX_ALL_SEGMENTS);
                    // A tenth of a second is 2.5 edit units at 25/1. The cut comes at the first
                    // whole unit that reaches it, so the header takes 3 units and the next
                    // partition 2.
                    c.masterSecondsPerPartition({1, 10});
                },
                "H meta 1*3 | B 1*2 | F meta index1:0-3 index1:3-5"},
            {"no essence in the header", cutStreamWith(&P::headerPartitionHasEssence, false),
                "H meta | B 1*2 | B index1:0-2 1*2 | B index1:2-4 1*1 | B index1:4-5 | F meta"},
            {"separate index partitions", cutStreamWith(&P::createSeparatePartitionsForIndex, true),
                "H meta 1*2 | B index1:0-2 | B 1*2 | B index1:2-4 | B 1*1 | B index1:4-5 | F meta"},
            {"the index on the next partition",
                cutStreamWith(&P::indexTableIsOnNextBodyPartition, true, INDEX_NEW_SEGMENTS),
                "H meta 1*2 | B 1*2 | B index1:0-2 index1:2-4 1*1 | B index1:4-5 | F meta"},
            {"repeated metadata", cutStreamWith(&P::metadataRepetitionPeriod, 2),
                "H meta 1*2 | B index1:0-2 1*2 | B meta index1:2-4 1*1 | B index1:4-5 | F meta"},
            {"a footer with only the index", cutStreamWith(&P::footerHasMetadata, false, INDEX_NEW_SEGMENTS),
                "H meta 1*2 | B index1:0-2 1*2 | B index1:2-4 1*1 | F index1:4-5"},
            {"the index before the footer", cutStreamWith(&P::indexSerializedBeforeFooter, true, INDEX_NEW_SEGMENTS),
                "H meta 1*2 | B index1:0-2 1*2 | B index1:2-4 1*1 | B index1:4-5 | F meta"},
            {"a constant size that the header indexes",
                [](auto& p, auto& c) {
                    // SEGMENT_AUTOMATIC gives these units of constant size a single segment with a
                    // duration of 0, printed as 0-0. Such a segment can stand in the header, ahead
                    // of the essence it describes.
                    c.addEssenceContainer(p.frameWrapped(5), INDEX_NEW_SEGMENTS, INDEX_NONE, false, SEGMENT_AUTOMATIC);
                    c.headerPartitionHasEssence(false);
                    c.useFirstContainerForIndexTableGenerationOnHeader(true);
                },
                "H meta index1:0-0 | B 1*5 | F meta"},
            {"no index in the header",
                [](auto& p, auto& c) {
                    c.addEssenceContainer(p.frameWrapped(5), INDEX_NEW_SEGMENTS, INDEX_NONE, false, SEGMENT_AUTOMATIC);
                    c.headerPartitionHasIndex(false);
                },
                "H meta 1*5 | B index1:0-0 | F meta"},
        });
}

TEST(Layout, OfSeveralStreams)
{
    expectLayouts(false, {
                             {"turns of two and a half edit units",
                                 [](auto& p, auto& c) {
                                     p.add(c, 7, INDEX_NONE);
                                     p.add(c, 4, INDEX_NONE);
                                     // What one turn overruns is taken off the next. BodySID 1
                                     // reaches 2.5 units at 3 and 5 units at 5, and ends at 7
                                     // before it reaches 7.5, so its turns hold 3, 2 and 2 units.
                                     c.partitionMultiplexPeriod({1, 10});
                                 },
                                 "H meta 1*3 | B 3*3 | B 1*2 | B 3*1 | B 1*2 | F meta"},
                             {"a generic stream before two containers that index for the footer",
                                 [](auto& p, auto& c) {
                                     // The generic stream takes BodySID 1, which leaves 3 and 5
                                     // for the containers. Their indexes do not share a partition:
                                     // that of 3 gets a body partition, and that of 5 goes to the
                                     // footer.
                                     c.addGenericStream(genericStream(2, 64), 64);
                                     p.add(c, 3, INDEX_NONE, INDEX_ALL_SEGMENTS);
                                     p.add(c, 4, INDEX_NONE, INDEX_ALL_SEGMENTS);
                                 },
                                 "H meta | G 1*2 | B 3*3 | B 5*4 | B | B index3:0-3 | F meta index5:0-4"},
                             {"a generic stream alone", [](auto&, auto& c) { c.addGenericStream(genericStream(2), 1); },
                                 "H meta | G 1*2 | F meta"},
                             {"a limit that is reached within the packets of a generic stream",
                                 [](auto&, auto& c) {
                                     c.addGenericStream(genericStream(2), 1);
                                     c.masterEditUnitsPerPartition(1);
                                 },
                                 "H meta | G 1*1 | G 1*1 | F meta"},
                             {"an external container",
                                 [](auto& p, auto& c) {
                                     // The external container uses up no BodySID, so the next one
                                     // still gets 1, and none of its nine edit units turns up in
                                     // the file.
                                     c.addEssenceContainer(
                                         p.frameWrapped(9), INDEX_NONE, INDEX_NONE, true, SEGMENT_AUTOMATIC);
                                     p.add(c, 2, INDEX_NONE);
                                 },
                                 "H meta 1*2 | F meta"},
                         });
}

TEST(Layout, WithIndexesAfterEssence)
{
    // Both streams ask for new segments in the body and all segments in the footer. With separate
    // index partitions the index of BodySID 3 is expected twice, without them only in the footer.
    auto const twoStreams = [](bool separate) {
        return [=](Production& p, Creator& c) {
            p.add(c, 3, INDEX_NEW_SEGMENTS, INDEX_ALL_SEGMENTS);
            p.add(c, 4, INDEX_NEW_SEGMENTS, INDEX_ALL_SEGMENTS);
            c.createSeparatePartitionsForIndex(separate);
        };
    };
    expectLayouts(true, {
                            {"separate index partitions", twoStreams(true),
                                "H meta 1*3 | B index1:0-3 | B 3*4 | B index3:0-4 | F meta index3:0-4"},
                            {"no separate index partitions", twoStreams(false),
                                "H meta 1*3 | B 3*4 | B index1:0-3 | F meta index3:0-4"},
                            {"turns that wait for a cut",
                                [](auto& p, auto& c) {
                                    p.add(c, 7, INDEX_NONE);
                                    p.add(c, 4, INDEX_NONE);
                                    c.headerPartitionHasEssence(false);
                                    // A turn is one edit unit here, but the stream changes only at
                                    // a cut after three, so the 7 and 4 units fall into 3, 3, 3, 1
                                    // and 1.
                                    c.partitionMultiplexPeriod({1, 25});
                                    c.masterEditUnitsPerPartition(3);
                                },
                                "H meta | B 1*3 | B 3*3 | B 1*3 | B 3*1 | B 1*1 | F meta"},
                        });
}

TEST(Layout, NoCombinationOfSettingsLosesEssenceOrAnIndex)
{
    std::pair<IndexTableGeneration, IndexTableGeneration> const strategies[] = {{INDEX_NEW_SEGMENTS, INDEX_NONE},
        {INDEX_NONE, INDEX_NEW_SEGMENTS}, {INDEX_NEW_SEGMENTS, INDEX_NEW_SEGMENTS},
        {INDEX_ALL_SEGMENTS, INDEX_ALL_SEGMENTS}};
    constexpr int SETTINGS = 7;
    // The low seven bits switch the settings, and the two above them choose the strategy.
    // Combination 300, for instance, is 2 * 128 + 44: strategy 2, with settings 2, 3 and 5 on.
    for (unsigned int combination = 0; combination < 4u << SETTINGS; ++combination) {
        SCOPED_TRACE(combination);
        auto const isOn = [=](int setting) { return (combination >> setting & 1) != 0; };
        auto const [body, footer] = strategies[combination >> SETTINGS];
        Production production;
        MemoryFile file;
        Creator creator(isOn(0), production.metadata, file, 0, 0, {});
        creator.headerPartitionHasEssence(isOn(1));
        creator.createSeparatePartitionsForIndex(isOn(2));
        creator.indexTableIsOnNextBodyPartition(isOn(3));
        creator.masterEditUnitsPerPartition(isOn(4) ? 2 : 0);
        creator.partitionMultiplexPeriod({isOn(5) ? 3 : 0, 25});
        if (isOn(6))
            creator.addGenericStream(genericStream(4), 1);
        std::map<std::uint32_t, int> lengths;
        // The returned BodySID is the key, since a generic stream shifts the numbers: they are 1,
        // 3 and 5 without it, and 3, 5 and 7 with it.
        for (int const length : {7, 1, 4})
            lengths[production.add(creator, length, body, footer)] = length;
        production.writeUnits(creator);

        WalkedFile const walked(file.bytes);
        for (auto const& [bodySID, length] : lengths) {
            ASSERT_TRUE(walked.essenceOf(bodySID) == samples(length)) << walked.layout();
            // The count stops at the first gap, so it equals the length only if the segments join
            // up from 0 to the end.
            ASSERT_EQ(walked.indexedEditUnitsOf(bodySID), length) << walked.layout();
        }
    }
}

} // namespace
} // namespace Quorvel::Tests
