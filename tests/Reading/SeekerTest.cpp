/*
 * Checks how edit units and their elements are mapped to byte offsets, and how index entries lead
 * to the start of decoding and to the display order. A case lists index segments, from which
 * Sought builds a small file and a seeker over it. Offsets of whole edit units can be asked for at
 * once, but questions about single elements need learnElements() first, which takes the elements
 * from the essence. A position that cannot be given comes back as NOT_AVAILABLE, while
 * contradictions within an index are expected to throw.
 */
#include "MadeFile.h"

#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/MXFIO/PosTableFixingDecisionListener.h>
#include <Quorvel/MXFIO/Seeker.h>

namespace Quorvel::Tests {
namespace {

using namespace MXFIO;
using IndexTables::DeltaEntry;
using IndexTables::IndexEntry;

constexpr long long NOT_AVAILABLE = -1;

/// This is a seeker over a file with the segments in its footer.
struct Sought {
    explicit Sought(std::vector<Segment> const& segments, Bytes const& body = packet(PICTURE, "e"),
        Templates::SharedPtr<ContentStorageProfile> const& profile = nullptr)
        : reader(MadeFile{{{}, {body}, {.index = bytesOf(segments)}}}.bytes()),
          seeker(reader, true, BODY_SID, INDEX_SID, false, profile)
    {
    }

    // The order of the list is the order in the file. An empty list gives no bytes, which is how a
    // case gets a seeker without an index.
    static Bytes bytesOf(std::vector<Segment> const& segments)
    {
        Bytes bytes;
        for (Segment const& segment : segments)
            bytes = joined({bytes, segment.bytes()});
        return bytes;
    }
    // Reads the partition behind the header, where the body is. Contradictions between the index
    // and the essence show up as exceptions here, before any offset is asked for.
    void learnElements(bool wrappingUndetermined = false)
    {
        seeker.fillTrackNumbers(reader.nextPartition(reader.headerPartition()), 0, false, false, wrappingUndetermined);
    }
    // The conditional expression is unsigned, so NOT_AVAILABLE becomes the largest value for a
    // moment and turns back into -1 on return.
    long long offsetOf(long long editUnit) const
    {
        std::uint64_t offset = 0;
        return seeker.byteOffsetForEditUnit(editUnit, offset) ? offset : NOT_AVAILABLE;
    }
    long long offsetOf(long long editUnit, std::uint32_t trackNumber) const
    {
        std::uint64_t offset = 0;
        return seeker.byteOffsetForElement(editUnit, trackNumber, offset) ? offset : NOT_AVAILABLE;
    }
    long long decodingStartOf(long long editUnit) const
    {
        long long position = 0;
        return seeker.seekToRandomAccessPosition(editUnit, position) ? position : NOT_AVAILABLE;
    }

