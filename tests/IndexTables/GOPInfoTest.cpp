/*
 * Checks how an index segment derives groups of pictures from its entries and, from them, the
 * place where each stored picture is displayed. Segments are cut out of one short sequence, so a
 * GOP can be split between neighbours. What a segment cannot know alone stays at -1 until
 * updateMissingInfo joins it with the next or the previous one.
 */
#include <Quorvel/IndexTables/IndexTableSegmentWithGOPInfo.h>
#include <Support/Bytes.h>
#include <Support/Failure.h>

#include <gmock/gmock.h>

namespace Quorvel::IndexTables {
namespace {

using namespace Tests;
using Segment = IndexTableSegmentWithGOPInfo;
using testing::ElementsAre;

// The temporal offset belongs to the display position with the same number as the entry, not to
// the picture stored there. Position 1 has offset 1, so it shows stored picture 2, which is B1.
// The key frame offset does belong to the stored picture: B4 at 5 has -5 and leans on I0, which
// makes its GOP open.
struct Picture {
    char type;
    signed char temporalOffset;
    signed char keyFrameOffset;
};

/// These are a closed and an open GOP, stored as I0 P3 B1 B2 I6 B4 B5 P7.
std::vector<Picture> const PICTURES{
    {'I', 0, 0}, {'P', 1, -1}, {'B', 1, -2}, {'B', -2, -3}, {'I', 1, 0}, {'B', 1, -5}, {'B', -2, -6}, {'P', 0, -3}};

// Makes a segment of the pictures from begin up to, but not including, end. It is written and
// parsed again because the GOPs are worked out from a packet that is read.
std::unique_ptr<Segment> segmentOf(int begin, int end)
{
    IndexTableSegment made(4);
    made.indexStartPosition(Types::Position(begin));
    made.indexDuration(Types::Length(end - begin));
    for (int i = begin; i < end; ++i) {
        auto const [type, temporalOffset, keyFrameOffset] = PICTURES[i];
        made.addIndexEntry(
            i - begin, IndexEntry(temporalOffset, keyFrameOffset, type == 'I', false, type != 'I', type == 'B', 0));
    }
    Bytes const bytes = written(made);
    DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
    std::uint64_t skipped = 0;
    return std::make_unique<Segment>(*KLV::Reader(source).nextKLV(skipped, 0), nullptr);
}

/// Appends where each entry is displayed, or -1 when that is not known.
void appendDisplayPositions(Segment const& segment, std::vector<long long>& positions)
{
    for (std::uint32_t i = 0; i < segment.indexEntryCount(); ++i) {
        GOPInfo const& info = *segment.gopInfo(i);
        // Subtracting the gap brings both positions to the same GOP before they are compared. P3
        // is stored at 1 and displayed at 3 of its GOP, so its distance is 2 and it lands on 1 + 2
        // = 3.
        int const distance = info.displayGopPosition - info.gopGap(segment.gopIndex2SizeMap()) - info.gopPosition;
        bool const isKnown = info.gopPosition >= 0 && info.displayGopPosition >= 0;
        positions.push_back(isKnown ? segment.indexStartPosition().value() + i + distance : -1);
    }
}

TEST(GOPInfo, TellsTheSizeOfEachGOPAndWhetherItIsClosed)
{
    auto const segment = segmentOf(2, 8);
    std::vector<std::tuple<int, std::uint32_t, bool>> gops;
    for (auto const& [index, gop] : segment->gopIndex2SizeMap())
        gops.emplace_back(index, gop.size, gop.closed);
    EXPECT_THAT(gops, ElementsAre(std::tuple(0, 2, false), std::tuple(1, 4, false)));
    EXPECT_TRUE(segmentOf(0, 8)->gopIndex2SizeMap().at(0).closed);
    EXPECT_EQ(segment->gopInfo(1)->gopPosition, -1);
    EXPECT_EQ(exceptionOf([&] { segment->gopInfo(6); }), L"IndexOutOfBounds");
}

TEST(GOPInfo, GivesTheDisplayOrderWhereverASegmentEnds)
{
    for (int border = 1; border < 8; ++border) {
        auto const first = segmentOf(0, border);
        auto const second = segmentOf(border, 8);
        // One call has to complete both sides. With the border at 2, the second segment begins
        // inside a GOP whose start only the first one holds.
        first->updateMissingInfo(nullptr, second.get());
        std::vector<long long> positions;
        appendDisplayPositions(*first, positions);
        appendDisplayPositions(*second, positions);
        EXPECT_THAT(positions, ElementsAre(0, 3, 1, 2, 6, 4, 5, 7)) << "border at " << border;
    }
}

TEST(GOPInfo, CountsTheGapAcrossGOPs)
{
    std::map<int, GOPStructuralInfo> const gops{{-1, {5}}, {0, {6}}, {1, {3}}};
    // The gap is the size of the GOPs from the lower index up to the higher, here 5 + 6, and its
    // sign turns with the direction. GOP 2 is missing from the map, which makes the gap 0.
    EXPECT_EQ((GOPInfo{0, 0, 1, -1}.gopGap(gops)), 11);
    EXPECT_EQ((GOPInfo{0, 0, -1, 1}.gopGap(gops)), -11);
    EXPECT_EQ((GOPInfo{0, 0, 2, 0}.gopGap(gops)), 0);
}

TEST(GOPInfo, RefusesBordersThatCannotBeCompleted)
{
    auto const last = segmentOf(4, 8);
    // Picture 3 is missing between these two segments. The next pair does adjoin, but the earlier
    // one starts with P3 and so has no start of its GOP either.
    EXPECT_EQ(exceptionOf([&] { last->updateMissingInfo(segmentOf(0, 3).get(), nullptr); }), L"InvalidIndexSegment");
    EXPECT_EQ(exceptionOf([&] { last->updateMissingInfo(segmentOf(1, 4).get(), nullptr); }), L"NotImplemented");

    auto const alone = segmentOf(0, 3);
    // The entry for display position 3, which would lead back to P3, is outside these three. P3 is
    // given the first position behind them.
    alone->updateMissingIndex(1, alone.get());
    EXPECT_EQ(alone->gopInfo(1)->displayGopPosition, 3);
}

} // namespace
} // namespace Quorvel::IndexTables
