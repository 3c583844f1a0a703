/*
 * Plays small MXF files through an EssenceReader and checks which units come, in which order and
 * at which positions. A MadeFile supplies the bytes of essence and indexes, while a MadeHeader
 * separately describes the containers and the clips that use them; essence() joins the two and
 * plays the material tracks or, if given one, a source package. A clip reads as source, track ID,
 * start and duration, with a null source for external essence. Packet values name themselves, so a
 * string such as "P2S2P3S3" shows both choice and order. Times sought and reported are in seconds,
 * {2, 25} being the third edit unit at 25 Hz. The last test reads sample files from disk instead.
 */
#include "MadeFile.h"

#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Support/GrowingSource.h>
#include <Support/Paths.h>

namespace Quorvel::Tests {
namespace {

using MXFIO::EssenceReader;

/// Returns each unit as "bytes@position".
std::string played(EssenceReader& reader, std::size_t count = SIZE_MAX)
{
    // The position counts edit units of the source track: one content package further on, a
    // picture at 25 Hz is at 1, but sound counted in samples at 48000 Hz is at 1920.
    std::string text;
    for (Delivery const& unit : readAll(reader, count))
        text += (text.empty() ? "" : " ") + unit.bytes + "@" + std::to_string(unit.position);
    return text;
}

// Four edit units of constant size: each holds two packets, and each packet has a value of two
// bytes, such as "P0", behind its KL bytes.
Bytes const INDEX = Segment{0, 4, 2 * (KL + 2)}.bytes();

// Makes four content packages, P0 S0 to P3 S3. The letter tells the place in the package, whatever
// keys are passed.
Bytes pairs(std::uint32_t first, std::uint32_t second)
{
    Bytes bytes;
    for (char const number : {'0', '1', '2', '3'})
        bytes = joined({bytes, packet(first, {'P', number}), packet(second, {'S', number})});
    return bytes;
}

// GoogleTest makes a new object for each test, so a test may add tracks to header_ or alter
// source_ without effect on the others.
class Playing : public testing::Test {
protected:
    // The key of the sound has another element count than its track number.
    ReaderOf<> reader_{MadeFile{{{}, {pairs(PICTURE, SOUND + 0x10000)}, {.index = INDEX}}}.bytes()};
    MadeHeader header_;
    // The initializer calls header_, which therefore has to be declared first. The sound is
    // described first and gets track ID 1, the picture ID 2, although the file stores the picture
    // first in each content package.
    Metadata::Structural::SourcePackage* source_ = header_.addContainer(FRAME_WRAPPED(), {{SOUND, 4}, {PICTURE, 4}});
};

TEST_F(Playing, FollowsTheOrderOfTheContentPackageInBothModes)
{
    auto const essence = header_.essence(reader_, source_);
    EXPECT_THAT(essence->essenceTrackIDs(), ElementsAre(2, 1));
    for (auto const mode : {EssenceReader::TIME_ORDER, EssenceReader::FILE_ORDER}) {
        ASSERT_TRUE(essence->indexTableHandlingMode(mode));
        // In the second pass the reader still stands at the end that the first pass reached.
        essence->rewind();
        EXPECT_EQ(joinedBytes(readAll(*essence, 3)), "P0S0P1");
        // P1 has been delivered but S1 has not, so the position is still that of the track
        // furthest behind.
        EXPECT_EQ(essence->position(), Fraction(1, 25));
        ASSERT_TRUE(essence->seek({2, 25}));
        // The essence ends at 4/25. A refused seek past the end keeps the place sought before, as
        // P2 still comes next.
        EXPECT_FALSE(essence->seek({5, 25}));
        EXPECT_EQ(joinedBytes(readAll(*essence)), "P2S2P3S3");
        EXPECT_EQ(essence->position(), Fraction(4, 25));
    }
}

TEST_F(Playing, GoesFromClipToClip)
{
    // The first track has a clip of external essence; the second has two empty clips.
    header_.addMaterialTrack({{source_, 2, 3, 1}, {nullptr, 2, 0, 2}, {source_, 2, 0, 2}});
    header_.addMaterialTrack({{source_, 1, 0, 0}, {source_, 1, 0, 0}, {source_, 1, 1, 1}});
    auto const essence = header_.essence(reader_);
    // The tracks last 1 + 2 + 2 = 5 and 0 + 0 + 1 = 1 edit units; the longer one sets the
    // duration.
    EXPECT_EQ(essence->duration(), Fraction(5, 25));
    // The external clip delivers nothing but takes its time, so P0 follows at 1 + 2 = 3.
    EXPECT_EQ(played(*essence), "P3@0 S1@0 P0@3 P1@4");
    EXPECT_EQ(essence->position(), Fraction(5, 25));
}

TEST_F(Playing, SeeksIntoALaterClip)
{
    header_.addMaterialTrack({{source_, 2, 3, 1}, {source_, 2, 2, 0}, {source_, 2, 0, 3}}); // The second is empty.
    auto const essence = header_.essence(reader_);
    // The first clip takes one unit and the second none, so time 2 is 2 - 1 = 1 unit into the
    // third, which starts at 0: P1 comes.
    ASSERT_TRUE(essence->seek({2, 25}));
    EXPECT_EQ(joinedBytes(readAll(*essence, 1)), "P1");
    EXPECT_EQ(essence->position(), Fraction(3, 25));
    // P2 was still to come. Unlike a seek past the end, one to -1 leaves the reader with nothing
    // to deliver.
    EXPECT_FALSE(essence->seek(-1));
    EXPECT_EQ(played(*essence), "");
}

TEST_F(Playing, CountsPositionsFromThePlaceSoughtAlsoBehindACut)
{
    header_.addMaterialTrack({{source_, 2, 0, 2}, {source_, 2, 1, 3}});
    header_.addMaterialTrack({{source_, 1, 0, 4}});
    auto const essence = header_.essence(reader_);
    // Positions start at 0 wherever the seek lands. Time 3 is 3 - 2 = 1 unit into the second
    // picture clip, which starts at 1, so P2 comes along with S3. P1 appears twice from 0 and from
    // 1 because both clips contain it.
    for (auto const& [start, expected] : {std::pair(0, "P0@0 S0@0 P1@1 S1@1 P1@2 S2@2 P2@3 S3@3 P3@4"),
             {1, "P1@0 S1@0 P1@1 S2@1 P2@2 S3@2 P3@3"}, {3, "P2@0 S3@0 P3@1"}}) {
        ASSERT_TRUE(essence->seek({start, 25}));
        EXPECT_EQ(played(*essence), expected);
    }
}

TEST_F(Playing, SeeksInSeveralClipsOfWhichTheLastGoesOn)
{
    header_.addMaterialTrack({{source_, 2, 0, 1}, {nullptr, 2, 0, 2}, {source_, 2, 1, 1}});
    auto const essence = header_.essence(reader_);
    // With rollout the last clip plays on beyond its single unit P1 to the end of the container,
    // adding P2 and P3.
    essence->readRollout(true);
    // Time 2 lies in the external clip, so the next clip comes first. Time 4 is the end of the 1 +
    // 2 + 1 units but can be sought: it is one unit behind the start of the last clip, where P2
    // lies.
    for (auto const& [start, expected] : {std::pair(0, "P0P1P2P3"), {2, "P1P2P3"}, {4, "P2P3"}}) {
        ASSERT_TRUE(essence->seek({start, 25})) << start;
        EXPECT_EQ(joinedBytes(readAll(*essence)), expected);
    }
}

TEST_F(Playing, SeeksToTimesAtWhichATrackHasNothing)
{
    auto const* const source = header_.addContainer(FRAME_WRAPPED(), {{PICTURE, 4}, {SOUND, 2}});
    header_.addMaterialTrack({{source, 1, 0, 4}});
    header_.addMaterialTrack({{nullptr, 2, 0, 1}, {source, 2, 1, 1}});
    auto const essence = header_.essence(reader_);
    // The sound has only S1, at time 1. At 3 its track is over, and 4 is the end of the picture
    // too: a seek to the very end succeeds and delivers nothing.
    for (auto const& [start, expected] : {std::pair(0, "P0S1P1P2P3"), {1, "P1S1P2P3"}, {3, "P3"}, {4, ""}}) {
        ASSERT_TRUE(essence->seek({start, 25})) << start;
        EXPECT_EQ(joinedBytes(readAll(*essence)), expected);
        EXPECT_EQ(essence->position(), Fraction(4, 25));
    }
}

TEST_F(Playing, KeepsTheDurationOfAPackageThatPlaysAPart)
{
    header_.addMaterialTrack({{source_, 2, 1, 2}});
    auto const essence = header_.essence(reader_);
    essence->refreshSource();
    essence->loadLastPartition();
    // The clip's own two units must survive both calls above; the four units of the container show
    // only in the indexable duration.
    EXPECT_EQ(essence->duration(), Fraction(2, 25));
    EXPECT_EQ(essence->indexableDuration(), Fraction(4, 25));
    // This time has an index entry but lies beyond the two units of the clip.
    EXPECT_FALSE(essence->seek({3, 25}));
    essence->rewind();
    essence->readRollout(true);
    EXPECT_EQ(played(*essence), "P1@0 P2@1 P3@2");
}

TEST_F(Playing, TakesAnUnknownDurationFromTheContainer)
{
    header_.addMaterialTrack({{source_, 2, 0, -1}});
    auto const essence = header_.essence(reader_);
    EXPECT_EQ(essence->duration(), Fraction(4, 25));
    EXPECT_EQ(played(*essence), "P0@0 P1@1 P2@2 P3@3");
}

TEST_F(Playing, CountsTimeAtTheRateOfTheSourceTrack)
{
    // A content package of 1/25 s holds 48000 / 25 = 1920 samples, so four of them last 4 * 1920
    // edit units of this track.
    auto const* const samples = header_.addContainer(FRAME_WRAPPED(), {{SOUND, 4 * 1920, 48000}});
    // The clips count in 25ths of a second and the source in samples, so the start 2 means sample
    // 3840. S2 is nevertheless delivered at 1920, since positions run on across the cut.
    header_.addMaterialTrack({{samples, 1, 0, 1}, {samples, 1, 2, 2}});
    auto const essence = header_.essence(reader_);
    EXPECT_EQ(played(*essence), "S0@0 S2@1920 S3@3840");
    EXPECT_EQ(essence->position(), Fraction(3, 25));

    auto const inFileOrder = header_.essence(reader_, samples);
    inFileOrder->indexTableHandlingMode(EssenceReader::FILE_ORDER);
    EXPECT_EQ(joinedBytes(readAll(*inFileOrder)), "S0S1S2S3");
    EXPECT_EQ(inFileOrder->position(), Fraction(4, 25));
}

TEST_F(Playing, DeliversEachPartOfASourcePackageWithSeveralClips)
{
    using namespace Metadata::Structural;
    Sequence* const sequence = source_->track(1)->sequence();
    Types::Length const firstPart(1);
    // Index 1 is the picture track. Its first clip shrinks to one unit and a second of three units
    // follows, so P1 to P3 come only if the reader goes on to the next component.
    sequence->structuralComponent(0)->duration(&firstPart);
    addSourceClip(
        dynamic_cast<Metadata::PartitionMetadata&>(*source_->owner()), sequence, *sequence->dataDefinition(), 500, 3);
    EXPECT_EQ(joinedBytes(tracksOf(*header_.essence(reader_, source_)).at(0)), "P0P1P2P3");
}

TEST_F(Playing, TakesAsEssenceWhatTheHostNamesSo)
{
    Types::UniversalLabel const own = UNKNOWN_WRAPPING();
    // The reader does not take this label for essence by itself, so the picture track drops out
    // and only the sound, ID 1, remains.
    source_->track(1)->sequence()->dataDefinition(&own);
    EXPECT_THAT(header_.essence(reader_, source_)->essenceTrackIDs(), ElementsAre(1));
    // The sound still counts with this profile: the label adds to the definitions known as essence
    // and does not replace them.
    auto const profile = profileWith([&](Profile& p) { p.essenceDefinition = own; });
    EXPECT_THAT(header_.essence(reader_, source_, profile)->essenceTrackIDs(), ElementsAre(2, 1));
}

TEST_F(Playing, DeliversNothingOfExternalEssence)
{
    // With no material track at all, making the reader fails. With tracks that lead only to
    // external essence it succeeds, but has no essence tracks.
    EXPECT_THAT(failureOf([&] { header_.essence(reader_); }), HasSubstr(L"does not have valid Essence Tracks."));
    header_.addMaterialTrack({{nullptr, 1, 0, 4}});
    // A BodySID and IndexSID of 0 say that the container is not in this file, which makes this
    // clip as external as the one without a source.
    header_.addMaterialTrack({{header_.addContainer(CLIP_WRAPPED(), {{SOUND, 4}}, 0, 0), 1, 0, 4}});
    auto const essence = header_.essence(reader_);
    EXPECT_EQ(essence->essenceTracks(), 0U);
    essence->refreshSource();
    for (auto const mode : {EssenceReader::TIME_ORDER, EssenceReader::FILE_ORDER}) {
        essence->indexTableHandlingMode(mode);
        essence->seek(0);
        EXPECT_EQ(played(*essence), "");
    }
}

TEST(EssenceReader, DeliversACompoundElementOnceForEachContainer)
{
    constexpr std::uint32_t OTHER_SID = 7;
    ReaderOf<> reader(
        MadeFile{{{}, {packets(COMPOUND, {"a", "b"})}, {packets(COMPOUND, {"x", "y"}), {}, OTHER_SID}, {}}}.bytes());
    MadeHeader header;
    for (std::uint32_t const bodySID : {BODY_SID, OTHER_SID}) {
        // Both tracks of the container refer to the same compound element, which holds the essence
        // of the two together.
        auto const* const source = header.addContainer(FRAME_WRAPPED(), {{COMPOUND, 2}, {COMPOUND, 2}}, bodySID, 0);
        for (unsigned int const trackID : {1, 2})
            header.addMaterialTrack({{source, trackID, 0, 1}, {source, trackID, 1, 1}});
    }
    auto const essence = header.essence(reader);
    // The containers lie one behind the other in the file, while playing them together has to
    // alternate between them: a, x, b, y.
    EXPECT_FALSE(essence->indexTableHandlingMode(EssenceReader::FILE_ORDER));
    // Material tracks 1 and 2 play the first container, 3 and 4 the second. One of each pair
    // stands for both, or each element would come twice.
    EXPECT_THAT(essence->essenceTrackIDs(), ElementsAre(1, 3));
    EXPECT_EQ(played(*essence), "a@0 x@0 b@1 y@1");
}

TEST(EssenceReader, TimesSoundWhoseFramesDoNotFitContentPackages)
{
    // A frame lasts 0.64 edit units, as those of AAC do at 30 Hz. The PosTable tells where each content package starts.
    std::vector<std::string> const packages{"a", "bc", "d", "ef", "g"};
    // Each value is the start of the package's first frame less the package's number. "bc" starts
    // with frame 1 at 0.64, and 0.64 - 1 = -9/25; "ef" starts with frame 4 at 2.56, and 2.56 - 3 =
    // -11/25.
    Rate const posTable[] = {0, {-9, 25}, {-2, 25}, {-11, 25}, {-4, 25}};
    // Frame-wrapped offsets count whole packets: "a" takes 21 bytes and "bc" 22, so "d" is at 43.
    // Clip-wrapped offsets count only bytes of the value. The positions differ as well: "d" starts
    // at 1.92 and is reported at 1 when frame-wrapped, but at its edit unit 2 when clip-wrapped.
    struct {
        Types::UniversalLabel wrapping;
        Bytes body;
        std::vector<std::uint64_t> offsets;
        std::string played;
    } const rows[] = {
        {FRAME_WRAPPED(), packets(SOUND, packages), {0, 21, 43, 64, 86}, "a@0 bc@0 d@1 ef@2 g@3"},
        {CLIP_WRAPPED(), packet(SOUND, "abcdefg"), {0, 1, 3, 4, 6}, "a@0 bc@1 d@2 ef@3 g@4"},
    };
    for (auto const& row : rows) {
        SCOPED_TRACE(row.played);
        Segment index{.entries = entriesAt(row.offsets), .deltas = {{1, 0, 0}}};
        for (std::size_t i = 0; i < packages.size(); ++i)
            index.entries[i].addPosTable(0, posTable[i]);
        ReaderOf<> reader(MadeFile{{{}, {row.body}, {.index = index.bytes()}}}.bytes());
        MadeHeader header;
        auto const* const source = header.addContainer(row.wrapping, {{SOUND, 5}});
        auto const essence = header.essence(reader, source);
        EXPECT_EQ(played(*essence), row.played);
        EXPECT_EQ(essence->position(), essence->duration());
        for (int start = 0; start < 5; ++start) {
            ASSERT_TRUE(essence->seek({start, 25}));
            // A unit may start before the time sought but must reach beyond it: a seek to 1 gives
            // "bc", which lasts from 0.64 to 1.92.
            Delivery const first = readAll(*essence, 1).at(0);
            EXPECT_EQ(first.bytes, packages[start]);
            EXPECT_LT(first.precharge, first.duration) << "It holds the time sought.";
            readAll(*essence);
            EXPECT_EQ(essence->position(), essence->duration());
        }
        // A clip need not end where a frame does. At length 1, "a" ends at 0.64 and "bc" at 1.92,
        // yet the position has to end at exactly 1/25.
        for (int length = 1; length < 5; ++length) {
            MadeHeader cut;
            cut.addMaterialTrack({{cut.addContainer(row.wrapping, {{SOUND, 5}}), 1, 0, length}});
            auto const shorter = cut.essence(reader);
            readAll(*shorter);
            EXPECT_EQ(shorter->position(), Fraction(length, 25));
        }
    }
}

TEST(EssenceReader, StartsSoundOfAClipWithItsPacketWhereFramesAreNoWholeNumberOfSamples)
{
    Rate const frames(30000, 1001);
    // A frame lasts 48000 * 1001 / 30000 = 1601.6 samples of two bytes. Its start is rounded to
    // the nearest sample: 1601.6 gives 1602, 3203.2 gives 3203. Five frames make exactly 8008
    // samples.
    std::vector<std::uint64_t> const frameOffsets{0, 2 * 1602, 2 * 3203, 2 * 4805, 2 * 6406};
    std::string sound;
    // Each sample holds its own number, high byte first, so that a start at a wrong sample or in
    // the middle of one shows.
    for (int sample = 0; sample < 8008; ++sample)
        sound += {static_cast<char>(sample >> 8), static_cast<char>(sample)};
    Segment const ofSamples{.editUnitByteCount = 2, .rate = 48000};
    Segment const ofFrames{.entries = entriesAt(frameOffsets), .rate = frames};
    // Within a row each clip begins in the source where the one before ends, so the cuts must not
    // show in the sound. In the third row the cut at sample 3203 is the start of frame 2.
    struct {
        char const* what;
        Segment index;
        MadeHeader::SourceTrack track;
        Rate rate;
        std::vector<std::pair<long long, long long>> clips;
    } const rows[] = {
        {"frames of a track that counts samples", ofSamples, {SOUND, 8008, 48000}, frames, {{0, 1}, {1, 2}, {3, 2}}},
        {"samples", ofSamples, {SOUND, 8008, 48000}, 48000, {{0, 8008}}},
        {"samples of a track that counts frames", ofFrames, {SOUND, 5, frames}, 48000, {{0, 3203}, {3203, 4805}}},
        {"a recording of unknown duration", ofSamples, {SOUND, -1, 48000}, 48000, {{0, -1}}},
    };
    for (auto const& row : rows) {
        ReaderOf<> reader(MadeFile{{{}, {packet(SOUND, sound)}, {.index = row.index.bytes()}}}.bytes());
        MadeHeader header;
        auto const* const source = header.addContainer(CLIP_WRAPPED(), {row.track});
        std::vector<MadeHeader::Clip> clips;
        for (auto const& [start, duration] : row.clips)
            clips.push_back({source, 1, start, duration});
        header.addMaterialTrack(clips, row.rate);
        auto const essence = header.essence(reader);
        essence->changeMasterEditRate(frames);
        for (int frame = 0; frame < 5; ++frame) {
            ASSERT_TRUE(essence->seek({frame * 1001, 30000}));
            // From any frame the rest of the whole sound is due. EXPECT_TRUE keeps a failure
            // short, where EXPECT_EQ would print thousands of bytes.
            EXPECT_TRUE(joinedBytes(readAll(*essence)) == sound.substr(frameOffsets[frame]))
                << row.what << ", from frame " << frame;
        }
        EXPECT_FALSE(essence->seek(-1)) << row.what;
    }
}

TEST(EssenceReader, SeeksToTheStartOfAClipWithoutAnIndex)
{
    Bytes body;
    for (int i = 0; i < 8; ++i) // The packages grow, so that their average size leads to a wrong one.
        body = joined({body, packet(PICTURE, std::to_string(i) + std::string(30 * i, ' ')), packet(SOUND, "s")});
    ReaderOf<> reader(MadeFile{{{}, {body}, {}}}.bytes());
    MadeHeader header;
    auto const* const source = header.addContainer(FRAME_WRAPPED(), {{PICTURE, 8}, {SOUND, 8}});
    header.addMaterialTrack({{source, 1, 5, 2}});
    header.addMaterialTrack({{source, 2, 5, 2}});
    auto const essence = header.essence(reader);
    // Opening already has to find package 5. What it delivers is the measure for the seek, which
    // starts from the end of the essence and must arrive at the same place.
    Deliveries const opened = readAll(*essence);
    ASSERT_TRUE(essence->seek(0));
    EXPECT_EQ(joinedBytes(readAll(*essence)), joinedBytes(opened));
}

TEST(EssenceReader, SeeksOnlyToTheStartWhenAContainerHasNoIndex)
{
    constexpr std::uint32_t OTHER_SID = 7;
    // This index serves the pictures alone, whose packets all have a value of one byte. The other
    // container is declared with IndexSID 0, thus without an index.
    Bytes const index = Segment{.editUnitByteCount = KL + 1}.bytes();
    struct {
        Types::UniversalLabel wrapping;
        Bytes sound;
        std::uint32_t bodySID;
        bool isSeekable;
    } const rows[] = {
        {FRAME_WRAPPED(), packets(SOUND, {"long", "s"}), OTHER_SID, false},
        {CLIP_WRAPPED(), packet(SOUND, "clip"), OTHER_SID, true}, // It comes whole.
        {FRAME_WRAPPED(), {}, 0, true},                           // Only the header knows of this container.
    };
    for (auto const& row : rows) {
        MadeFile made{{{}, {packets(PICTURE, {"a", "b"}), index}, {row.sound, {}, row.bodySID}, {}}};
        // Without the RIP the file has no list of its partitions for the reader to learn of the
        // second container from.
        made.hasRIP = false;
        ReaderOf<> reader(made.bytes());
        MadeHeader header;
        header.addMaterialTrack({{header.addContainer(FRAME_WRAPPED(), {{PICTURE, 2}}), 1, 0, 2}});
        header.addMaterialTrack({{header.addContainer(row.wrapping, {{SOUND, 2}}, OTHER_SID, 0), 1, 0, 2}});
        auto const essence = header.essence(reader);
        // A seek has to place both tracks. The index finds the second picture, but "long" and "s"
        // differ in size and nothing tells where "s" starts. The start needs no index, so 0 works
        // in each row.
        EXPECT_EQ(essence->seek({1, 25}), row.isSeekable);
        EXPECT_TRUE(essence->seek(0));
    }
}

/// Holds two containers of two pictures each, one behind the other.
class TwoContainers : public testing::Test {
protected:
    static constexpr std::uint32_t OTHER_SID = 7, OTHER_INDEX_SID = 8;