    // The reader must be declared before the seeker, since members are initialised in this order
    // and the seeker is built from the reader.
    ReaderOf<> reader;
    Seeker seeker;
};

IndexEntry keyFrame(bool randomAccess = true) { return {0, 0, randomAccess, false, false, false, 0}; }

// The parameters stand in the opposite order to the fields of the entry. The casts keep the low
// eight bits, so a distance of -129 is stored as 127.
IndexEntry predicted(int keyFrameOffset, int temporalOffset = 0)
{
    return {static_cast<signed char>(temporalOffset), static_cast<signed char>(keyFrameOffset), false, false, true,
        false, 0};
}

TEST(Seeker, MapsEditUnitsToOffsets)
{
    struct Case {
        char const* what;
        std::vector<Segment> segments;
        long long editUnit;
        long long offset;
    };
    // Unit 150 starts after 3000 + 99 * 1000 + 50 * 1000 = 152'000 bytes. Only the very first unit
    // differs in size, which is accepted, unlike the two mixtures at the end of this test.
    std::vector<Segment> const firstDiffers{{0, 1, 3000}, {1, 99, 1000}, {100, 100, 1000}};
    Segment const variable{.entries = entriesAt({0, 70, 90})};
    // The product of 2^60 and 2000 does not fit into 64 bits and must be refused, not wrapped. A
    // lone segment goes on beyond its duration, which gives 5 * 3000, but the size of the units in
    // a gap is unknown. Entries reach no further than the last of them.
    Case const cases[] = {
        {"constant size", {{0, 0, 2000}}, 7, 14'000},
        {"an offset beyond all files", {{0, 0, 2000}}, 1LL << 60, NOT_AVAILABLE},
        {"before the start", {{0, 0, 2000}}, -1, NOT_AVAILABLE},
        {"a first unit of its own size", firstDiffers, 150, 152'000},
        {"the unit behind it", firstDiffers, 1, 3000},
        {"a lone segment of one unit", {{0, 1, 3000}}, 5, 15'000},
        {"constant size behind a gap", {{500, 10, 1000}}, 505, NOT_AVAILABLE},
        {"no duration behind a gap", {{500, 0, 1000}, {600, 0, 10}}, 0, 0},
        {"an entry", {variable}, 2, 90},
        {"behind the entries", {variable}, 3, NOT_AVAILABLE},
        {"no index and no average", {}, 3, 0},
    };
    for (Case const& c : cases)
        EXPECT_EQ(Sought(c.segments).offsetOf(c.editUnit), c.offset) << c.what;

    EXPECT_THAT(failureOf([&] { Sought({variable, {3, 10, 1000}}).offsetOf(5); }), HasSubstr(L"Mixed mode of CBE"));
    long long position = 0;
    EXPECT_THAT(failureOf([&] {
        Sought({{0, 100, 4000}, {100, 100, 4100}}).seeker.seekPosition(150, position);
    }),
        HasSubstr(L"Found two CBE Index Table Segments with different edit unit byte count"));
}

TEST(Seeker, GoesByTheAverageWithoutAnIndex)
{
    Sought sought({});
    EXPECT_EQ(sought.seeker.averageEditUnitByteCount(), -1);
    EXPECT_EQ(sought.seeker.getDurationFromIndexTable(), -1);
    sought.seeker.recalculateAverageEditUnit(1001, 3);
    // The average of 1001 / 3 must not be cut to 333 before it is multiplied: 2 * 1001 / 3 gives
    // 667, not 666.
    EXPECT_EQ(sought.offsetOf(2), 667);
    sought.seeker.editUnitCompleted(2, 7000);
    // Two units in 7000 bytes make an average of 3500, which replaces the former one.
    EXPECT_EQ(sought.offsetOf(3), 10'500);
}

/// The system item has two packets, and a fill item follows the picture. The sound starts at byte 100 of 125.
Bytes const PACKAGE = joined(
    {packet(SYSTEM, "s"), packet(SYSTEM + 0x100, "t"), packet(PICTURE, "pictures"), fill(10), packet(SOUND, "sound")});
// With 20 bytes of key and length per packet, the two system packets start at 0 and 21, the
// picture at 42 and the fill at 70. The second package repeats this from byte 125, where edit unit
// 1 begins.
Bytes const TWO_PACKAGES = joined({PACKAGE, PACKAGE});

TEST(Seeker, PlacesElementsOnlyByDeltaEntriesThatFit)
{
    std::vector<IndexEntry> entries = entriesAt({0, 125});
    // Slice 1 starts 100 bytes into each edit unit. A delta entry for the sound can thus say slice
    // 1 and 0 bytes, or slice 0 and 100 bytes, and both lead to 125 + 100 = 225.
    for (IndexEntry& entry : entries)
        entry.addSliceOffset(0, 100);
    struct Case {
        char const* what;
        std::vector<DeltaEntry> deltas;
        std::size_t elements;
        long long pictureOffset;
        long long soundOffset;
    };
    // Delta entries make one element of the two system packets; without them, four elements
    // remain. The offset expected for the picture is 125, where the system item before it starts,
    // and not 125 + 42. A delta of 50 falls between the picture at 42 and the sound at 100, so
    // neither can be placed.
    Case const cases[] = {
        {"a slice for the sound", {{0, 0, 0}, {-1, 0, 42}, {0, 1, 0}}, 3, 125, 225},
        {"one slice", {{0, 0, 0}, {-1, 0, 42}, {0, 0, 100}}, 3, 125, 225},
        {"no entry for the sound", {{0, 0, 0}, {-1, 0, 42}}, 3, 125, NOT_AVAILABLE},
        {"an entry inside the picture", {{0, 0, 0}, {-1, 0, 42}, {0, 0, 50}}, 3, NOT_AVAILABLE, NOT_AVAILABLE},
        {"no entries", {}, 4, NOT_AVAILABLE, NOT_AVAILABLE},
    };
    for (Case const& c : cases) {
        SCOPED_TRACE(c.what);
        Sought sought({{.entries = entries, .deltas = c.deltas}}, TWO_PACKAGES);
        sought.learnElements();
        EXPECT_EQ(sought.seeker.elementsCount(), c.elements);
        EXPECT_EQ(sought.seeker.elements().back(), 0x16000101U);
        EXPECT_EQ(sought.seeker.temporalReorderingTrackNumber(), c.deltas.empty() ? 0 : PICTURE);
        EXPECT_EQ(sought.offsetOf(1, PICTURE), c.pictureOffset);
        // Adding 0x20000 changes the second byte of the track number. The sound is found
        // nevertheless, and the list of elements above has this byte as zero.
        EXPECT_EQ(sought.offsetOf(1, SOUND + 0x20000), c.soundOffset);
        EXPECT_EQ(sought.seeker.elementIndexForTrack(trackNumber2Key(Types::UInt32(SOUND)), true), 0U);
    }
}

TEST(Seeker, HoldsTheFirstPackageAgainstAConstantSize)
{
    std::vector<DeltaEntry> const deltas{{0, 0, 0}, {0, 0, 42}, {0, 0, 100}};
    Sought sought({{.editUnitByteCount = 125, .deltas = deltas}}, TWO_PACKAGES);
    sought.learnElements();
    // The picture reaches from 42 to 100, so its 58 bytes include the fill behind it. The sound
    // takes the remaining 25 of 125.
    EXPECT_EQ(sought.seeker.maximumEditUnitSize(PICTURE, 0), 58U);
    EXPECT_EQ(sought.seeker.maximumEditUnitSize(SOUND, 0), 25U);
    EXPECT_EQ(exceptionOf([&] { sought.offsetOf(0, COMPOUND); }), L"KeyNotFound");

    auto const learn = [](Segment const& segment, bool wrappingUndetermined) {
        return failureOf([&] { Sought({segment}, TWO_PACKAGES).learnElements(wrappingUndetermined); });
    };
    EXPECT_THAT(learn({.editUnitByteCount = 128}, false), HasSubstr(L"Edit Unit Byte Count is different"));
    // The package measures 125 bytes, not 128. The difference is tolerated only as long as the
    // wrapping is undetermined.
    EXPECT_EQ(learn({.editUnitByteCount = 128}, true), L"");
    EXPECT_EQ(learn({.editUnitByteCount = 125, .deltas = {{0, 0, 0}, {0, 0, 42}, {0, 1, 0}}}, false), L"");
    // Byte 21 is the start of the second system packet, so this delta entry would index the system
    // item twice.
    EXPECT_THAT(learn({.editUnitByteCount = 125, .deltas = {{0, 0, 0}, {0, 0, 21}}}, false),
        HasSubstr(L"The current file indexes more than one System element."));
}

TEST(Seeker, FindsTheKeyFrameOfLongGOPs)
{
    Segment segment{.entries = {keyFrame(), predicted(-5), keyFrame()}};
    for (int distance = 1; distance < 400; ++distance)
        segment.entries.push_back(predicted(-distance)); // The offset wraps, as some writers let it.
    Sought const sought({segment});
    EXPECT_EQ(sought.decodingStartOf(1), 0) << "The offset leads before the first edit unit.";
    // Unit 300 is 298 behind its key frame, but -298 is stored as -42 and seems to lead to unit
    // 258. For unit 200, -198 becomes 58 and even points forwards. Both must still arrive at 2.
    for (long long const editUnit : {2, 100, 200, 300, 401})
        EXPECT_EQ(sought.decodingStartOf(editUnit), 2) << editUnit;
    EXPECT_EQ(sought.decodingStartOf(402), NOT_AVAILABLE);
}

TEST(Seeker, GoesBackToARandomAccessFlagOnRequest)
{
    auto const profile = profileWith([](Profile& p) { p.checksRandomAccessFlag = true; });
    // Asks about the last entry, so the list must not be empty.
    auto const startOfLast = [&](std::vector<IndexEntry> const& entries) {
        return Sought({{.entries = entries}}, packet(PICTURE, "e"), profile).decodingStartOf(entries.size() - 1);
    };
    // Entry 3 leads to entry 2, a key frame without the flag, so the search has to go on to entry
    // 0. If no entry has the flag, there is no answer.
    EXPECT_EQ(startOfLast({keyFrame(), predicted(-1), keyFrame(false), predicted(-1)}), 0);
    EXPECT_EQ(startOfLast({keyFrame(), predicted(+1), keyFrame(false)}), 0) << "The offset leads forwards.";
    EXPECT_EQ(startOfLast({keyFrame(false), predicted(-1)}), NOT_AVAILABLE);
    // The offset of the last entry leads to another predicted picture, which is an error and not a
    // reason to search on.
    EXPECT_EQ(exceptionOf([&] { startOfLast({keyFrame(), predicted(-1), predicted(-1)}); }), L"InvalidFormat");
}

TEST(Seeker, GivesTheDisplayOrderAcrossBordersThatCannotBeCompleted)
{
    // One GOP of 301 pictures, stored as I P B B P B B ..., spans segments that have no key frame.
    std::vector<Segment> segments(4);
    // Each segment takes 80 entries, and the last one 61. Stored picture 79 is displayed at 81 and
    // stored picture 240 at 239, so the answer can lie in the next or the previous segment.
    for (int i = 0; i <= 300; ++i) {
        Segment& segment = segments[i / 80];
        segment.start = i / 80 * 80;
        // The entry at a display position says how far away its picture is stored. Position 3
        // shows the P stored at 1, hence -2, and position 1 the B stored at 2, hence 1.
        segment.entries.push_back(i == 0 ? keyFrame() : predicted(-i, i % 3 == 0 ? -2 : 1));
    }
    Sought const sought(segments);
    for (int stored = 1; stored <= 300; ++stored) {
        // The distance starts with a value that no picture has, so a call that leaves it untouched
        // fails.
        signed char temporalOffset = 0, keyFrameOffset = 0, distance = 99;
        std::uint8_t flags = 0;
        std::uint16_t displayGopPosition = 0;
        bool closed = true;
        ASSERT_TRUE(sought.seeker.fillEditUnitData(
            stored, temporalOffset, flags, keyFrameOffset, distance, displayGopPosition, closed));
        // This is the inverse of the temporal offset, from the stored to the displayed position:
        // the P stored at 1 moves 2 ahead, and each B moves 1 back.
        ASSERT_EQ(distance, stored % 3 == 1 ? 2 : -1) << "stored picture " << stored;
    }
}

TEST(Seeker, ReadsPosTableValuesAsTheHostDecides)
{
    struct Listener final : PosTableFixingDecisionListener {
        bool shouldFixPosTable(std::uint32_t, IndexTables::IndexTableSegmentWithGOPInfo const&) override
        {
            return ++calls > 0;
        }
        int calls = 0;
    };
    struct Case {
        char const* what;
        Rate value;
        Rate editRate;
        bool listens;
        Fraction seconds;
        int calls;
    };
    // A value normally counts edit units, so 1/50 at a rate of 25 is 1/1250 of a second. The
    // listener has it read as seconds instead, but is asked only if the value is not longer than
    // an edit unit: 1/20 exceeds 1/25 and becomes 1/500 unasked. Without an edit rate the result
    // is zero.
    Case const cases[] = {
        {"nobody to ask", {1, 50}, 25, false, {1, 1250}, 0},
        {"small enough for seconds", {1, 50}, 25, true, {1, 50}, 1},
        {"too large for seconds", {1, 20}, 25, true, {1, 500}, 0},
        {"no edit rate", {1, 2}, 0, true, 0, 0},
    };
    for (Case const& c : cases) {
        IndexEntry entry(0);
        entry.addPosTable(0, c.value);
        Sought sought({{.entries = {entry, entry}, .deltas = {{1, 0, 0}}, .rate = c.editRate}});
        sought.learnElements();
        Listener listener;
        sought.seeker.setPosTableFixingDecisionListener(c.listens ? &listener : nullptr);
        EXPECT_EQ(sought.seeker.posTableValueInSeconds(0, PICTURE), c.seconds) << c.what;
        // The second entry has the same value, but the listener must not be asked again: the
        // decision holds for both.
        EXPECT_EQ(sought.seeker.posTableValueInSeconds(1, PICTURE), c.seconds) << c.what;
        EXPECT_EQ(listener.calls, c.calls) << c.what;
    }
}

} // namespace
} // namespace Quorvel::Tests
