/*
 * Checks how the partitions of an MXF file are found, cached and read. The files are built in
 * memory with MadeFile or read from disk, and some are then damaged by patching single fields or
 * cutting bytes off. Two helpers turn a walk in either direction into a list of offsets, which is
 * compared with the offsets that the builder reports. Reader walks on from the header, while
 * Reader2, which also serves as a Reader, can start from the end. Changed bytes get a fresh
 * reader, since a reader remembers what it has loaded.
 */
#include "MadeFile.h"

#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Support/GrowingSource.h>
#include <Support/Paths.h>
#include <Support/TemporaryFolder.h>

namespace Quorvel::Tests {
namespace {

using namespace MXFIO;
using Offsets = std::vector<std::uint64_t>;

// The size fits a picture packet with a value of five letters: 20 bytes of key and length and 5 of
// value make 25.
Bytes const INDEX = Segment{.editUnitByteCount = 25}.bytes();

// The bodies hold "first" and "later" at container offsets 0 and 25 and "third" at 50, which makes
// 75 bytes or three edit units of INDEX. The third partition has essence and index together, so a
// search for either stream can end there.
MadeFile fourPartitions()
{
    return {{{}, {packets(PICTURE, {"first", "later"})}, {packet(PICTURE, "third"), INDEX}, {.index = INDEX}}};
}

// Taking off the run-in makes the result comparable with the offsets of MadeFile, which do not
// include it. A reader without a header partition gives an empty list.
Offsets forwards(Reader& reader)
{
    Offsets offsets;
    for (Partition* partition = reader.headerPartition(); partition; partition = reader.nextPartition(partition))
        offsets.push_back(partition->partitionAbsoluteOffset() - reader.runInLength());
    return offsets;
}

// Inserting at the front reverses the order of the walk, so the result ascends and can be held
// against the same list as that of forwards().
Offsets backwards(Reader2& reader)
{
    Offsets offsets;
    for (Partition* partition = reader.lastPartition(); partition; partition = reader.previousPartition(partition))
        offsets.insert(offsets.begin(), partition->partitionAbsoluteOffset() - reader.runInLength());
    return offsets;
}

// Each bit of the variant switches one feature, so 16 rounds cover all combinations. Variant 5,
// for example, has a RIP and a header that names the footer, but no footer and no run-in, and
// loadRIP() must then return false. The bit for the run-in is used as a number and gives 8 bytes.
TEST(Reader, WalksBothWaysWhateverTheFileOffers)
{
    for (int variant = 0; variant < 16; ++variant) {
        MadeFile file = fourPartitions();
        file.hasRIP = variant & 1;
        file.hasFooter = variant & 2;
        file.headerNamesFooter = variant & 4;
        file.runIn = variant & 8;
        SCOPED_TRACE(testing::Message() << "RIP " << file.hasRIP << ", footer " << file.hasFooter << ", named "
                                        << file.headerNamesFooter << ", run-in " << file.runIn);
        ReaderOf<Reader> reader(file.bytes());
        EXPECT_EQ(reader.loadRIP(), file.hasRIP && file.hasFooter);
        EXPECT_EQ(forwards(reader), file.offsets());
        EXPECT_EQ(forwards(reader), file.offsets());
        EXPECT_EQ(reader.packsRead, 4) << "The second walk must come from the cache.";
        EXPECT_EQ(reader.runIn() ? bytesOf(*reader.runIn()) : "", std::string(file.runIn, 'r'));
        EXPECT_EQ(containerSize(reader, BODY_SID), 75U);

        ReaderOf<> reader2(file.bytes());
        reader2.loadRIP();
        // Without hasFooter there are still four partitions to walk, but none of them may pass as
        // the footer.
        EXPECT_EQ(reader2.footerPartition() != nullptr, file.hasFooter);
        EXPECT_EQ(backwards(reader2), file.offsets());
        EXPECT_EQ(containerSize(reader2, BODY_SID, false), 75U);
        // The result depends on the footer alone, so a file without a RIP must still yield four
        // entries here.
        EXPECT_EQ(reader2.loadRipFromFooter(), file.hasFooter);
        EXPECT_EQ(reader2.rip() ? reader2.rip()->size() : 0, file.hasFooter ? 4U : 0U);
    }
}

TEST(Reader, FiltersItsWalks)
{
    Offsets const offsets = fourPartitions().offsets();
    ReaderOf<> reader(fourPartitions().bytes());
    Partition* const header = reader.headerPartition();
    Partition* const footer = reader.footerPartition();
    EXPECT_EQ(reader.nextPartition(header, BODY_SID)->partitionAbsoluteOffset(), offsets[1]);
    EXPECT_EQ(reader.nextIndexPartition(header, INDEX_SID)->partitionAbsoluteOffset(), offsets[2]);
    // Both filters end at the third partition, the only body with an index.
    EXPECT_EQ(reader.previousPartition(footer, BODY_SID), reader.previousIndexPartition(footer, INDEX_SID));
    EXPECT_EQ(reader.nextPartition(header, 9), nullptr);
    // The byte just before the third partition still belongs to the second, so find() has to
    // accept offsets inside a partition.
    EXPECT_EQ(reader.find(offsets[2] - 1), reader.partitionAtOffset(offsets[1]));
    EXPECT_EQ(exceptionOf([&] { reader.nextPartition(nullptr); }), L"InvalidValue");
}

TEST(Reader, FindsPartitionsThatTheRIPLeavesOut)
{
    MadeFile file = fourPartitions();
    // With no RIP of its own, the file cannot make up for the list below, which omits
    // offsets()[2]. Jumping from one listed entry to the next would miss that partition.
    file.hasRIP = false;
    ReaderOf<Reader> reader(file.bytes());
    auto rip = std::make_unique<Packs::RandomIndexPack>();
    for (int const listed : {0, 1, 3})
        rip->add(0, file.offsets()[listed]);
    ASSERT_TRUE(reader.loadRIP(std::move(rip)));
    EXPECT_EQ(forwards(reader), file.offsets());
}

// Zero is also the valid link to the header, so following the patched footer would skip both
// bodies. The RIP lists all four offsets and has to win. It is loaded before the footer is
// fetched, because && evaluates its left side first.
TEST(Reader, BelievesTheRIPBeforeAPreviousPartitionOfZero)
{
    MadeFile const file = fourPartitions();
    Bytes bytes = file.bytes();
    for (std::uint64_t const offset : file.offsets())
        patch(bytes, offset, PREVIOUS_PARTITION, 0);
    ReaderOf<> reader(bytes);
    ASSERT_TRUE(reader.loadRIP() && reader.footerPartition());
    EXPECT_EQ(forwards(reader), file.offsets());
}

// Here no RIP contradicts the zero. The body is found only if the walk does not take the footer's
// link as proof that nothing lies between header and footer.
TEST(Reader, FindsTheEssenceBeforeAFooterThatNamesTheHeaderAsItsPredecessor)
{
    MadeFile const file{.partitions = {{}, {packet(PICTURE, "P0")}, {}}, .hasRIP = false};
    Bytes bytes = file.bytes();
    patch(bytes, file.offsets().back(), PREVIOUS_PARTITION, 0);
    ReaderOf<> reader(bytes);
    ASSERT_TRUE(reader.footerPartition());
    EXPECT_EQ(forwards(reader), file.offsets());
}

TEST(Reader, RefusesOffsetsThatWouldLoop)
{
    MadeFile const file = fourPartitions();
    Offsets const offsets = file.offsets();
    // A previous partition must lie before the one that names it. These values name the partition
    // itself, the one after it and the largest possible offset. Following either of the first two
    // would go round forever.
    for (std::uint64_t const previous : {offsets[2], offsets[3], ~std::uint64_t{0}}) {
        Bytes bytes = file.bytes();
        patch(bytes, offsets[2], PREVIOUS_PARTITION, previous);
        ReaderOf<> reader(bytes);
        EXPECT_EQ(exceptionOf([&] { backwards(reader); }), L"InvalidFormat") << previous;
        // The same reader is asked again, so the failed walk before must not have left the bad
        // link accepted.
        EXPECT_EQ(exceptionOf([&] { forwards(reader); }), L"InvalidFormat") << previous;
    }

    Bytes bytes = file.bytes();
    // The pack now claims to stand at 0, although the RIP leads to it at offsets[2].
    patch(bytes, offsets[2], THIS_PARTITION, 0);
    ReaderOf<> falseThis(bytes);
    falseThis.loadRIP();
    EXPECT_EQ(exceptionOf([&] { forwards(falseThis); }), L"InvalidFormat");

    bytes = file.bytes();
    patch(bytes, offsets[1], HEADER_BYTE_COUNT, -offsets[1] - 108); // The sum wraps to the start of the file.
    ReaderOf<Reader> wrapping(bytes);
    // The pack ends at offsets[1] + 108, and the patched count brings the sum to 2^64, which is 0
    // in 64 bits. The walk has to end there instead of meeting the header again.
    EXPECT_THAT(forwards(wrapping), ElementsAre(offsets[0], offsets[1]));
}

TEST(Reader, TakesAFileThatIsCutAnywhereAsFarAsItGoes)
{
    MadeFile const file = fourPartitions();
    Bytes const whole = file.bytes();
    constexpr std::uint64_t PACK_SIZE = 108;
    for (std::size_t size = 0; size < whole.size(); ++size) {
        SCOPED_TRACE(size);
        Offsets expected = file.offsets();
        // A partition counts as soon as its pack is complete, whatever else is missing: 107 bytes
        // give no partition, 108 give the header.
        std::erase_if(expected, [&](std::uint64_t offset) { return offset + PACK_SIZE > size; });
        Bytes const cut(whole.begin(), whole.begin() + size);
        ReaderOf<Reader> reader(cut);
        // The RIP stands at the end of the file, so a single missing byte is enough to make it
        // unusable.
        ASSERT_FALSE(reader.loadRIP());
        ASSERT_EQ(forwards(reader), expected);

        ReaderOf<> reader2(cut);
        // The walk forwards merely gives an empty list here, but the search from the end must
        // report the missing header as an error.
        if (expected.empty()) {
            ASSERT_THAT(failureOf([&] { reader2.lastPartition(); }), HasSubstr(L"No header partition found"));
            continue;
        }
        // The footer is accepted once its pack is whole, even if the index behind it is cut.
        ASSERT_EQ(reader2.footerPartition() != nullptr, expected.size() == 4);
        ASSERT_EQ(backwards(reader2), expected);
    }
}

TEST(Reader, BelievesNoLengthBeforeTheHeader)
{
    Bytes bytes = packet(PICTURE, "");
    // Only the key stays, and the next array supplies its length. 0x88 announces eight length
    // bytes, and 0x40 with seven zeros claims a value of 2^62 bytes. The header that really
    // follows after 25 bytes is expected to stay unfound.
    bytes.resize(16);
    bytes = joined({bytes, {0x88, 0x40, 0, 0, 0, 0, 0, 0, 0}, fourPartitions().bytes()});
    ReaderOf<Reader> reader(bytes);
    EXPECT_EQ(reader.headerPartition(), nullptr);
    EXPECT_EQ(reader.runIn(), nullptr);

    MadeFile file = fourPartitions();
    // This is one byte more than the search for the header may pass over.
    file.runIn = MAX_SKIP + 1;
    EXPECT_EQ(ReaderOf<Reader>(file.bytes()).headerPartition(), nullptr);
}

TEST(Reader, GivesACopyWhatItHasLearnt)
{
    MadeFile file = fourPartitions();
    file.runIn = 8;
    // The walk fills the cache of the original, which is then destroyed, so the copy must not
    // depend on anything that died with it. No byte may be read from the new source: partitions
    // and run-in have to come from what was copied.
    auto original = std::make_unique<ReaderOf<>>(file.bytes());
    backwards(*original);
    WatchedSource source(file.bytes());
    Reader2 copy(*original, source);
    original.reset();
    EXPECT_EQ(backwards(copy), file.offsets());
    EXPECT_EQ(bytesOf(*copy.runIn()), "rrrrrrrr");
    EXPECT_EQ(source.bytesRead, 0U);
}

TEST(Reader2, SearchesBackwardsThroughEssence)
{
    // The clip has what looks like a partition pack with an invalid status.
    std::string clip(200'000, 'e');
    Bytes const lookalike = fourPartitions().bytes();
    std::copy_n(lookalike.begin(), 108, clip.end() - 500);
    clip[clip.size() - 500 + 14] = 9;
    // In turn, the pack of the body straddles the border of two search blocks at each of its bytes.
    for (std::size_t extra = 0; extra < 18; ++extra) {
        // The clip keeps 3 * 65536 - 128 + extra bytes. With 20 bytes of key and length and the
        // 108 of the pack, the body starts 3 * 65536 + extra bytes before the end of the file, as
        // no RIP follows. So 0 puts the start of the pack on a border, and 17 puts the border 17
        // bytes into it.
        MadeFile const file{{{}, {packet(PICTURE, clip.substr(200'000 - (3 * 65536 - 128 + extra)))}}, false};
        ReaderOf<> reader(file.bytes());
        // This is less than a search block, so no block arrives in a single read.
        reader.watched().largestRead = 50'000;
        // The lookalike is within these last 100'000 bytes, the real pack is not. The next call
        // must search further and not repeat this result.
        EXPECT_EQ(reader.lastPartition(100'000), nullptr);
        EXPECT_EQ(reader.lastPartition()->partitionAbsoluteOffset(), file.offsets()[1]) << extra;
    }
}

TEST(Reader, FindsTheRIPOfASourceThatGivesFewBytesAtOnce)
{
    ReaderOf<> reader(fourPartitions().bytes());
    // The 16 bytes of a key alone take six reads, so a short read must not pass for the end of the
    // file.
    reader.watched().largestRead = 3;
    EXPECT_TRUE(reader.loadRIP());
}

TEST(Reader2, RefusesAFooterOffsetThatLeadsElsewhere)
{
    Bytes bytes = fourPartitions().bytes();
    // A valid pack stands at this offset, but it is that of a body. Finding just any partition
    // there is not enough.
    patch(bytes, 0, FOOTER_PARTITION, fourPartitions().offsets()[1]);
    EXPECT_EQ(failureOf([&] { ReaderOf<>(bytes).footerPartition(); }),
        L"InvalidFormat: Footer not found where indicated in header partition");
    EXPECT_THAT(failureOf([] { ReaderOf<>({}).searchLastPartition(false); }), HasSubstr(L"No partition found"));
}

TEST(Reader2, FindsAPackThatArrivesInTwoPieces)
{
    MadeFile file = fourPartitions();
    file.headerNamesFooter = false;
    Bytes const bytes = file.bytes();
    // At first, 50 of the 108 bytes of the last pack are there. The reader must leave the third
    // partition as the last one and later take up the unfinished pack from its start, or it would
    // lose the footer.
    GrowingSource source(bytes, {file.offsets()[3] + 50, bytes.size()});
    Reader2 reader(source, standardDictionary(), MAX_SKIP, Partition::DEFAULT_FLAGS);
    reader.findNewPartitions(MAX_SKIP);
    EXPECT_EQ(reader.lastLoadedPartition()->partitionAbsoluteOffset(), file.offsets()[2]);
    source.grow();
    reader.findNewPartitions(MAX_SKIP);
    EXPECT_EQ(reader.lastLoadedPartition()->partitionAbsoluteOffset(), file.offsets()[3]);
}

TEST(Reader, ChoosesTheFinalMetadata)
{
    // This file has header metadata in its header and its footer.
    Bytes bytes = readFile(dataFile(L"small-partitions.mxf"));
    // The lambda refers to the bytes and opens a new reader on each call, so the changes below
    // take effect. Both directions must arrive at the same partition object.
    auto const chosen = [&] {
        ReaderOf<> reader(bytes);
        Partition const* const first = reader.firstPartitionWithFinalMetadata();
        EXPECT_EQ(reader.backwardFirstPartitionWithFinalMetadata(), first);
        EXPECT_GT(first->metadata()->size(), 10U);
        return first->partitionAbsoluteOffset();
    };
    EXPECT_EQ(chosen(), 0U);
    // A header marked as open and incomplete loses against the footer. Once the footer is cut, the
    // header must be chosen again with this status unchanged.
    bytes[14] = Packs::PartitionPack::OPEN_INCOMPLETE;
    std::uint64_t const footer = chosen();
    EXPECT_GT(footer, 0U);
    bytes.resize(footer + 1000);
    EXPECT_EQ(chosen(), 0U) << "The metadata of the footer is cut short.";
}

TEST(Partition, LoadsAllMetadataButDamagedSets)
{
    struct Listener final : PartitionListener {
        void createdPrimer(Packs::PrimerPack&) override { events += 'p'; }
        void createdPartitionMetadata(Metadata::PartitionMetadata*) override { events += 'm'; }
        void nonMetadataKLVFound(KLV::Packet&) override { events += 'f'; }
        void wrongIbcTolerated() override {}
        std::string events;
    };
    Bytes bytes = readFile(dataFile(L"opatom-pcm.mxf"));
    ReaderOf<Reader> reader(bytes);
    Partition& header = *reader.headerPartition();
    Templates::SharedPtr<Listener> const listener(new Listener);
    header.setPartitionListener(listener);
    reader.watched().failsToSkip = true;
    EXPECT_EQ(exceptionOf([&] { header.metadata(); }), L"IOError") << "The fill behind the sets must be passed over.";
    reader.watched().failsToSkip = false;
    // The failed attempt may have reported events already. The next call has to load afresh
    // instead of returning what was left of it.
    listener->events.clear();
    std::uint32_t const sets = header.metadata()->size();
    EXPECT_EQ(header.metadata(), header.metadata());
    // One primer, one set of metadata and then only fill: the repeated calls of metadata() must
    // not load or report again.
    EXPECT_THAT(listener->events, testing::MatchesRegex("pmf+"));

    auto const load = [&] { return ReaderOf<Reader>(bytes).headerPartition()->metadata()->size(); };
    damageFirstSet(bytes);
    EXPECT_EQ(load(), sets - 1);
    bytes.resize(header.indexTableAbsoluteOffset() - 1000);
    EXPECT_EQ(failureOf(load), L"InvalidFormat: Expected Primer Pack");
    bytes[header.metadataAbsoluteOffset() + 13] = 0x06;
    EXPECT_THAT(failureOf(load), HasSubstr(L"(0x0) does not have a primer pack"));
}

TEST(Partition, CorrectsAWrongIndexByteCountOnlyWhenToldTo)
{
    // The second segment differs from the first in byte 14 of its key and must be counted all the
    // same.
    Bytes oldSegment = INDEX;
    oldSegment[14] = 0;
    for (int const error : {0, -30, 10}) {
        SCOPED_TRACE(error);
        MadeFile const file{{{packet(PICTURE, "essence"), joined({INDEX, fill(3), oldSegment}), {}, {}, error}, {}}};
        auto const countSegments = [](Partition const& partition) {
            int count = 0;
            while (partition.nextIndexTableSegmentsKLV())
                ++count;
            EXPECT_EQ(partition.nextIndexTableSegmentsKLV(), nullptr);
            return count;
        };
        ReaderOf<Reader> strict(file.bytes());
        EXPECT_EQ(exceptionOf([&] { countSegments(*strict.headerPartition()); }), error ? L"InvalidFormat" : L"");

        ReaderOf<Reader> tolerant(file.bytes(), Partition::TOLERATE_WRONG_INDEX_BYTE_COUNT);
        Partition const& header = *tolerant.headerPartition();
        // The essence follows the index, so its start depends on the byte count. Reading it first
        // shows that the count is corrected before any segment has been asked for.
        EXPECT_EQ(bytesOf(header.nextBodyKLV(0)->value()), "essence");
        EXPECT_EQ(header.nextBodyKLV(0), nullptr);
        EXPECT_TRUE(header.partitionEnded());
        EXPECT_EQ(countSegments(header), 2);
        // Body and index both depend on the correction, but it is counted once.
        EXPECT_EQ(tolerant.toleratedWrongIbcCount(), error ? 1U : 0U);
    }
}

TEST(Partition, GoesToOffsetsOfTheContainer)
{
    MadeFile file = fourPartitions();
    file.hasRIP = false;
    ReaderOf<> reader(file.bytes());
    Partition const& second = *reader.partitionAtOffset(file.offsets()[2]);
    // The partition before holds two packets of 25 bytes, so 50 is the first byte of this one, and
    // 49, or 0x31, already lies outside.
    second.gotoBodyRelativePosition(50);
    EXPECT_EQ(bytesOf(second.nextBodyKLV(0)->value()), "third");
    EXPECT_THAT(failureOf([&] { second.gotoBodyRelativePosition(49); }), HasSubstr(L"Trying to seek to 0x31 but"));
    EXPECT_EQ(exceptionOf([&] { reader.footerPartition()->validateBodyAbsoluteOffset(); }), L"");
}

TEST(TrackNumber, MakesUpTheEndOfAKey)
{
    using KLV::Key;
    Key const system(KLV::Bytes("06.0e.2b.34.02.05.01.01.0d.01.03.01.04.01.01.00").values);
    Key const picture(KLV::Bytes("06.0e.2b.34.01.02.01.01.0d.01.03.01.15.01.05.01").values);
    EXPECT_EQ(trackNumber2Key(Types::UInt32(SYSTEM)), system);
    EXPECT_EQ(trackNumber2Key(Types::UInt32(PICTURE)), picture);
    EXPECT_EQ(key2TrackNumber(picture), PICTURE);
}

} // namespace
} // namespace Quorvel::Tests
