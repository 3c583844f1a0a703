/*
 * Checks how an index table segment is read from and written as a packet of tagged local items,
 * and how a table finds the segment for an edit unit. Most segments are parsed from literal items,
 * or written and parsed again. Items have a 16-bit length and entries a width set by separate
 * counts, so much depends on those agreeing, on the order of the items, and on nothing being
 * written when they do not fit.
 */
#include <Quorvel/IndexTables/IndexTable.h>
#include <Quorvel/IndexTables/IndexTableSegmentListener.h>
#include <Support/Bytes.h>
#include <Support/Failure.h>

#include <gmock/gmock.h>

namespace Quorvel::IndexTables {
namespace {

using namespace Tests;
using Types::UInt32;

// Puts the bare items into a packet with the given key and parses it, so that a test can spell out
// items without key and length.
std::unique_ptr<IndexTableSegment> parsed(
    Bytes const& items, KLV::Key const& key = INDEXTABLESEGMENT_KEY, IndexTableSegmentListener* listener = nullptr)
{
    DataIO::Memory::MemoryDataSource source(items.data(), items.size());
    KLV::Packet packet(key, 4, items.size(), source, 0);
    return std::make_unique<IndexTableSegment>(packet, listener);
}

Bytes itemsOf(IndexTableSegment const& segment)
{
    Bytes const packet = written(segment);
    // The 20 bytes in front are the 16-byte key and the 4-byte length, which holds for segments
    // made with a length size of 4.
    return {packet.begin() + 20, packet.end()};
}

Bytes const SLICE_COUNT{0x3F, 0x08, 0, 1, 1};
// The 23 bytes of the item are 8 for count and entry length and 15 for the entry, which is 11 plus
// one slice offset of 4. It can be read only after SLICE_COUNT.
Bytes const ENTRY_WITH_SLICE{
    0x3F, 0x0A, 0, 23, 0, 0, 0, 1, 0, 0, 0, 15, 0, 0, 0x80, 0, 0, 0, 0, 0, 0, 0, 9, 0, 0, 0, 7};

TEST(IndexTableSegment, WritesBackEveryItemThatItKnows)
{
    Bytes const items = joined({
        {0x3C, 0x0A, 0, 16, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}, // InstanceID
        {0x3F, 0x0B, 0, 8, 0, 0, 0, 50, 0, 0, 0, 2},                                // IndexEditRate
        {0x3F, 0x0C, 0, 8, 0, 0, 0, 0, 0, 0, 0, 3},                                 // IndexStartPosition
        {0x3F, 0x0D, 0, 8, 0, 0, 0, 0, 0, 0, 0, 4},                                 // IndexDuration
        {0x3F, 0x05, 0, 4, 0, 0, 0, 5},                                             // EditUnitByteCount
        {0x3F, 0x06, 0, 4, 0, 0, 0, 6},                                             // IndexSID
        {0x3F, 0x07, 0, 4, 0, 0, 0, 7},                                             // BodySID
        SLICE_COUNT, {0x3F, 0x0E, 0, 1, 0},                                         // PosTableCount
        {0x3F, 0x09, 0, 14, 0, 0, 0, 1, 0, 0, 0, 6, 0xFF, 0, 0, 0, 0, 8},           // DeltaEntryArray
        ENTRY_WITH_SLICE, {0x3F, 0x0F, 0, 8, 0, 0, 0, 0, 0, 0, 0, 10},              // ExtStartOffset
        {0x3F, 0x10, 0, 8, 0, 0, 0, 0, 0, 0, 0, 11},                                // VBEByteCount
        {0x3F, 0x11, 0, 1, 1}, {0x3F, 0x12, 0, 1, 0}, {0x3F, 0x13, 0, 1, 1},        // the three Booleans
    });
    // An unknown item goes in front and the key is another one that the parser accepts. The
    // unknown item can be looked up afterwards but is not written, and the key written is the
    // usual one.
    auto const segment = parsed(joined({{0x3F, 0x14, 0, 3, 1, 2, 3}, items}), INDEXTABLESEGMENTV10_KEY);
    EXPECT_EQ(itemsOf(*segment), items);
    EXPECT_EQ(KLV::Key(written(*segment).data()), INDEXTABLESEGMENT_KEY);
    EXPECT_EQ(segment->unknownElements().at(0).value->serializedSize(), 3U);

    EXPECT_EQ(segment->indexEditRate().value(), 25);
    // The values run from 5 to 11 in the order of the items, so a mix-up of two fields shows at
    // once.
    EXPECT_THAT(
        (std::vector<unsigned long long>{segment->editUnitByteCount()->value(), segment->indexSID()->value(),
            segment->bodySID().value(), segment->deltaEntry(0).elementDelta(), segment->indexEntry(0).streamOffset(),
            segment->extStartOffset()->value(), segment->vbeByteCount()->value()}),
        testing::ElementsAre(5, 6, 7, 8, 9, 10, 11));
    EXPECT_EQ(segment->indexStartPosition().value(), 3);
    EXPECT_EQ(segment->indexDuration().value(), 4);
    EXPECT_FALSE(segment->singleEssenceLocation()->value());
}

TEST(IndexTableSegment, WritesOptionalItemsOnlyWhilePresent)
{
    IndexTableSegment segment(4);
    // The 84 bytes are 20 for key and length, 20 for InstanceID, 12 each for edit rate, start and
    // duration, and 8 for BodySID. An item costs 4 bytes for tag and length beside its value.
    EXPECT_EQ(written(segment).size(), 84U);
    // A value of 0 still counts as present and adds 4 + 4 bytes. Only the reset takes the item
    // away.
    segment.editUnitByteCount(UInt32(0));
    EXPECT_EQ(written(segment).size(), 92U);
    segment.resetEditUnitByteCount();
    EXPECT_EQ(written(segment).size(), 84U);
    // A set without InstanceID gets a fresh one at each parsing.
    EXPECT_NE(parsed({})->instanceUID(), parsed({})->instanceUID());
}

TEST(IndexTableSegment, RefusesDamagedItems)
{
    std::wstring const tooShort = L"InvalidLength: Invalid data size in Value in the IndexTable Segment";
    // Entries in front of their SliceCount are refused because the width is still taken to be 11,
    // while the array says 15. In the long number, 2 of the 6 bytes are left over once the value
    // has been read.
    std::tuple<char const*, Bytes, std::wstring> const cases[] = {
        {"a stray byte", {0x3F}, L"InvalidLength: Invalid data size in Value"},
        {"half a length", {0x3F, 0x05, 0}, tooShort},
        {"a short number", {0x3F, 0x05, 0, 2, 0, 0}, tooShort},
        {"an item beyond the set", {0x3F, 0x14, 0, 9, 0}, tooShort},
        {"entries before their SliceCount", joined({ENTRY_WITH_SLICE, SLICE_COUNT}), tooShort},
        {"a long number", {0x3F, 0x05, 0, 6, 0, 0, 0, 0, 0, 0},
            L"InvalidLength: Invalid data size in Local Value. Value still contains data to be read."},
    };
    for (auto const& [what, items, failure] : cases)
        EXPECT_EQ(failureOf([&, &items = items] { parsed(items); }), failure) << what;
    EXPECT_EQ(exceptionOf([] { parsed({}, KLV::fillItemKey()); }), L"InvalidIndexSegment");
}

TEST(IndexTableSegment, ShowsEachItemToItsListenerFirst)
{
    struct Listener : IndexTableSegmentListener {
        void localItem(Types::LocalTag const& tag, KLV::Value& value) override
        {
            // The remaining size tells whether the value has been touched: 1 and 23 are the full
            // lengths, so the listener comes before the segment's own reading.
            seen.emplace_back(tag[1], value.remaining());
        }
        std::vector<std::pair<int, int>> seen;
    } listener;
    parsed(joined({SLICE_COUNT, ENTRY_WITH_SLICE}), INDEXTABLESEGMENT_KEY, &listener);
    EXPECT_THAT(listener.seen, testing::ElementsAre(std::pair(0x08, 1), std::pair(0x0A, 23)));
}

TEST(IndexTableSegment, KeepsItsCountsTrueToItsEntries)
{
    IndexEntry sliced(0);
    sliced.addSliceOffset(0, 7);
    IndexTableSegment segment(4);
    EXPECT_THAT(failureOf([&] { segment.addIndexEntry(0, sliced); }),
        testing::StartsWith(L"InvalidElement: Error: NSL in segment has value: 0 while IndexEntry has NSL: 1\n"));
    EXPECT_EQ(exceptionOf([&] { segment.addIndexEntry(1, IndexEntry(0)); }), L"IndexOutOfBounds");

    segment.sliceCount(Types::UInt8(1)); // Neither failure has left an array behind.
    segment.addIndexEntry(0, sliced);
    segment.removeIndexEntry(0);
    // The array is empty by now but keeps its width of one slice, so the count may not move away
    // from it.
    EXPECT_EQ(exceptionOf([&] { segment.sliceCount(Types::UInt8(2)); }), L"InvalidIndexSegment");
    segment.resetIndexEntryArray();
    // Dropping the array drops the count as well. The entry added next brings its own count along,
    // without which the 15-byte entry could not be parsed again.
    EXPECT_EQ(segment.sliceCount(), nullptr);
    segment.addIndexEntry(0, sliced);
    EXPECT_EQ(parsed(itemsOf(segment))->indexEntry(0).sliceOffset(0), 7U);
}

TEST(IndexTableSegment, WritesNothingWhenAnArrayOutgrowsItsLength)
{
    // An item has 16 bits for its length, and the array begins with 8 bytes. So 5,957 entries of
    // 11 bytes fill 65,535 exactly, and one more is too many.
    constexpr std::uint32_t MOST_ENTRIES = (65535 - 8) / 11;
    IndexTableSegment segment(4);
    for (std::uint32_t i = 0; i < MOST_ENTRIES; ++i)
        segment.addIndexEntry(i, IndexEntry(i));
    EXPECT_EQ(parsed(itemsOf(segment))->indexEntryCount(), MOST_ENTRIES);

    segment.addIndexEntry(0, IndexEntry(0));
    DataIO::Memory::MemoryDataSink sink;
    EXPECT_EQ(exceptionOf([&] { segment.serialize(sink); }), L"InvalidLength");
    // The length has to be checked before the key goes out, or the sink would keep half a packet.
    EXPECT_EQ(sink.serializedSize(), 0U);
}

TEST(IndexTableSegment, ReadsEntriesThatOutgrowTheLengthOfTheirItem)
{
    Bytes const editUnitByteCount{0x3F, 0x05, 0, 4, 0, 0, 0, 5};
    // The lengths are 8 + 7,500 * 11 = 82,508 and 8 + 11,915 * 11 = 131,073 bytes. Neither fits
    // the field, so the reader has to go by the count and entry length in the array itself.
    for (std::uint32_t const count : {7'500, 11'915}) { // The second array has the length 1, modulo 65,536.
        IndexEntryArray entries(0, 0);
        for (std::uint32_t i = 0; i < count; ++i)
            entries.append(IndexEntry(i));
        std::uint64_t const length = entries.serializedSize();
        Bytes const tagAndLength{0x3F, 0x0A, static_cast<std::uint8_t>(length >> 8), static_cast<std::uint8_t>(length)};
        Bytes items = joined({tagAndLength, written(entries), editUnitByteCount});

        auto const segment = parsed(items);
        ASSERT_EQ(segment->indexEntryCount(), count);
        EXPECT_EQ(segment->indexEntry(count - 1).streamOffset(), count - 1);
        // The item behind the entries is found only if the reader stopped exactly at their end.
        EXPECT_EQ(segment->editUnitByteCount()->value(), 5U);

        // This takes away the item behind the entries and one byte of the last entry, so that the
        // array promises more than is there.
        items.resize(items.size() - editUnitByteCount.size() - 1);
        EXPECT_EQ(exceptionOf([&] { parsed(items); }), L"InvalidLength") << count << " entries, cut short";
    }
}

TEST(IndexTable, FindsTheLastSegmentThatCoversAnEditUnit)
{
    IndexTable table(1, 3);
    // Adds a segment to the table. The table holds body 3, and a segment of another body is
    // refused.
    auto const add = [&](long long start, long long duration, bool allowDuplicates, std::uint32_t bodySID = 3) {
        auto segment = std::make_unique<IndexTableSegment>(4);
        segment->bodySID(UInt32(bodySID));
        segment->indexStartPosition(Types::Position(start));
        segment->indexDuration(Types::Length(duration));
        table.add(std::move(segment), allowDuplicates);
    };
    add(0, 100, false);
    add(50, 10, false);
    // The same start and duration come a second time, and without permission for duplicates the
    // table silently stays as it is.
    add(50, 10, false);
    add(200, 0, false);
    EXPECT_EQ(table.size(), 3U);
    add(50, 10, true);
    EXPECT_EQ(table.size(), 4U);
    EXPECT_EQ(exceptionOf([&] { add(0, 1, true, 2); }), L"InvalidID");

    // Both segments cover 55 and the later one wins, while 70 falls back to the first. 100 is just
    // past the end of 0 + 100. The segment at 200 has duration 0, which means that it has no end,
    // so it covers 1,000,000. A start of -1 stands for nothing found.
    for (auto const& [editUnit, start] : {std::pair(-1, -1), {55, 50}, {70, 0}, {100, -1}, {1'000'000, 200}}) {
        IndexTableSegment const* const found = table.find(editUnit);
        EXPECT_EQ(found ? found->indexStartPosition().value() : -1, start) << "edit unit " << editUnit;
    }
}

} // namespace
} // namespace Quorvel::IndexTables
