/*
 * Checks how the MXF readers find, deliver and time pictures and sound in long-GOP, damaged, cut,
 * growing and very large files. Real input comes from an ffmpeg file that is made once and shared,
 * with its pictures in stored order as the reference. Small input is built by hand, with values of
 * a few bytes behind a head of KL bytes, so that offsets can be worked out, and with a separately
 * made header. A test opens the bytes or a source that grows, gets an essence or container, seeks
 * and reads, and compares the joined bytes. A seek in an essence takes seconds, as a fraction,
 * while one in a container's element reader counts edit units.
 */
#include "MadeFile.h"

#include <Support/GrowingSource.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <set>

namespace Quorvel::Tests {
namespace {

// The 60 seconds of the piped file at 25 pictures a second.
constexpr int PICTURES = 1500;

/// This is a minute of MPEG-2 and PCM in six partitions. ffmpeg wrote it to a pipe, so its header has no durations.
Bytes const& pipedFile()
{
    // The static makes ffmpeg run once for all tests. With -g 12 and -bf 2, a key frame is shown
    // every 12 pictures and stored before the two B pictures that are shown ahead of it. So the
    // key frame shown at 12n is stored at 12n - 2, for example 744 at 742. The first one is at 0
    // in both orders.
    static std::string const file =
        outputOf("ffmpeg -v error -f lavfi -i testsrc=s=48x32:r=25 -f lavfi -i sine=r=48000 "
                 "-t 60 -c:v mpeg2video -g 12 -bf 2 -c:a pcm_s16le -f mxf -");
    static Bytes const bytes(file.begin(), file.end());
    return bytes;
}

Deliveries const& storedPictures()
{
    // The OpenFile is a temporary that lives until the end of this statement, so the track has to
    // be copied into the static here. A reference to it would dangle.
    static Deliveries const pictures = tracksOf(*OpenFile(pipedFile()).essence()).at(0);
    return pictures;
}

// The size must not exceed that of the piped file, or the end iterator would lie outside it.
Bytes cutTo(std::size_t size) { return {pipedFile().begin(), pipedFile().begin() + size}; }

Bytes withoutRIP()
{
    // A random index pack ends with its own whole length in four big-endian bytes. Taking that
    // length from the file size therefore cuts exactly at the start of the pack.
    return cutTo(pipedFile().size() - ByteCoders::loadBigEndian<std::uint32_t>(&*(pipedFile().end() - 4)));
}

// Begin and end count pictures in the order of the file, not of display, and end is excluded.
std::string storedRange(int begin, int end)
{
    return joinedBytes({storedPictures().begin() + begin, storedPictures().begin() + end});
}

constexpr std::uint32_t PICTURE_TRACK = 2;

// Seeks to a picture must begin at the key frame that its decoding needs, however the reader comes
// by its index. Each case forces another way by its reader kind, its profile or what the file
// lacks.
TEST(LongGOP, StartsDecodingAtTheKeyFrameWithEveryProvider)
{
    struct Case {
        char const* providers;
        Bytes bytes;
        ReaderKind kind;
        Templates::SharedPtr<MXFIO::ContentStorageProfile> profile;
    };
    Case const cases[] = {
        {"delay load and estimate", pipedFile(), ReaderKind::READER2, nullptr},
        {"position estimate and fixed count", pipedFile(), ReaderKind::READER2, profileWith([](Profile& p) {
             p.delayParsing = false;
             p.unitsPerPartition = 250;
         })},
        {"on request and forwards", pipedFile(), ReaderKind::READER, nullptr},
        {"on request and backwards", withoutRIP(), ReaderKind::READER2, nullptr},
        {"streaming", cutTo(pipedFile().size() * 9 / 10), ReaderKind::READER2, nullptr},
    };
    for (Case const& c : cases) {
        SCOPED_TRACE(c.providers);
        OpenFile const file(c.bytes, c.kind);
        auto const essence = file.essence(c.profile);
        // The streaming case has the first nine tenths of the file, about 54 of the 60 seconds, so
        // 50 is a bound that all cases can meet.
        EXPECT_GE(essence->indexableDuration(), 50);
        // Picture 750 belongs to the key frame shown at 744, which is stored at 742. Picture 262
        // is a B picture stored behind the key frame shown at 264, but it also refers to the GOP
        // before, so decoding has to start with 252, stored at 250.
        for (auto const& [sought, stored] : {std::pair(750, 742), {13, 10}, {262, 250}}) {
            ASSERT_TRUE(essence->seek({sought, 25}));
            Delivery const first = readAll(*essence, 1).at(0);
            EXPECT_TRUE(first.bytes == storedPictures()[stored].bytes) << sought;
            // Positions count from the sought picture, so precharge is negative: for 13 the first
            // delivery is the key frame shown at 12, at -1.
            EXPECT_EQ(first.position, storedPictures()[stored].position - sought);
            // After its first seek each case goes on with the profile of the second one, so the
            // later seeks also show that a profile can be changed on an essence in use.
            essence->setContentStorageProfile(cases[1].profile);
        }
    }
}

TEST(LongGOP, StartsDecodingAtTheKeyFrameInFileOrderToo)
{
    OpenFile const file(pipedFile());
    auto const essence = file.essence();
    ASSERT_TRUE(essence->indexTableHandlingMode(MXFIO::EssenceReader::FILE_ORDER));
    ASSERT_TRUE(essence->seek({750, 25}));
    Deliveries const units = readAll(*essence, 3);
    EXPECT_TRUE(units.at(0).bytes == storedPictures()[742].bytes);
    // In file order the sound of the first package comes between the two pictures, so the second
    // picture is unit 2.
    EXPECT_TRUE(units.at(2).bytes == storedPictures()[743].bytes);
}

TEST(LongGOP, TellsWhichGOPsAreClosed)
{
    OpenFile const file(pipedFile());
    auto const container = file.container();
    auto const pictures = container->elementReader(PICTURE_TRACK, 0, -1, 25);
    std::string closed;
    // Every pass adds one letter, so the loop ends after 25 units whatever the reader returns.
    for (MXFIO::ElementReader::EditUnit unit; closed.size() < 25;) {
        pictures->nextEditUnit(MAX_SKIP, unit);
        closed += unit.closedGop ? 'c' : 'o';
    }
    // The first GOP has no B pictures ahead of its key frame and stores 0 to 9 as ten pictures.
    // The next stores 12, 10, 11 and so on, and its 10 and 11 refer back to picture 9, which makes
    // it open.
    EXPECT_EQ(closed, std::string(10, 'c') + std::string(15, 'o'));
}

TEST(LongGOP, GivesATrimmedClipItsPrechargeAndRollout)
{
    std::vector<long long> positions = each(storedPictures(), &Delivery::position);
    std::sort(positions.begin(), positions.end());
    // The reference itself is checked first: sorted, its positions must be 0 to 1499 without a gap
    // or a repeat.
    for (int i = 0; i < PICTURES; ++i)
        ASSERT_EQ(positions.at(i), i);

    OpenFile const file(pipedFile());
    auto const container = file.container();
    auto const reader = container->elementReader(PICTURE_TRACK, 13, 100, 25);
    Deliveries const clip = readAll(*reader);
    // The clip shows 13 to 112. Decoding begins with the key frame stored at 10, and picture 112
    // is stored at 113, so 104 pictures are needed. The first three, shown at 12, 10 and 11, are
    // precharge. The one stored at 112 is shown at 114 and is the rollout. That leaves the 100 of
    // the clip.
    EXPECT_TRUE(joinedBytes(clip) == storedRange(10, 114));
    EXPECT_THAT(each(clip, &Delivery::precharge), testing::Contains(1).Times(3));
    EXPECT_THAT(each(clip, &Delivery::rollout), testing::Contains(1).Times(1));

    ASSERT_TRUE(reader->seek(0)); // This B picture is stored behind one that is displayed later, which never comes.
    EXPECT_LT(readAll(*reader).size(), 250U);
}

TEST(LongGOP, DeliversTheFirstPictureOfAStreamThatBeginsWithBPictures)
{
    using IndexTables::IndexEntry;
    // The first number of an entry leads from a place in display order to the place in the file: 0
    // + 1 finds a, 1 + 1 finds b and 2 - 2 finds I. So the stored order I, a, b has the positions
    // 2, 0, 1. The last number is the byte offset, in steps of 21 for a head of 20 bytes and a
    // value of one.
    std::vector const entries{IndexEntry(1, 0, true, true, false, false, 0),
        IndexEntry(1, -1, false, false, false, true, 21), IndexEntry(-2, -2, false, false, false, true, 42)};
    ReaderOf<> reader(
        MadeFile{{{}, {packets(PICTURE, {"I", "a", "b"})}, {.index = Segment{.entries = entries}.bytes()}}}.bytes());
    MadeHeader header;
    Deliveries const pictures = readAll(*header.essence(reader, header.addContainer(FRAME_WRAPPED(), {{PICTURE, 3}})));
    EXPECT_EQ(joinedBytes(pictures), "Iab");
    EXPECT_THAT(each(pictures, &Delivery::position), ElementsAre(2, 0, 1));
}

TEST(DamagedIndex, CostsNoEssence)
{
    Bytes bytes = pipedFile();
    std::uint8_t const* const key = IndexTables::INDEXTABLESEGMENT_KEY.rawBuffer();
    // The search starts in the middle of the file, so that a later segment is damaged and the
    // earlier ones stay whole.
    auto const segment = std::search(bytes.begin() + bytes.size() / 2, bytes.end(), key, key + 16);
    // Behind the key and length of the set come two bytes of tag and two of length for its first
    // item, so this is the low byte of that length.
    segment[KL + 3] = 15; // The InstanceID is too short.
    for (ReaderKind const kind : {ReaderKind::READER, ReaderKind::READER2}) {
        OpenFile const file(bytes, kind);
        auto const essence = file.essence();
        EXPECT_TRUE(joinedBytes(tracksOf(*essence).at(0)) == storedRange(0, PICTURES));
        // These seeks are in seconds: 25 means picture 625 and 55 means picture 1375. Only the
        // pictures of the damaged segment may be out of reach.
        EXPECT_FALSE(essence->seek(25)) << "That segment has the entry of this picture.";
        EXPECT_TRUE(essence->seek(55));
    }
}

TEST(DamagedIndex, MayNumberTheEditUnitsOfEachSegmentFromZero)
{
    std::vector<std::string> const pictures{"0", "1", "2", "3", "4", "5", "6", "7"};
    auto const part = [&](int begin, int end) {
        return packets(PICTURE, {pictures.begin() + begin, pictures.begin() + end});
    };
    // No start is given, so each segment keeps the default one, while its offsets still count from
    // the beginning of the essence. With 21 bytes a packet, segment(3, 6) has 63, 84 and 105.
    auto const segment = [](int begin, int end) {
        std::vector<std::uint64_t> offsets;
        for (int i = begin; i < end; ++i)
            offsets.push_back(i * (KL + 1));
        return Segment{.entries = entriesAt(offsets)}.bytes();
    };
    // The second row has each segment one partition behind the pictures that it describes. There
    // some seeks may fail, which findsAll = false allows.
    struct {
        char const* what;
        MadeFile file;
        bool findsAll;
    } const rows[] = {
        {"in the footer", {{{}, {part(0, 8)}, {.index = joined({segment(0, 3), segment(3, 6), segment(6, 8)})}}}, true},
        {"in each partition",
            {{{}, {part(0, 3)}, {part(3, 6), segment(0, 3)}, {part(6, 8), segment(3, 6)}, {.index = segment(6, 8)}}},
            false},
    };
    MadeHeader header;
    auto const* const package = header.addContainer(FRAME_WRAPPED(), {{PICTURE, 8}});
    auto const check = [&](MXFIO::Reader& reader, bool findsAll) {
        auto const essence = header.essence(reader, package);
        EXPECT_EQ(joinedBytes(readAll(*essence)), "01234567");
        for (int picture = 0; picture < 8; ++picture) {
            // A seek that succeeds has to give the right picture in both rows. Refusing is allowed
            // in one of them, but landing on a wrong picture never is.
            if (essence->seek({picture, 25}))
                EXPECT_EQ(joinedBytes(readAll(*essence, 1)), pictures[picture]);
            else
                EXPECT_FALSE(findsAll) << picture;
        }
    };
    for (auto const& row : rows) {
        SCOPED_TRACE(row.what);
        ReaderOf<MXFIO::Reader> reader(row.file.bytes());
        ReaderOf<MXFIO::Reader2> reader2(row.file.bytes());
        check(reader, row.findsAll);
        check(reader2, row.findsAll);
    }
}

TEST(DamagedIndex, LeadsNoTrackIntoAPacket)
{
    std::vector<std::uint64_t> const offsets{
        KL, 2 * KL + 1, 3 * KL + 2, 4 * KL + 3}; // These are the places of the values.
    ReaderOf<> reader(MadeFile{
        {{}, {packets(PICTURE, {"a", "b", "c", "d"})}, {.index = Segment{.entries = entriesAt(offsets)}.bytes()}}}
                          .bytes());
    MadeHeader header;
    auto const* const package = header.addContainer(FRAME_WRAPPED(), {{PICTURE, 4}});
    // The material track shows two pictures from the third on, so an essence made without naming
    // the package gives "cd".
    header.addMaterialTrack({{package, 1, 2, 2}});
    auto const essence = header.essence(reader, package);
    EXPECT_EQ(joinedBytes(readAll(*essence)), "abcd");
    ASSERT_TRUE(essence->seek({1, 25}));
    EXPECT_EQ(joinedBytes(readAll(*essence)), "bcd");
    EXPECT_EQ(joinedBytes(readAll(*header.essence(reader))), "cd");

    // The container reader refuses this seek, though the essence above still reached the picture.
    EXPECT_FALSE(header.container(reader)->seek(1));
    auto const clip = header.essence(reader);
    for (MXFIO::EssenceReader* const inFileOrder : {essence.get(), clip.get()}) {
        ASSERT_TRUE(inFileOrder->indexTableHandlingMode(MXFIO::EssenceReader::FILE_ORDER));
        EXPECT_FALSE(inFileOrder->seek({1, 25}));
        inFileOrder->rewind();
        // In file order the clip too gives all four pictures, not just its own two.
        EXPECT_EQ(joinedBytes(readAll(*inFileOrder)), "abcd");
    }
}

TEST(DamagedIndex, LosesNoSoundOfAPackageThatOnlyThePictureFinds)
{
    using IndexTables::IndexEntry;
    // A packet here has a value of two bytes. One error moves an offset past the head of its
    // picture, and the other moves it back by one whole packet, to the sound of the package
    // before.
    constexpr int INTO_THE_PICTURE = KL, TO_THE_SOUND_BEFORE = -static_cast<int>(KL + 2);
    for (int const error : {INTO_THE_PICTURE, TO_THE_SOUND_BEFORE}) {
        Bytes body;
        std::vector<IndexEntry> entries;
        for (int i = 0; i < 4; ++i) {
            std::string const number = std::to_string(i);
            // The size is taken before the package is added, so it is where the package begins.
            // Package 2 begins at 2 * 44 = 88, and its entry says 108 or 66 instead. The second
            // number, -i, leads each entry back to P0 as key frame.
            entries.emplace_back(0, -i, i == 0, false, i > 0, false, body.size() + (i == 2 ? error : 0));
            body = joined({body, packet(PICTURE, "P" + number), packet(SOUND, "S" + number)});
        }
        ReaderOf<> reader(MadeFile{{{}, {body}, {.index = Segment{.entries = entries}.bytes()}}}.bytes());
        MadeHeader header;
        auto const essence = header.essence(reader, header.addContainer(FRAME_WRAPPED(), {{PICTURE, 4}, {SOUND, 4}}));
        ASSERT_TRUE(essence->seek({2, 25}));
        // P0 and P1 come only because P2 needs them for decoding, so their sound is left out. The
        // sound starts with S2, although the index entry of that package is wrong.
        EXPECT_EQ(joinedBytes(readAll(*essence)), "P0P1P2S2P3S3") << error;
    }
}

TEST(DamagedIndex, MayHaveAWrongByteCountWhenThatIsTolerated)
{
    // Each segment covers two pictures from start: segment(2) has the offsets 42 and 63.
    auto const segment = [](int start) {
        std::uint64_t const offset = start * (KL + 1);
        return Segment{.start = start, .entries = entriesAt({offset, offset + KL + 1})}.bytes();
    };
    Bytes const wholeIndex = joined({segment(0), segment(2)}); // With this, the others are not read for a seek.
    for (int const error : {-30, 30}) {
        // The last value of each body partition falsifies its index byte count, once too small and
        // once too large. The footer keeps a right one.
        MadeFile const made{{{}, {packets(PICTURE, {"a", "b"}), segment(0), {}, {}, error},
            {packets(PICTURE, {"c", "d"}), segment(2), {}, {}, error}, {.index = wholeIndex}}};
        auto const check = [&](MXFIO::Reader& reader) {
            MadeHeader header;
            auto const essence = header.essence(reader, header.addContainer(FRAME_WRAPPED(), {{PICTURE, 4}}));
            // Going backwards makes each seek leave the place where the last read ended, and
            // reading on to the end then has to cross the partitions with the wrong counts.
            for (int const picture : {3, 2, 1, 0}) {
                ASSERT_TRUE(essence->seek({picture, 25}));
                EXPECT_EQ(joinedBytes(readAll(*essence)), std::string("abcd").substr(picture));
            }
        };
        ReaderOf<MXFIO::Reader> reader(made.bytes(), MXFIO::Partition::TOLERATE_WRONG_INDEX_BYTE_COUNT);
        ReaderOf<MXFIO::Reader2> reader2(made.bytes(), MXFIO::Partition::TOLERATE_WRONG_INDEX_BYTE_COUNT);
        check(reader);
        check(reader2);
    }
}

TEST(CutFile, GivesEveryPictureOnceAndEstimatesItsDuration)
{
    constexpr int UNKNOWN = -1; // No index table segment has been written yet.
    // At 5 percent about 75 pictures are there and the duration is unknown. At 62 percent it is
    // estimated as 0.62 * 1500 = 930.
    for (auto const& [percent, durationAtFirst] : {std::pair(5, UNKNOWN), {62, 930}}) {
        SCOPED_TRACE(percent);
        OpenFile const file(cutTo(pipedFile().size() * percent / 100));
        auto const essence = file.essence();
        Deliveries const pictures = tracksOf(*essence).at(0);
        int const count = static_cast<int>(pictures.size());
        EXPECT_NEAR(count, PICTURES * percent / 100, 3);
        // Only the beginning is compared, because the cut may fall inside the last picture and
        // leave it shorter than the stored one.
        EXPECT_TRUE(storedRange(0, count).starts_with(joinedBytes(pictures)));
        std::vector<long long> const positions = each(pictures, &Delivery::position);
        EXPECT_EQ(std::set(positions.begin(), positions.end()).size(), positions.size());

        auto const container = file.container();
        EXPECT_NEAR(container->duration().numerator(), durationAtFirst, 20);
        EXPECT_EQ(each(readAll(*container->elementReader(PICTURE_TRACK, 0, -1, 25)), &Delivery::position), positions);
        container->refreshSource();
        // Refreshing replaces the first estimate by one close to the pictures that were read. The
        // tolerance is about a fiftieth, 19 for 930 pictures.
        EXPECT_NEAR(container->duration().numerator(), count, count / 50 + 1);
        EXPECT_TRUE(container->streamingMode());
    }
}

TEST(GrowingFile, GivesEveryPacketOnce)
{
    std::vector<std::size_t> sizes;
    // Each size is about an eighth larger than the one before: 3000, 3382, 3811 and so on. The
    // ends thus fall at arbitrary places in packets. The full size is added after the loop, which
    // stops short of it.
    for (std::size_t size = 3000; size < pipedFile().size(); size += size / 8 + 7)
        sizes.push_back(size);
    sizes.push_back(pipedFile().size());
    for (ReaderKind const kind : {ReaderKind::READER, ReaderKind::READER2}) {
        GrowingSource source(pipedFile(), sizes);
        OpenFile const file(source, kind);
        auto const essence = file.essence();
        EXPECT_LT(source.absoluteOffset() + source.remaining(), 20'000U) << "Opening waits for the first package only.";
        std::vector<Deliveries> const tracks = tracksOf(*essence);
        EXPECT_TRUE(joinedBytes(tracks.at(0)) == storedRange(0, PICTURES));
        // A picture lasts 48000 / 25 = 1920 samples of two bytes, which makes 3840 bytes of sound.
        EXPECT_EQ(joinedBytes(tracks.at(1)).size(), PICTURES * 3840U);
        essence->refreshSource();
        EXPECT_EQ(essence->indexableDuration(), 60);
        // The header states no duration. After the refresh READER2 knows it, while READER still
        // says -1, though both can index the whole minute.
        EXPECT_EQ(essence->duration(), kind == ReaderKind::READER2 ? 60 : -1);
    }
}

TEST(GrowingFile, IsSoughtByItsConstantSizeAsItsPartitionsArrive)
{
    MadeFile made{{{.index = Segment{.editUnitByteCount = KL + 1}.bytes()}, {packets(PICTURE, {"a", "b"})},
        {packets(PICTURE, {"c", "d"})}, {packets(PICTURE, {"e", "f"})}, {}}};
    made.headerNamesFooter = false;
    std::size_t const withinIndex = made.offsets()[1] - 1;
    // The first size ends one byte before the second partition, the second behind "b" and the
    // third behind "f". The last one adds the footer.
    GrowingSource source(made.bytes(), {withinIndex, made.offsets()[2], made.offsets()[4], made.bytes().size()});
    MXFIO::Reader2 reader(source, standardDictionary(), MAX_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    MadeHeader header;
    header.addContainer(FRAME_WRAPPED(), {{PICTURE, -1}});
    auto const container = header.container(reader);
    EXPECT_EQ(container->editUnitByteCount(), KL + 1);
    auto const pictures = container->elementReader(1, 0, -1, 25);
    // Picture 5 is "f", which has not arrived yet. The same reader must find it after the source
    // has grown and the container has been refreshed.
    EXPECT_FALSE(pictures->seek(5));

    source.grow();
    container->refreshSource();
    EXPECT_EQ(container->duration(), 6);
    EXPECT_TRUE(pictures->seek(5));
    EXPECT_EQ(joinedBytes(readAll(*pictures, 1)), "f");
    source.grow();
    container->refreshSource();
    container->refreshSource();
    EXPECT_FALSE(container->streamingMode());
}

TEST(GrowingFile, IsSoughtInAllItsContainersOnceItIsComplete)
{
    constexpr std::uint32_t OTHER_SID = 3, OTHER_INDEX_SID = 4;
    Segment const pictureIndex{.editUnitByteCount = KL + 1};
    Segment const soundIndex{.editUnitByteCount = KL + 1, .bodySID = OTHER_SID, .indexSID = OTHER_INDEX_SID};
    MadeFile const made{{{.index = pictureIndex.bytes()}, {.index = soundIndex.bytes(), .indexSID = OTHER_INDEX_SID},
        {packets(PICTURE, {"a", "b"})}, {packets(SOUND, {"A", "B"}), {}, OTHER_SID}, {packets(PICTURE, {"c", "d"})},
        {packets(SOUND, {"C", "D"}), {}, OTHER_SID}, {}}};
    // At first there are both index partitions and one body partition of each container. The rest
    // comes in one step, so the refresh has to extend both containers.
    GrowingSource source(made.bytes(), {made.offsets()[4], made.bytes().size()});
    MXFIO::Reader2 reader(source, standardDictionary(), MAX_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    MadeHeader header;
    header.addMaterialTrack({{header.addContainer(FRAME_WRAPPED(), {{PICTURE, -1}}), 1, 0, -1}});
    header.addMaterialTrack(
        {{header.addContainer(FRAME_WRAPPED(), {{SOUND, -1}}, OTHER_SID, OTHER_INDEX_SID), 1, 0, -1}});
    auto const essence = header.essence(reader);
    EXPECT_EQ(joinedBytes(readAll(*essence, 1)), "a");
    source.grow();
    essence->refreshSource();
    ASSERT_TRUE(essence->seek({3, 25}));
    // Each container has its own body and index SID, and the fourth unit of each lies in its own
    // second partition. A refresh of only one would lose "d" or "D".
    EXPECT_EQ(joinedBytes(readAll(*essence)), "dD");
}

TEST(GrowingFile, TakesItsDurationFromTheHeaderMetadataOfItsFooter)
{
    Bytes bytes = readFile(dataFile(L"small-partitions.mxf"));
    constexpr std::size_t BEFORE_FOOTER = 13'000, FOOTER = 13'814;
    // Here the metadata of the footer have another duration than the header and the index.
    Bytes const durationOf4{2, 2, 0, 8, 0, 0, 0, 0, 0, 0, 0, 4};
    // The search begins at the footer, so the header keeps its 4. Changing the last byte to 5 ends
    // the match, so the next search may start at the same place and still moves on.
    for (auto item = bytes.begin() + FOOTER;
         (item = std::search(item, bytes.end(), durationOf4.begin(), durationOf4.end())) != bytes.end();)
        item[durationOf4.size() - 1] = 5;
    GrowingSource source(bytes, {BEFORE_FOOTER, bytes.size()});
    OpenFile const file(source);
    auto const container = file.container();
    EXPECT_EQ(container->duration(), 4);
    source.grow();
    container->refreshSource();
    EXPECT_EQ(container->duration(), 5);
}

TEST(GrowingFile, IsReadBeyondItsStatedDurationOnRequest)
{
    Bytes const bytes = MadeFile{{{}, {packets(PICTURE, {"a", "b", "c", "d"})}, {}}}.bytes();
    MadeHeader header;
    // The header says two pictures, but the partition has four. The whole file is there from the
    // start, so only the profile decides whether reading stops at the stated end.
    auto const* const package = header.addContainer(FRAME_WRAPPED(), {{PICTURE, 2}});
    for (bool const ignoresDuration : {false, true}) {
        GrowingSource source(bytes, {bytes.size()});
        MXFIO::Reader2 reader(source, standardDictionary(), MAX_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
        auto const profile = profileWith([&](Profile& p) { p.ignoresDuration = ignoresDuration; });
        EXPECT_EQ(joinedBytes(readAll(*header.essence(reader, package, profile))), ignoresDuration ? "abcd" : "ab");
    }
}

TEST(UnfinishedFile, HasItsFooterSoughtAsFarFromTheEndAsTheHostSays)
{
    Bytes const bytes = MadeFile{{{}, {packet(PICTURE, "a")}, {.index = fill(1000)}}, true, false, false}.bytes();
    MadeHeader header;
    header.addContainer(FRAME_WRAPPED(), {{PICTURE, 1}});
    // The footer has 1000 bytes of filler. A window of 500 bytes from the end does not reach back
    // over it, so the file passes for a stream, while one of 5000 does.
    for (std::uint64_t const window : {500, 5000}) {
        ReaderOf<> reader(bytes);
        auto const container = header.container(reader, profileWith([&](Profile& p) { p.window = window; }));
        EXPECT_EQ(container->streamingMode(), window == 500) << window;
    }
}

TEST(UnfinishedFile, IsSoughtAsFarAsItGoesByItsConstantSize)
{
    Bytes const index = Segment{.editUnitByteCount = KL + 1}.bytes();
    ReaderOf<MXFIO::Reader> reader(MadeFile{{{}, {packets(PICTURE, {"a", "b", "c"}), index}}, false}.bytes());
    MadeHeader header;
    auto const essence = header.essence(reader, header.addContainer(FRAME_WRAPPED(), {{PICTURE, -1}}));
    // The unknown duration, -1, must not prevent a seek: the constant size of 21 bytes puts
    // picture 2 at offset 42.
    EXPECT_EQ(essence->indexableDuration(), -1);
    ASSERT_TRUE(essence->seek({2, 25}));
    EXPECT_EQ(joinedBytes(readAll(*essence)), "c");
}

TEST(UnfinishedFile, IsSoughtAgainAfterAFailedRead)
{
    MadeFile made{{{}}, false};
    // Every picture has its index entry in a segment and partition of its own, so a seek to
    // another picture needs a segment that the last one did not.
    for (int i = 0; i < 5; ++i) {
        made.partitions.push_back({packet(PICTURE, std::to_string(i))});
        made.partitions.push_back({.index = Segment{.start = i, .entries = entriesAt({i * (KL + 1ULL)})}.bytes()});
    }
    ReaderOf<> reader(made.bytes());
    MadeHeader header;
    auto const essence = header.essence(reader, header.addContainer(FRAME_WRAPPED(), {{PICTURE, 5}}));
    for (int const picture : {2, 3}) {
        // The read fails in the middle of a seek, and the same seek has to succeed once reading
        // works again. A reader that kept a half-finished state from the failure would miss the
        // picture.
        reader.watched().failsToRead = true;
        EXPECT_EQ(exceptionOf([&] { essence->seek({picture, 25}); }), L"IOError");
        reader.watched().failsToRead = false;
        ASSERT_TRUE(essence->seek({picture, 25}));
        EXPECT_EQ(joinedBytes(readAll(*essence, 1)), std::to_string(picture));
    }
}

TEST(GrowingFile, HasItsClipReadBeforeAllOfItIsThere)
{
    MadeFile const made{{{.index = Segment{.editUnitByteCount = 2}.bytes()}, {packet(SOUND, "aabbccdd")}}, false};
    Bytes const bytes = made.bytes();
    // The last two bytes never arrive, so only three of the four units are asked for.
    GrowingSource source(bytes, {bytes.size() - 5, bytes.size() - 2}, false);
    MXFIO::Reader2 reader(source, standardDictionary(), MAX_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
    MadeHeader header;
    auto const essence = header.essence(reader, header.addContainer(CLIP_WRAPPED(), {{SOUND, 4}}));
    EXPECT_EQ(essence->duration(), Fraction(2, 25));
    EXPECT_EQ(joinedBytes(readAll(*essence, 3)), "aabbcc");
}

TEST(GrowingFile, HasItsClipRecognisedUnderTheLabelOfFrames)
{
    for (bool const namesFooter : {true, false}) {
        Bytes bytes = readFile(dataFile(L"opatom-pcm.mxf"));
        for (std::uint64_t const partition : {0, 5120}) {
            // With the footer position set to 0 in both partitions, the file no longer says where
            // its footer is.
            if (!namesFooter)
                patch(bytes, partition, FOOTER_PARTITION, 0);
        }
        for (ReaderKind const kind : {ReaderKind::READER, ReaderKind::READER2}) {
            GrowingSource source(bytes, {20'000, 40'000, bytes.size()});
            OpenFile const file(source, kind);
            auto const essence = file.essence();
            // If the footer is named, opening gets by with the first 20'000 bytes. Otherwise it
            // runs through all the sizes to the end of the file.
            EXPECT_EQ(source.absoluteOffset() + source.remaining(), namesFooter ? 20'000 : bytes.size());
            // These are 13 units of 3840 bytes, which last 13/25 of a second.
            EXPECT_EQ(joinedBytes(readAll(*essence)).size(), 49'920U);
            EXPECT_EQ(essence->position(), Fraction(13, 25));
            essence->refreshSource();
            EXPECT_EQ(essence->duration(), Fraction(13, 25));
            // Half a second is 12.5 units, so the seek goes between two units. Reading on must
            // still end at exactly 13/25.
            ASSERT_TRUE(essence->seek({1, 2}));
            readAll(*essence);
            EXPECT_EQ(essence->position(), Fraction(13, 25));
        }
    }
}

TEST(SparseSound, DisturbsNoOtherTrack)
{
    Bytes bytes = pipedFile();
    Bytes const soundKey{0x06, 0x0E, 0x2B, 0x34, 0x01, 0x02, 0x01, 0x01, 0x0D, 0x01, 0x03, 0x01, 0x16};
    std::string keptSound;
    int package = 0;
    // The step of KL bytes passes the key just found, which would otherwise be found again
    // whenever it is kept.
    for (auto key = bytes.begin();
         (key = std::search(key, bytes.end(), soundKey.begin(), soundKey.end())) != bytes.end(); key += KL) {
        // One sound packet in five stays, 300 of 1500. The others get the key of a fill item but
        // keep their length and bytes, so nothing moves and the offsets of the index stay right.
        if (package++ % 5 == 0)
            keptSound.append(key + KL, key + KL + 3840);
        else
            std::copy_n(KLV::fillItemKey().rawBuffer(), 16, key);
    }
    std::vector<Deliveries> const tracks = tracksOf(*OpenFile(bytes).essence());
    EXPECT_TRUE(joinedBytes(tracks.at(0)) == storedRange(0, PICTURES));
    EXPECT_EQ(tracks.at(1).size(), 300U);
    EXPECT_TRUE(joinedBytes(tracks.at(1)) == keptSound);
}

TEST(SteadyReading, ReadsEachKeyOnceAndHardlySeeks)
{
    WatchedSource source(pipedFile());
    OpenFile const file(source);
    auto const essence = file.essence();
    // Opening may read and seek as it likes. The counters start here, so they measure the steady
    // reading alone.
    source.seeks = source.bytesRead = 0;
    std::size_t const essenceBytes = joinedBytes(readAll(*essence)).size();
    constexpr int PACKETS_IN_PACKAGE = 7; // These are two system packets, two elements and three fill items.
    // Beyond the essence, each package may cost its seven heads and 20 bytes to spare, 160 bytes
    // with a head of 20. A reader that read keys twice would exceed this.
    EXPECT_LT(source.bytesRead - essenceBytes, PICTURES * (PACKETS_IN_PACKAGE * KL + 20U));
    EXPECT_LT(source.seeks, 100U);
}

TEST(ManyTracks, AreSoughtWithALookAtTheFirst)
{
    Bytes package = packet(PICTURE, "picture");
    std::vector<MadeHeader::SourceTrack> tracks{{PICTURE, 4}};
    for (std::uint32_t i = 0; i < 8; ++i) {
        package = joined({package, packet(SOUND + i, "sound")});
        tracks.push_back({SOUND + i, 4});
    }
    Bytes const index = Segment{.editUnitByteCount = static_cast<std::uint32_t>(package.size())}.bytes();
    ReaderOf<> reader(MadeFile{{{}, {joined({package, package, package, package})}, {.index = index}}}.bytes());
    MadeHeader header;
    auto const essence = header.essence(reader, header.addContainer(FRAME_WRAPPED(), tracks));
    ASSERT_TRUE(essence->seek({1, 25}));
    // The first seek has already loaded the index, so from here only the cost of going to a
    // package and reading it counts.
    reader.watched().bytesRead = 0;
    ASSERT_TRUE(essence->seek({2, 25}));
    readAll(*essence, tracks.size());
    // A package has 27 + 8 * 25 = 227 bytes, and one more head is allowed. Looking for each of the
    // nine tracks separately would cost more.
    EXPECT_LE(reader.watched().bytesRead, package.size() + KL);
}

TEST(ManyPartitions, AreOpenedAndSoughtWithAFewDozenReads)
{
    MadeFile made{{{}}};
    std::uint64_t offset = 0;
    Bytes index;
    for (int i = 0; i < 3600; ++i) {
        // The spaces make the pictures longer every 40 partitions, so a place in the file cannot
        // be worked out from one constant size. std::stoi ignores them below.
        std::string const picture = std::to_string(i) + std::string(i / 40, ' ');
        // The index added here is that of the partition before, so it must be replaced only after
        // this line. The segment of the last pictures goes to the footer.
        made.partitions.push_back({packets(PICTURE, {picture, picture}), index});
        index = Segment{.start = 2 * i, .entries = entriesAt({offset, offset + KL + picture.size()})}.bytes();
        offset += made.partitions.back().body.size();
    }
    made.partitions.push_back({.index = index});
    MadeHeader header;
    auto const* const package = header.addContainer(FRAME_WRAPPED(), {{PICTURE, 7200}});
    Bytes const bytes = made.bytes();
    for (int const picture : {1, 2345, 5001, 7199}) {
        ReaderOf<> reader(bytes);
        auto const essence = header.essence(reader, package);
        ASSERT_TRUE(essence->seek({picture, 25}));
        // Both pictures of a partition carry its number, so picture 5001 has to read 2500.
        EXPECT_EQ(std::stoi(readAll(*essence, 1).at(0).bytes), picture / 2);
        // Reading the partitions one after the other would take thousands of packs. Halving 3600
        // partitions takes about 12 steps, so 48 leaves room for opening and for the index.
        EXPECT_LE(reader.packsRead, 48) << picture;
    }
}

} // namespace
} // namespace Quorvel::Tests