    static Bytes indexOf(std::uint32_t bodySID, std::uint32_t indexSID)
    {
        // Two entries suffice: the first picture takes KL + 1 bytes, which is where the second
        // starts.
        return Segment{.entries = entriesAt({0, KL + 1}), .bodySID = bodySID, .indexSID = indexSID}.bytes();
    }
    MadeFile const made_{{{}, {packets(PICTURE, {"a", "b"}), indexOf(BODY_SID, INDEX_SID)},
        {packets(PICTURE, {"c", "d"}), indexOf(OTHER_SID, OTHER_INDEX_SID), OTHER_SID, {}, 0, OTHER_INDEX_SID}, {}}};
    MadeHeader header_;
};

TEST_F(TwoContainers, AreSoughtInTurn)
{
    auto const* const source = header_.addContainer(FRAME_WRAPPED(), {{PICTURE, 2}});
    auto const* const other = header_.addContainer(FRAME_WRAPPED(), {{PICTURE, 2}}, OTHER_SID, OTHER_INDEX_SID);
    header_.addMaterialTrack({{source, 1, 0, 2}, {other, 1, 0, 2}, {source, 1, 0, 2}});
    Bytes const bytes = made_.bytes();
    // The second size ends the file just before its last partition, as though it were still being
    // written when opened.
    for (std::size_t const sizeWhenOpened : {bytes.size(), made_.offsets()[3]}) {
        SCOPED_TRACE(sizeWhenOpened);
        GrowingSource file(bytes, {sizeWhenOpened, bytes.size()});
        MXFIO::Reader2 reader(file, standardDictionary(), MAX_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
        auto const essence = header_.essence(reader);
        // The file has to grow first, as the last partition can be loaded only once its bytes are
        // there.
        file.grow();
        essence->loadLastPartition();
        EXPECT_EQ(essence->duration(), Fraction(6, 25));
        // The clips play "ab", "cd" and "ab" again, so the starts 4 and 5 lead back to the first
        // container after the second. From 3, "dab" is due.
        for (int start = 0; start < 6; ++start) {
            ASSERT_TRUE(essence->seek({start, 25})) << start;
            EXPECT_EQ(joinedBytes(readAll(*essence)), std::string("abcdab").substr(start));
        }
    }
}

TEST_F(TwoContainers, AreSoughtByTheirIndexesWhenTheirDurationIsUnknown)
{
    for (std::uint32_t const sid : {BODY_SID, OTHER_SID}) // The IndexSID of each is the next number.
        header_.addMaterialTrack({{header_.addContainer(FRAME_WRAPPED(), {{PICTURE, -1}}, sid, sid + 1), 1, 0, -1}});
    ReaderOf<> reader(made_.bytes());
    auto const essence = header_.essence(reader);
    // The total is unknown too, so it cannot tell whether a time exists. The index of each
    // container has an entry 1, and both tracks play at once, hence "b" and "d".
    EXPECT_EQ(essence->duration(), -1);
    ASSERT_TRUE(essence->seek({1, 25}));
    EXPECT_EQ(joinedBytes(readAll(*essence)), "bd");
}

TEST(EssenceReader, SkipsWithinTheValueOfAPacket)
{
    Bytes const index = Segment{.editUnitByteCount = 6}.bytes();
    MadeFile const frames{{{}, {packets(SOUND, {"abcdef", "ghijkl"})}, {}}};
    MadeFile const clip{{{}, {packet(SOUND, "abcdefghijkl")}, {.index = index}}};
    // The same twelve bytes come once as two packets and once as a single packet that the index
    // divides into units of six bytes.
    for (auto const& [made, wrapping] : {std::pair(frames, FRAME_WRAPPED()), {clip, CLIP_WRAPPED()}}) {
        ReaderOf<> reader(made.bytes());
        MadeHeader header;
        auto const essence = header.essence(reader, header.addContainer(wrapping, {{SOUND, 2}}));
        for (auto const* const expected : {"aef", "gkl"}) {
            EssenceReader::ElementEditUnit unit;
            essence->nextElementEditUnit(0, unit);
            KLV::Value& value = unit.editUnit.packet->value();
            std::uint8_t first = 0;
            value.readValue(&first, 1);
            // Reading "a" and skipping "bcd" leaves "ef". In the clip the packet goes on with "g",
            // but the value must end with the edit unit, and the next unit must start there
            // regardless of the skip.
            EXPECT_EQ(value.skip(3), 3U);
            EXPECT_EQ(static_cast<char>(first) + bytesOf(value), expected);
        }
    }
}

TEST(EssenceReader, ReadsTheSampleFiles)
{
    OpenFile const frames(dataFile(L"op1a-mpeg2-pcm.mxf"));
    Deliveries const inTurn = readAll(*frames.essence());
    ASSERT_EQ(inTurn.size(), 100U);
    Deliveries const start(inTurn.begin(), inTurn.begin() + 8);
    EXPECT_THAT(each(start, &Delivery::length), ElementsAre(12'727, 3840, 14'270, 3840, 7584, 3840, 7514, 3840));
    // Pictures and sound alternate. The pictures are stored in another order than they are shown,
    // at 0, 3, 1, 2, while the sound runs 0, 1, 2, 3.
    EXPECT_THAT(each(start, &Delivery::position), ElementsAre(0, 0, 3, 1, 1, 2, 2, 3));

    OpenFile const clip(dataFile(L"opatom-pcm.mxf"));
    auto const essence = clip.essence();
    // By its own rate this file delivers one sample of two bytes at a time.
    EXPECT_EQ(readAll(*essence, 1).at(0).length, 2U);
    // Without this the first sample, already read, would be missing from the first unit below.
    essence->rewind();
    essence->changeMasterEditRate(25);
    // At 25 Hz a unit gathers 3840 / 2 = 1920 samples. The parentheses make a vector of thirteen
    // equal lengths; braces would make one of two numbers.
    EXPECT_THAT(each(readAll(*essence), &Delivery::length), ElementsAreArray(std::vector(13, 3840)));
}

} // namespace
} // namespace Quorvel::Tests
