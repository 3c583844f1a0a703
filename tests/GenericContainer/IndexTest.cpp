/*
 * Multiplexes scripted elements, reads the written index table segments back and compares them
 * with the real packet positions. A test describes its elements as scripts, adds them to a
 * multiplexer, and hands the committed source to a Written, which offers the segments, packets and
 * package boundaries for checking. Two tests drive the index table generator directly instead, to
 * reach its numeric limits and its choice of segments for each partition. The expected values
 * cover offsets, the form of the table, key frames, reordering and segment lengths.
 */
#include "Written.h"

#include <Quorvel/GenericContainer/DefaultIndexTableGenerator.h>

#include <algorithm>

namespace Quorvel::GenericContainer {
namespace {

using IndexTables::IndexEntry;
using IndexTables::IndexTableSegment;
using enum MXFIO::IndexTableGeneration;
using enum MXFIO::IndexTableSegmentType;

/// Returns the stream offsets that the delta entries give for a content package.
std::vector<std::uint64_t> indexedOffsets(IndexTableSegment const& segment, std::uint32_t package)
{
    // A segment without index entries describes packages of constant size, so the start of a
    // package is then its number times the edit unit byte count.
    IndexEntry const* const entry = segment.indexEntryCount() != 0 ? &segment.indexEntry(package) : nullptr;
    std::uint64_t const start =
        entry ? entry->streamOffset() : std::uint64_t{package} * segment.editUnitByteCount()->value();
    // Without delta entries the segment tells only where the package begins, which is the offset
    // of its single element.
    if (segment.deltaEntryCount() == 0)
        return {start};
    std::vector<std::uint64_t> offsets;
    for (std::uint32_t index = 0; index < segment.deltaEntryCount(); ++index) {
        auto const& delta = segment.deltaEntry(index);
        // Slice 0 begins with the package, so its delta needs no entry. Later slices begin at
        // offsets that differ between packages and are stored in the index entry, slice n at place
        // n - 1. With a start of 10000, slice 2 at 1500 and a delta of 40, the offset is 11540.
        if (delta.slice() != 0 && !entry)
            throw std::logic_error("The segment has slices, but no index entries.");
        offsets.push_back(
            start + (delta.slice() == 0 ? 0 : entry->sliceOffset(delta.slice() - 1)) + delta.elementDelta());
    }
    return offsets;
}

/// Every element must be indexed, and every offset must lead to a key. A fill item may be left out.
void expectTrueIndex(Written const& written)
{
    ASSERT_EQ(written.segments.size(), 1U);
    IndexTableSegment const& segment = *written.segments[0];
    // The braces make a vector with one element that holds the size, not a vector of that many
    // zeros.
    std::vector<std::uint64_t> keys{written.bytes.size()}; // A fill item at the end may be empty.
    for (auto const& packet : written.packets)
        keys.push_back(packet.offset);

    // There is one boundary more than there are packages, since the last one closes the last
    // package.
    for (std::uint32_t package = 0; package + 1 < written.boundaries.size(); ++package) {
        std::uint64_t const start = written.boundaries[package];
        std::uint64_t const end = written.boundaries[package + 1];
        auto const offsets = indexedOffsets(segment, package);
        EXPECT_THAT(offsets, testing::Each(testing::AnyOfArray(keys)));
        // The last offset may equal the end of the package: an empty fill item there has the same
        // offset as whatever follows it.
        EXPECT_TRUE(
            std::is_sorted(offsets.begin(), offsets.end()) && offsets.front() == start && offsets.back() <= end);
        for (auto const& packet : written.packets) {
            bool const isElement = packet.key[4] == 0x01 && !KLV::isFillItem(packet.key);
            if (isElement && packet.offset >= start && packet.offset < end) {
                EXPECT_THAT(offsets, testing::Contains(packet.offset));
            }
        }
        // The segment may state a constant size only if each package really has it; otherwise the
        // value must be 0.
        EXPECT_THAT(segment.editUnitByteCount()->value(), testing::AnyOf(0U, end - start));
    }
}

/// Its elements have sizes of their own, though a bound makes its analyzer count as constant.
Script const ANC_DATA{
    .kind = Kind::Data, .unitCount = 6, .sizes = {492, 491, 473, 472, 2}, .constant = true, .elementType = 0x02};

TEST(Index, LeadsToEveryElement)
{
    struct Element {
        char const* name;
        Script script;
        bool pad;
    };
    Element const elements[] = {
        {"constant", {.unitCount = 6, .sizes = {700}, .constant = true}, false},
        {"constant but for the last unit", {.unitCount = 6, .sizes = {700, 700, 700, 700, 700, 50}, .constant = true},
            false},
        {"variable", {.unitCount = 6, .sizes = {900, 300, 492}}, false},
        {"unbounded but padded", {.unitCount = 6, .sizes = {900, 300}}, true},
        {"padded", {.unitCount = 6, .sizes = {600, 598}, .bound = 600}, true},
        {"PosTable", {.unitCount = 10, .sizes = {384}, .constant = true, .rate = {125, 3}}, false},
    };
    std::pair<char const*, void (*)(TestMux&)> const paddings[] = {
        {"to elements", [](TestMux&) {}},
        {"to all items", [](TestMux& mux) { mux.paddToItem(200, 0, 3000, 2000, 1000); }},
        {"to the sound item", [](TestMux& mux) { mux.paddToItem(0, 0, 0, 2000, 0); }},
        {"to edit units", [](TestMux& mux) { mux.paddToEditUnit(6000); }},
    };
    // Six by six elements, four paddings, two grids and two types give 576 multiplexes, so the
    // trace has to name the combination that failed.
    for (Element const& first : elements)
        for (Element const& second : elements)
            for (auto const& [padding, pad] : paddings)
                for (unsigned int const kag : {1, 512})
                    for (auto const type : {SEGMENT_AUTOMATIC, SEGMENT_AUTOMATIC_EXTENDED}) {
                        SCOPED_TRACE(testing::Message() << first.name << " and " << second.name << ", padded "
                                                        << padding << ", KAG " << kag << ", type " << type);
                        TestMux mux;
                        // Ties the system item to the padding flags, so that tables with and
                        // without it are both covered without a further loop.
                        if (first.pad == second.pad)
                            mux.addSystemItem();
                        // The element is taken by value because its kind is overwritten, while the
                        // table has to stay as it is for the next round.
                        auto const add = [&](Kind kind, Element element) {
                            element.script.kind = kind;
                            mux.add(element.script, element.pad);
                        };
                        // The first element appears again behind the second, so its offset there
                        // also depends on the size of what lies between.
                        add(Kind::Picture, first);
                        add(Kind::Sound, second);
                        add(Kind::Sound, first);
                        mux.add(ANC_DATA);
                        mux.kagSize(kag);
                        pad(mux);
                        expectTrueIndex(Written(mux.commit(), type));
                    }
}

TEST(Index, TakesTheSimplestForm)
{
    Script const constant{.constant = true};
    struct Case {
        char const* what;
        std::vector<Script> elements;
        MXFIO::IndexTableSegmentType asked;
        MXFIO::IndexTableSegmentType used;
        unsigned int editUnitByteCount;
        unsigned int deltaEntryCount;
    };
    // On the grid of 512 bytes, 1000 bytes with their key and length take 1536.
    Case const cases[] = {
        {"one constant element", {constant}, SEGMENT_AUTOMATIC, SEGMENT_CBE_SINGLE_ELEMENT, 1536, 0},
        {"ANC data that would fill its place on the grid", {ANC_DATA}, SEGMENT_AUTOMATIC, SEGMENT_CBE_SINGLE_ELEMENT,
            1024, 0},
        {"two", {constant, constant}, SEGMENT_AUTOMATIC, SEGMENT_CBE, 3072, 2},
        {"two with their fill", {constant, constant}, SEGMENT_AUTOMATIC_EXTENDED, SEGMENT_CBE_EXTENDED, 3072, 4},
        {"a variable one", {{}, constant}, SEGMENT_AUTOMATIC, SEGMENT_VBE, 0, 2},
        {"padded long-GOP pictures", {{.bound = 1000, .pictures = "IPB"}}, SEGMENT_AUTOMATIC, SEGMENT_VBE, 1536, 1},
        {"no entries on request", {{}, constant}, SEGMENT_CBE, SEGMENT_CBE, 0, 1},
        {"entries on request", {constant}, SEGMENT_VBE, SEGMENT_VBE, 1536, 1},
    };
    for (Case const& c : cases) {
        SCOPED_TRACE(c.what);
        TestMux mux;
        mux.kagSize(512);
        for (Script const& script : c.elements)
            mux.add(script, true);
        Written const written(mux.commit(), c.asked);
        EXPECT_EQ(written.source->indexTableGenerator()->indexSegmentType(), c.used);
        EXPECT_EQ(written.segments.at(0)->editUnitByteCount()->value(), c.editUnitByteCount);
        EXPECT_EQ(written.segments.at(0)->deltaEntryCount(), c.deltaEntryCount);
        // Only the form with index entries states how many packages it covers; the constant forms
        // are expected to give 0.
        EXPECT_EQ(written.segments.at(0)->indexDuration().value(), c.used == SEGMENT_VBE ? 3 : 0);
    }
}

TEST(Index, TellsTheSizeOfTheLastElement)
{
    // The last of three packages ends with a value of 300 bytes, with its key and length, on the grid of 512 bytes.
    for (auto const& [type, size] : {std::pair(SEGMENT_VBE, 512U), std::pair(SEGMENT_VBE_EXTENDED, 192U)}) {
        TestMux mux;
        mux.kagSize(512);
        mux.add({.sizes = {900, 492, 300}}, true);
        auto source = mux.commit();
        // This has to be set before Written takes the source over, because the segments are read
        // from what it writes.
        source->indexTableGenerator()->serializeVBEByteCountIfApplicable(true);
        EXPECT_EQ(Written(std::move(source), type).segments.at(0)->vbeByteCount()->value(), size) << type;
    }
}

TEST(Index, SaysHowEarlySoundFramesStart)
{
    TestMux mux;
    mux.add({});
    mux.add({.kind = Kind::Sound, .unitCount = 5, .rate = {125, 3}}); // These are frames of 1152 samples at 48 kHz.
    Written const written(mux.commit());

    IndexTableSegment const& segment = *written.segments.at(0);
    // The sound refers to the first PosTable value of an index entry; the numbers in delta entries
    // start at 1, those of posTable() at 0.
    EXPECT_EQ(segment.deltaEntry(1).posTableIndex(), 1);
    EXPECT_EQ(segment.indexEntry(0).posTable(0), 0);
    // A sound frame lasts 24 ms and a package 40 ms. The frame that is playing when package 1
    // starts at 40 ms began at 24 ms, 16 ms or 2/5 of a package early. Package 2 starts at 80 ms
    // and its frame at 72 ms, which is 1/5 early.
    EXPECT_EQ(segment.indexEntry(1).posTable(0), Rational<int>(-2, 5));
    EXPECT_EQ(segment.indexEntry(2).posTable(0), Rational<int>(-1, 5));
}

TEST(Index, DerivesOffsetsFromThePictureTypes)
{
    struct Case {
        char const* what;
        Script pictures;
        std::vector<int> temporalOffsets;
        std::vector<int> keyFrameOffsets;
        std::vector<int> flags;
    };
    // Pictures are listed in stored order, and a lower-case i starts an open GOP. Temporal offsets
    // lead from a display position to the stored one: in IPBB the picture shown second is stored
    // third, so its offset is 1. Key-frame offsets count back from the stored position. B pictures
    // right after an i need the GOP before it, so those at 5 and 6 lead back to 0 with -5 and -6.
    // If no such GOP exists, -2 and -3 lead to position -1, before the start.
    Case const cases[] = {
        {"no B pictures", {.unitCount = 4, .pictures = "IPP"}, {0, 0, 0, 0}, {0, -1, -2, 0}, {0x80, 0x20, 0x20, 0x80}},
        {"a closed and an open GOP", {.unitCount = 9, .pictures = "IPBBiBBPB"}, {0, 1, 1, -2, 1, 1, -2, 1, -1},
            {0, -1, -2, -3, 0, -5, -6, -3, -4}, {0x80, 0x20, 0x30, 0x30, 0x40, 0x30, 0x30, 0x20, 0x30}},
        {"an open GOP at the start", {.unitCount = 4, .pictures = "iBBP"}, {1, 1, -2, 0}, {0, -2, -3, -3},
            {0x40, 0x3B, 0x3B, 0x20}},
        {"pulldown, which leaves a package empty",
            {.unitCount = 4, .durations = {{1, 25}, {3, 50}, {1, 25}, {3, 50}}, .pictures = "IPBB"}, {0, 2, 0, 1, -3},
            {0, -1, -2, -3, -4}, {0x80, 0x20, 0x20, 0x30, 0x30}},
        {"B pictures that the container does not reach", {.unitCount = 12, .pictures = "IPPPPPPPBBBB"},
            {0, 0, 0, 0, 0, 0, 0, 1, -1}, {0, -1, -2, -3, -4, -5, -6, -7, -8},
            {0x80, 0x20, 0x20, 0x20, 0x20, 0x20, 0x20, 0x20, 0x30}},
        {"a B picture that the container does not reach, though the analyzer points to it",
            {.unitCount = 10, .pictures = "IPBBPBBPBB", .temporalOffsets = {0, 1, 1, -2, 1, 1, -2, 1, 1, -2}},
            {0, 1, 1, -2, 1, 1, -2, 1, -1}, {0, -1, -2, -3, -4, -5, -6, -7, -8},
            {0x80, 0x20, 0x30, 0x30, 0x20, 0x30, 0x30, 0x20, 0x30}},
    };
    for (Case const& c : cases) {
        SCOPED_TRACE(c.what);
        TestMux mux;
        mux.add(c.pictures);
        // Nine sound units end the container after nine packages even if there are more pictures.
        // Temporal offsets must then stay inside it: position 8 gets -1, since the B picture due
        // there is stored at 9.
        mux.add({.kind = Kind::Sound, .unitCount = 9});
        Written const written(mux.commit());
        // The value -1 marks the element that the temporal offsets apply to.
        EXPECT_EQ(written.segments.at(0)->deltaEntry(0).posTableIndex(), -1);
        EXPECT_EQ(written.entries(&IndexEntry::temporalOffset), c.temporalOffsets);
        EXPECT_EQ(written.entries(&IndexEntry::keyFrameOffset), c.keyFrameOffsets);
        EXPECT_EQ(written.entries(&IndexEntry::flags), c.flags);
    }
}

TEST(Index, TakesKeyFramesFromTheReorderedElementAlone)
{
    TestMux mux;
    mux.add({.unitCount = 7, .sequenceHeaders = true});
    mux.add({.unitCount = 7, .pictures = "IPBBiBB"});
    Written const written(mux.commit());
    // Key frames follow the second element, although the first has no such dependencies. The first
    // contributes just the bit 0x40 for its sequence headers, which turns 0x80 into 0xC0 and 0x30
    // into 0x70.
    EXPECT_THAT(written.entries(&IndexEntry::keyFrameOffset), ElementsAre(0, -1, -2, -3, 0, -5, -6));
    EXPECT_THAT(written.entries(&IndexEntry::flags), ElementsAre(0xC0, 0x60, 0x70, 0x70, 0x40, 0x70, 0x70));
}

TEST(Index, FlagsAKeyFrameThatIsOutOfReach)
{
    TestMux mux;
    mux.add({.unitCount = 131, .pictures = "I" + std::string(129, 'P')});
    Written const written(mux.commit());

    auto const offsets = written.entries(&IndexEntry::keyFrameOffset);
    auto const flags = written.entries(&IndexEntry::flags);
    // The offset goes down to -128. Picture 128 reaches its key frame exactly, picture 129 would
    // need -129, so it keeps -128 and gets the extra bit 0x08. Picture 130 is the next I.
    EXPECT_THAT(std::vector(offsets.begin() + 128, offsets.end()), ElementsAre(-128, -128, 0));
    EXPECT_THAT(std::vector(flags.begin() + 128, flags.end()), ElementsAre(0x20, 0x28, 0x80));
}

TEST(Index, SplitsALongTableIntoAdjoiningSegments)
{
    constexpr long long PACKAGE_COUNT = 100'000;
    TestMux mux;
    mux.add({.unitCount = PACKAGE_COUNT, .sizes = {3, 1}});
    mux.add({.kind = Kind::Sound, .unitCount = PACKAGE_COUNT, .sizes = {2}, .constant = true});
    Written const written(mux.commit());

    // A segment must start where the one before it ended. With 4292 entries each, 100000 packages
    // take 23 full segments and one of 1284. Stream offsets go on counting from the start of the
    // stream, not of the segment.
    long long position = 0;
    for (auto const& segment : written.segments) {
        EXPECT_EQ(segment->indexStartPosition().value(), position);
        EXPECT_EQ(segment->indexDuration().value(), std::min(4292LL, PACKAGE_COUNT - position));
        EXPECT_EQ(segment->indexEntryCount(), segment->indexDuration().value());
        EXPECT_EQ(segment->indexEntry(0).streamOffset(), written.boundaries.at(position));
        position += segment->indexDuration().value();
    }
    EXPECT_EQ(position, PACKAGE_COUNT);
}

TEST(Index, RefusesMoreThanItsEntriesCanNumber)
{
    auto const failureWith = [](unsigned int elementCount, IndexSegmentInfo::IndexEntryData const& element) {
        IndexSegmentInfo info(25, 0, IndexSegmentInfo::FRAME_WRAPPING, true);
        while (info.indexEntryDataCount() < elementCount)
            info.indexEntryData(element);
        DefaultIndexTableGenerator generator;
        generator.setupIndexSegments(info);
        generator.indexStrategies(INDEX_NEW_SEGMENTS, INDEX_NONE, SEGMENT_AUTOMATIC);
        return exceptionOf([&] { generator.updateIndex(); });
    };
    // An empty name means that nothing was thrown. The numbers 0 to 255 serve 256 elements, while
    // PosTable numbers run from 1 to 127, because a negative one has a meaning of its own.
    EXPECT_EQ(failureWith(256, {}), L"");
    EXPECT_EQ(failureWith(257, {}), L"InvalidValue");
    EXPECT_EQ(failureWith(127, {.posTable = true}), L"");
    EXPECT_EQ(failureWith(128, {.posTable = true}), L"InvalidValue");
}

TEST(Index, GivesEachPartitionTheSegmentsOfItsSetting)
{
    struct Case {
        unsigned int elementByteCount;
        MXFIO::IndexTableGeneration body;
        MXFIO::IndexTableGeneration footer;
        /// These are the start positions of the segments in the header, in two body partitions and in the footer.
        char const* partitions;
    };
    Case const cases[] = {
        {0, INDEX_NEW_SEGMENTS, INDEX_NEW_SEGMENTS, "|0|1|2|"},
        {0, INDEX_NEW_SEGMENTS, INDEX_ALL_SEGMENTS, "|0|1|012|"},
        {0, INDEX_ALL_SEGMENTS, INDEX_NEW_SEGMENTS, "|0|01|2|"},
        {0, INDEX_NEW_SEGMENTS, INDEX_NONE, "|0|1||"},
        {0, INDEX_NONE, INDEX_NEW_SEGMENTS, "|||012|"},
        {0, INDEX_NONE, INDEX_NONE, "||||"},
        {100, INDEX_ALL_SEGMENTS, INDEX_NEW_SEGMENTS, "0|||0|"},
    };
    for (Case const& c : cases) {
        IndexSegmentInfo info(25, 0, IndexSegmentInfo::FRAME_WRAPPING, false);
        info.indexEntryData({.elementByteCount = c.elementByteCount});
        DefaultIndexTableGenerator generator;
        generator.setupIndexSegments(info);
        generator.indexStrategies(c.body, c.footer, SEGMENT_AUTOMATIC);

        std::string partitions;
        // Position 0 is the header, 1 and 2 are body partitions and 3 is the footer. With all
        // segments in the body and new ones in the footer, the second body partition repeats
        // segment 0 and the footer has just 2, hence "|0|01|2|". Elements of constant size need no
        // entries, so their segment can already stand in the header.
        for (unsigned int position = 0; position < 4; ++position) {
            for (auto const& segment : writtenSegments(generator, position == 3))
                partitions += std::to_string(segment->indexStartPosition().value());
            partitions += '|';
            // The entry follows the partition, so a partition can index only the packages before
            // it. That is why the header stays empty for variable elements.
            generator.writeIndexEntry(IndexEntry(100 * position), 0);
            generator.currentContentInfo(position + 1, 0);
        }
        EXPECT_EQ(partitions, c.partitions);
    }
}

} // namespace
} // namespace Quorvel::GenericContainer
