/*
 * Builds small container files in memory and checks what element readers deliver from them: bytes,
 * position, duration, precharge and rollout. The tests go through frame, clip and custom wrapping,
 * with and without an index, and end with reads that fail. Container joins a reader, a made header
 * and the content storage reader, and its track() creates the element readers. These share one
 * content storage reader, so some tests let them take turns. Positions count from the start of the
 * requested range or, after a seek, from the point sought; a unit that begins earlier has a
 * negative one.
 */
#include "MadeFile.h"

#include <Quorvel/MXFIO/CustomElementReaderFactory.h>
#include <Quorvel/MXFIO/SystemItemKLVPacketListener.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/Wrappings.h>
#include <Support/GrowingSource.h>

namespace Quorvel::Tests {
namespace {

using namespace MXFIO;
using Texts = std::vector<std::string>;

constexpr long long UNKNOWN = -1;

/// This is one container of a made file, with a reader for it.
struct Container {
    Container(
        MadeFile const& file, Types::UniversalLabel const& wrapping, std::vector<MadeHeader::SourceTrack> const& tracks)
        : reader(file.bytes())
    {
        header.addContainer(wrapping, tracks);
        container = header.container(reader);
    }

    std::unique_ptr<ElementReader> track(
        std::uint32_t trackID, long long start = 0, long long duration = UNKNOWN, Rate const& rate = 25) const
    {
        return container->elementReader(trackID, start, duration, rate);
    }

    // The order matters: container was built from reader and header, and being declared last it is
    // destroyed first.
    ReaderOf<> reader;
    MadeHeader header;
    std::unique_ptr<ContentStorageReader> container;
};

/// Returns each unit as "bytes@position+duration", with "<precharge" and ">rollout" where they are not 0.
Texts described(ElementReader& reader, std::size_t count = SIZE_MAX)
{
    Texts texts;
    for (Delivery const& unit : readAll(reader, count)) {
        texts.push_back(unit.bytes + "@" + std::to_string(unit.position) + "+" + std::to_string(unit.duration) +
                        (unit.precharge ? "<" + std::to_string(unit.precharge) : "") +
                        (unit.rollout ? ">" + std::to_string(unit.rollout) : ""));
    }
    return texts;
}

Texts bytesLeft(ElementReader& reader) { return each(readAll(reader), &Delivery::bytes); }

/// Returns content packages with a system item, a picture "Pn" and sound "Sn", of 66 bytes each.
Bytes contentPackages(int begin, int end)
{
    Bytes bytes;
    for (int i = begin; i < end; ++i) {
        // The size of 66 holds for numbers of one digit: each packet has 20 bytes of key and
        // length and 2 of value. The constant index below relies on it.
        std::string const number = std::to_string(i);
        bytes =
            joined({bytes, packet(SYSTEM, "Y" + number), packet(PICTURE, "P" + number), packet(SOUND, "S" + number)});
    }
    return bytes;
}

// The index has no entries, just a constant size, so content package n starts at 66 * n. The
// essence is split between two partitions, packages 0 and 1 and packages 2 to 4, and the offsets
// run on across the split.
MadeFile const CONSTANT_SIZE{{{.index = Segment{.editUnitByteCount = 66}.bytes(), .bodySID = BODY_SID},
    {contentPackages(0, 2)}, {}, {contentPackages(2, 5)}, {}}};

TEST(FrameWrapping, TrimsSoundToTheSample)
{
    Container const file(CONSTANT_SIZE, FRAME_WRAPPED(), {{PICTURE, 5}, {SOUND, 9600, 48000}});
    // A packet has 48000 / 25 = 1920 samples, and the range is 1000 to 4000. S0 begins 1000
    // samples early, and S2 ends at 4760, which leaves a rollout of 1760. The seek moves the zero
    // point to sample 2000, so S1, starting at 1920, is then at -80.
    auto const sound = file.track(2, 1000, 3000, 48000);
    EXPECT_THAT(described(*sound), ElementsAre("S0@-1000+1920<1000", "S1@920+1920", "S2@2840+1920>1760"));
    ASSERT_TRUE(sound->seek(1000));
    EXPECT_THAT(described(*sound), ElementsAre("S1@-80+1920<80", "S2@1840+1920>1760"));
    // Reading goes on behind the range with packets that are rollout entirely. The absolute point
    // 7680 is 4 * 1920, the start of S4, and does not count from the range.
    sound->readRollout(true);
    EXPECT_THAT(described(*sound), ElementsAre("S3@3760+1920>1920", "S4@5680+1920>1920"));
    ASSERT_TRUE(sound->seekToAbsolutePoint(7680));
    EXPECT_THAT(bytesLeft(*sound), ElementsAre("S4"));
    EXPECT_FALSE(sound->masterEditRate(50));
}

TEST(FrameWrapping, EndsSoundWhoseUnitsAreNoWholeNumbers)
{
    MadeFile file = CONSTANT_SIZE;
    file.partitions[0].index = Segment{.editUnitByteCount = 66, .rate = {30000, 1001}}.bytes();
    Container const opened(file, FRAME_WRAPPED(), {{SOUND, 8008, 48000}});
    // A unit lasts 48000 * 1001 / 30000 = 1601.6 samples. Positions are rounded down and durations
    // up: S1 starts at 1601.6 - 2000 = -398.4, reported as -399, and lasts 1602.
    EXPECT_THAT(described(*opened.track(1, 2000, 2000, 48000)), ElementsAre("S1@-399+1602<399", "S2@1203+1602>805"));
    // The last packet has 0.4 samples of the range.
    EXPECT_THAT(described(*opened.track(1, 0, 1602, 48000)), ElementsAre("S0@0+1602", "S1@1601+1602>1601"));
}

TEST(FrameWrapping, SeeksToNoPacketBehindTheSample)
{
    Segment index{.entries = entriesAt({0, 22, 44, 66, 88}), .deltas = {{1, 0, 0}}};
    // The PosTable values are fractions of an edit unit, so S1 starts at (1 - 9/25) * 1920 =
    // 1228.8 samples, still within edit unit 0. The seek has to consider such shifts, or the first
    // packet could start behind the sample.
    for (int i : {0, 1, 2, 3, 4})
        index.entries[i].addPosTable(0, Rate(std::vector{0, -9, -2, -11, -4}[i], 25));
    Container const file({{{}, {packets(SOUND, {"S0", "S1", "S2", "S3", "S4"})}, {.index = index.bytes()}}},
        FRAME_WRAPPED(), {{SOUND, 9600, 48000}});
    auto const sound = file.track(1, 0, 9600, 48000);
    for (int sample = 0; sample < 9000; sample += 100) {
        ASSERT_TRUE(sound->seek(sample));
        EXPECT_LE(readAll(*sound, 1).at(0).position, 0) << sample;
    }
}

TEST(FrameWrapping, DoesNotBelieveAPosTableThatLeavesTheContentPackage)
{
    // An offset of 1000 edit units is ignored, and the packets stay 1920 samples apart. Offsets of
    // 9/10 and -9/10 are applied: S1 starts at 1.9 * 1920 = 3648 and S2 at 1.1 * 1920 = 2112. S1
    // then gets a duration of 0 instead of a negative one.
    struct {
        Rate posTable[3];
        Texts units;
    } const rows[] = {
        {{0, 1000, 0}, {"S0@0+1920", "S1@1920+1920", "S2@3840+1920"}},
        // Here the third would start before the second.
        {{0, {9, 10}, {-9, 10}}, {"S0@0+3648", "S1@3648+0", "S2@2112+3648"}},
    };
    for (auto const& row : rows) {
        Segment index{.entries = entriesAt({0, 22, 44}), .deltas = {{1, 0, 0}}};
        for (int i : {0, 1, 2})
            index.entries[i].addPosTable(0, row.posTable[i]);
        Container const file({{{}, {packets(SOUND, {"S0", "S1", "S2"})}, {.index = index.bytes()}}}, FRAME_WRAPPED(),
            {{SOUND, 5760, 48000}});
        EXPECT_EQ(described(*file.track(1, 0, 5760, 48000)), row.units);
    }
}

TEST(FrameWrapping, SeeksUpToTheEndOfItsRange)
{
    Container const file(CONSTANT_SIZE, FRAME_WRAPPED(), {{PICTURE, 3, 25, 2}});
    auto const picture = file.track(1, 0, 3);
    EXPECT_THAT(described(*picture), ElementsAre("P2@0+1", "P3@1+1", "P4@2+1")) << "The origin is 2.";
    ASSERT_TRUE(picture->seek(2));
    EXPECT_THAT(described(*picture), ElementsAre("P4@0+1"));
    EXPECT_EQ(picture->seekPosition(), 2);
    // The end of the range is a valid target with nothing behind it, and one further is refused.
    EXPECT_TRUE(picture->seek(3));
    EXPECT_THAT(described(*picture), ElementsAre());
    EXPECT_FALSE(picture->seek(4));
    EXPECT_THAT(failureOf([&] { file.track(1, 0, 4); }), HasSubstr(L"SourcePackage duration is inconsistent."));
    EXPECT_EQ(exceptionOf([&] { file.track(2); }), L"NotFound");
    EXPECT_EQ(exceptionOf([&] { file.track(1, 0, 1, 0); }), L"InvalidValue");
}

TEST(FrameWrapping, ReadsExactlyWithoutAnIndex)
{
    // The sizes differ widely, so an edit unit can be found just by walking the packets, not by
    // calculating an offset.
    Texts const pictures{"a", std::string(300, 'b'), "c", "d", std::string(100, 'e')};
    Bytes body;
    for (std::string const& picture : pictures)
        body = joined({body, packet(PICTURE, picture), packet(SOUND, "s")});
    // The header has the BodySID, but only fill in its body.
    Container const file({{{joined({fill(1), fill(2)})}, {body}, {}}}, FRAME_WRAPPED(), {{PICTURE, 5}, {SOUND, 5}});
    EXPECT_FALSE(file.container->hasIndexingInformation());
    EXPECT_EQ(bytesLeft(*file.track(1)), pictures);
    EXPECT_THAT(described(*file.track(1, 2, 2)), ElementsAre("c@0+1", "d@1+1"));
}

TEST(FrameWrapping, TimesContentPackagesByTheirTracksWithoutAnIndex)
{
    // The expected rate is that of the content packages in the file. Tracks without packets there
    // must not decide it, nor must the sample rate: 9600 samples at 48000 Hz last as long as 5
    // units at 25.
    struct {
        char const* what;
        std::vector<MadeHeader::SourceTrack> tracks;
        Rate rate;
    } const rows[] = {
        {"a timecode track at half the rate", {{0, 2, {25, 2}}, {PICTURE, 5}, {SOUND, 5}}, 25},
        {"one that has a number", {{1, 2, {25, 2}}, {PICTURE, 5}, {SOUND, 5}}, 25},
        {"sound in samples", {{SOUND, 9600, 48000}, {PICTURE, 5}}, 25},
        {"sound in frames longer than the pictures", {{SOUND, 4, {125, 3}}, {PICTURE, 5, 50}}, 50},
        {"sound alone", {{SOUND, 9600, 48000}, {SOUND + 1, 5}}, 25},
    };
    for (auto const& row : rows) {
        SCOPED_TRACE(row.what);
        Container const file({{{}, {contentPackages(0, 5)}, {}}}, FRAME_WRAPPED(), row.tracks);
        EXPECT_EQ(file.container->editRate(), row.rate);
    }
}

/// Returns one content package for each text. In those, P stands for a picture, S for sound and d for a dark packet.
std::vector<Bytes> packages(Texts const& texts)
{
    // The counters run on through the packages, so a number is the packet's place in its track and
    // not the number of its package.
    int pictures = 0, sounds = 0;
    std::vector<Bytes> packages;
    for (std::string const& text : texts) {
        packages.emplace_back();
        for (char const kind : text)
            packages.back() = joined({packages.back(), kind == 'P'   ? packet(PICTURE, "P" + std::to_string(pictures++))
                                                       : kind == 'S' ? packet(SOUND, "S" + std::to_string(sounds++))
                                                                     : darkPacket(SOUND)});
    }
    return packages;
}

TEST(FrameWrapping, DeliversAllOfATrackHoweverItsPacketsLieInTheContentPackages)
{
    // At 125/3 Hz a sound frame lasts 24 ms, so five of them fill the 120 ms of three pictures. At
    // 25/2 Hz one lasts 80 ms, as long as two pictures.
    Rate const frames{125, 3};
    std::string const two = "S0@0 S1@1 ", three = two + "S2@2 ", five = three + "S3@3 S4@4 ";
    struct Case {
        char const* what;
        Texts packages;
        Rate soundRate;
        std::string sound; // This is empty when the reader cannot tell where the sound belongs.
        std::string soundWithoutIndex;
    };
    Case const cases[] = {
        {"one packet each", {"PS", "PS", "PS"}, 25, three, three},
        {"dark packets in the first", {"dPddS", "PS", "PS"}, 25, three, three},
        {"sound in frames of 24 ms", {"PSS", "PSS", "PS"}, frames, five, five},
        {"sound in frames of 80 ms", {"P", "PS", "P", "PS"}, {25, 2}, two, two},
        {"a still picture", {"PSSS"}, 25, three, three},
        {"a still picture, sound in frames of 24 ms", {"PSSS"}, frames, three, three},
        {"sound that starts later", {"P", "PS", "PS"}, 25, two, ""},
        {"two packets of sound each", {"PSS", "PSS", "PSS"}, 25, "", ""},
        {"two pictures each", {"PPS", "PPS", "PPS"}, 25, "", ""},
    };
    for (Case const& c : cases) {
        Bytes essence;
        std::vector<std::uint64_t> offsets;
        for (Bytes const& package : packages(c.packages)) {
            offsets.push_back(essence.size());
            essence = joined({essence, package});
        }
        // The last byte of the length field gives the whole size here, because the values are
        // shorter than 256 bytes.
        auto const endOfFirstPacket = essence.begin() + KL + essence[KL - 1];
        for (Bytes const& index : {Segment{.entries = entriesAt(offsets)}.bytes(), Bytes()}) {
            SCOPED_TRACE(std::string(c.what) + (index.empty() ? ", no index" : ""));
            MadeFile const oneBody{{{}, {essence}, {.index = index}}};
            // Splitting the essence behind its first packet puts the start of a content package
            // into one partition and its rest into the next. The result has to be the same as from
            // one body.
            MadeFile const twoBodies{
                {{}, {{essence.begin(), endOfFirstPacket}}, {{endOfFirstPacket, essence.end()}}, {.index = index}}};
            std::string const& expected = index.empty() ? c.soundWithoutIndex : c.sound;
            for (MadeFile const& made : {oneBody, twoBodies}) {
                std::string sound;
                std::wstring const failure = exceptionOf([&] {
                    Container const file(made, FRAME_WRAPPED(), {{PICTURE, 3}, {SOUND, UNKNOWN, c.soundRate}});
                    file.track(1);
                    for (Delivery const& unit : readAll(*file.track(2)))
                        sound += unit.bytes + "@" + std::to_string(unit.position) + " ";
                });
                EXPECT_EQ(sound, expected);
                // Where the sound's place is ambiguous, the readers have to refuse and must not
                // guess, so an empty expectation goes with NotImplemented.
                EXPECT_EQ(failure, expected.empty() ? L"NotImplemented" : L"");
            }
        }
    }
}

TEST(FrameWrapping, TellsWhenTheIndexHasMoreOfATrackThanWasCounted)
{
    // The sound track claims 3 units. In the first row a fourth package follows, and the range
    // simply ends. In the others the packages hold 5 and 6 sound packets, so the count does not
    // fit the index: the first three units still come, and the next call fails.
    struct {
        Texts packages;
        std::vector<std::uint64_t> offsets;
        std::wstring failure;
    } const rows[] = {
        {{"PS", "PS", "PS", "PS"}, {0, 44, 88, 132}, L""},
        {{"PS", "PSS", "PSS"}, {0, 44, 110}, L"NotImplemented"},
        {{"P", "PSSS", "PSSS"}, {0, 22, 110}, L"NotImplemented"},
    };
    for (auto const& row : rows) {
        SCOPED_TRACE(row.packages[0] + row.packages[1]);
        Bytes essence;
        for (Bytes const& package : packages(row.packages))
            essence = joined({essence, package});
        Container const file({{{}, {essence}, {.index = Segment{.entries = entriesAt(row.offsets)}.bytes()}}},
            FRAME_WRAPPED(), {{PICTURE, 3}, {SOUND, 3}});
        auto const sound = file.track(2, 0, 3);
        EXPECT_THAT(described(*sound, 3), ElementsAre("S0@0+1", "S1@1+1", "S2@2+1"));
        EXPECT_EQ(exceptionOf([&] { bytesLeft(*sound); }), row.failure);
        // With rollout allowed, the packet after the range comes out, so the failure before did
        // not lose it.
        sound->readRollout(true);
        EXPECT_EQ(bytesLeft(*sound).at(0), "S3");
    }
}

TEST(FrameWrapping, DeliversNothingOfAnEmptyRangeAtTheEndOfTheEssence)
{
    Container const file(CONSTANT_SIZE, FRAME_WRAPPED(), {{PICTURE, 5}, {SOUND, 5}});
    for (std::uint32_t const trackID : {1, 2})
        EXPECT_THAT(bytesLeft(*file.track(trackID, 5, 0)), ElementsAre());
}

TEST(FrameWrapping, SeeksToTheExactPacketOfSoundInFramesOfItsOwn)
{
    Rate const frames{125, 3};
    std::vector<Bytes> const bodies = packages({"PSS", "PSS", "PS"});
    Container const file(
        {{{}, {joined({bodies[0], bodies[1], bodies[2]})}, {}}}, FRAME_WRAPPED(), {{PICTURE, 3}, {SOUND, 5, frames}});
    auto const sound = file.track(2, 0, 5, frames);
    EXPECT_EQ(sound->masterEditRate(), frames);
    // The targets go ahead, one further, and back. Sound frames 3 and 4 lie in the second and
    // third package, so the package number alone does not lead to them.
    for (int const target : {3, 4, 1}) {
        ASSERT_TRUE(sound->seek(target));
        EXPECT_THAT(described(*sound, 1), ElementsAre("S" + std::to_string(target) + "@0+1"));
    }
    EXPECT_TRUE(sound->seek(5));
    EXPECT_THAT(bytesLeft(*sound), ElementsAre());
    EXPECT_THAT(bytesLeft(*file.track(1)), ElementsAre("P0", "P1", "P2"));
}

TEST(FrameWrapping, LetsReadersTakeTurnsInAnyOrder)
{
    Container const file(CONSTANT_SIZE, FRAME_WRAPPED(), {{PICTURE, 5}, {SOUND, 5}});
    // The six base-3 digits of order say which reader takes each turn, and 3^6 = 729 covers all
    // sequences. Order 5, for example, lets readers 2 and 1 read once and then reader 0 four
    // times. The third reader starts at the second picture.
    for (unsigned int order = 0; order < 729; ++order) {
        std::unique_ptr<ElementReader> const readers[] = {file.track(1), file.track(2), file.track(1, 1)};
        std::string got[3];
        for (unsigned int turns = order, i = 0; i < 6; ++i, turns /= 3)
            got[turns % 3] += joinedBytes(readAll(*readers[turns % 3], 1));
        for (int i : {0, 1, 2})
            got[i] += joinedBytes(readAll(*readers[i]));
        ASSERT_THAT(got, ElementsAre("P0P1P2P3P4", "S0S1S2S3S4", "P1P2P3P4")) << "order " << order;
    }
}

/// Returns index entries for pictures of which each has this place in display order. The first is the only key frame.
std::vector<IndexTables::IndexEntry> reorderedEntries(std::vector<int> const& shown, std::uint64_t editUnitSize)
{
    std::vector<IndexTables::IndexEntry> entries;
    for (int i = 0; i < static_cast<int>(shown.size()); ++i) {
        // Finds which stored picture is shown at place i; the first offset is the way to it. For
        // {0, 3, 1, 2} the offsets are 0, 1, 1 and -2. shown has to contain each place from 0
        // once, and the offsets have to fit into a signed char.
        auto const stored = std::find(shown.begin(), shown.end(), i) - shown.begin();
        entries.emplace_back(static_cast<signed char>(stored - i), static_cast<signed char>(-i), i == 0, i == 0, i > 0,
            shown[i] < i, i * editUnitSize);
    }
    return entries;
}

TEST(FrameWrapping, ReordersOnlyThePicturesThatTheIndexMarks)
{
    Bytes body;
    for (char const number : {'0', '1', '2', '3'})
        body = joined(
            {body, packet(PICTURE, {'P', number}), packet(PICTURE + 1, {'Q', number}), packet(SOUND, {'S', number})});
    // The mark means nothing for sound.
    Segment const index{.entries = reorderedEntries({0, 3, 1, 2}, 66), .deltas = {{-1, 0, 0}, {0, 0, 22}, {-1, 0, 44}}};
    Container const file(
        {{{}, {body}, {.index = index.bytes()}}}, FRAME_WRAPPED(), {{PICTURE, 4}, {PICTURE + 1, 4}, {SOUND, 4}});
    // Units come in the order of the file, with their place in display order as position. The
    // delta of -1 marks the first picture element, so its units are moved, while the second, with
    // 0, keeps the stored order.
    EXPECT_THAT(described(*file.track(1, 0, 4)), ElementsAre("P0@0+1", "P1@3+1", "P2@1+1", "P3@2+1"));
    auto const second = file.track(2, 0, 4);
    EXPECT_THAT(described(*second), ElementsAre("Q0@0+1", "Q1@1+1", "Q2@2+1", "Q3@3+1"));
    // An element that is not reordered can start at any unit, so the seek stays at 2 and does not
    // go back to the key frame at 0.
    ASSERT_TRUE(second->seekToRandomAccessPoint(2));
    EXPECT_THAT(described(*second), ElementsAre("Q2@0+1", "Q3@1+1"));
    auto const sound = file.track(3, 0, 4);
    ASSERT_TRUE(sound->seekToRandomAccessPoint(2));
    EXPECT_THAT(described(*sound), ElementsAre("S2@0+1", "S3@1+1"));
}

TEST(FrameWrapping, EndsPicturesThatStartAFractionOfAFrameLate)
{
    // Picture n lasts from n + 1/4 to n + 5/4. A range from 0 to 3 thus ends with "c", as "d"
    // starts at 3.25. A range from 2 to 4 needs "b", which is still shown until 2.25.
    Segment index{.entries = entriesAt({0, 21, 42, 63, 84}), .deltas = {{1, 0, 0}}};
    for (IndexTables::IndexEntry& entry : index.entries)
        entry.addPosTable(0, {1, 4});
    Container const file({{{}, {packets(PICTURE, {"a", "b", "c", "d", "e"})}, {.index = index.bytes()}}},
        FRAME_WRAPPED(), {{PICTURE, 5}});
    EXPECT_THAT(described(*file.track(1, 0, 3)), ElementsAre("a@0+1", "b@1+1", "c@2+1"));
    EXPECT_THAT(bytesLeft(*file.track(1, 2, 2)), ElementsAre("b", "c", "d"));
}

TEST(ContentStorageReader, CountsPackagesAlsoWhereElementsAreMissing)
{
    Bytes const body = joined({contentPackages(0, 1), packet(SYSTEM, "Y1"), packet(SYSTEM + 0x100, "y1"),
        packet(PICTURE, "P1"), packet(COMPOUND, "??"), packet(PICTURE, "P2"), fill(1), packet(SOUND, "S2")});
    Container const file({{{}, {body}, {}}}, FRAME_WRAPPED(), {{PICTURE, 3}, {SOUND, 3}});
    // Each number is the count after one packet. It rises when the sound ends a package, but also
    // at P2, since a second picture cannot belong to the package of P1. The second system item,
    // the compound packet and the fill do not change it.
    std::vector<long long> counts;
    while (file.container->nextKLV(0))
        counts.push_back(file.container->editUnit());
    EXPECT_THAT(counts, ElementsAre(0, 0, 1, 1, 1, 1, 1, 2, 2, 3));
    EXPECT_EQ(file.container->trackNumber2TrackID(SOUND), 2U);
    EXPECT_FALSE(file.container->seek(3));
}

TEST(ContentStorageReader, HandsEachSystemItemToItsListenerOnce)
{
    // The listener is declared before the container and so outlives it. It reads the value and
    // leaves the packet with its owner.
    struct Listener final : SystemItemKLVPacketListener {
        void handleSystemItemKLVPacket(std::unique_ptr<KLV::Packet>& packet) override
        {
            items += bytesOf(packet->value());
        }
        std::string items;
    } listener;
    Container const file(CONSTANT_SIZE, FRAME_WRAPPED(), {{PICTURE, 5}, {SOUND, 5}});
    file.container->registerKLVPacketListener(&listener);
    EXPECT_EQ(exceptionOf([&] { file.container->registerKLVPacketListener(&listener); }), L"InvalidState");
    auto const picture = file.track(1, 0, 5);
    auto const sound = file.track(2, 0, 5);
    // Both element readers pass over the same system items in turn, so an item reported for each
    // reader would appear twice.
    while (!readAll(*picture, 1).empty())
        readAll(*sound, 1);
    EXPECT_EQ(listener.items, "Y0Y1Y2Y3Y4");
}

TEST(ContentStorageReader, AsksTheHostsFactoryFirst)
{
    // For the picture track this hands out a reader of the sound track. That inner request comes
    // back here with the sound's number, gets null, and so ends in the reader of the container's
    // own making.
    struct Factory final : CustomElementReaderFactory {
        std::unique_ptr<ElementReader> createElementReader(std::uint32_t trackNumber, Rate, Rate, Rate, long long start,
            long long, Metadata::Structural::FileDescriptor*, ContentStorageReader& container, long long) override
        {
            return trackNumber == PICTURE ? container.elementReader(2, start, 1, 25) : nullptr;
        }
    } factory;
    Container file(CONSTANT_SIZE, FRAME_WRAPPED(), {{PICTURE, 5}, {SOUND, 5}});
    file.container = file.header.container(file.reader, profileWith([&](Profile& p) { p.factory = &factory; }));
    EXPECT_THAT(bytesLeft(*file.track(1, 3)), ElementsAre("S3"));
}

std::string const SAMPLES = "aabbccddeeffgghhiijj";

// The whole essence is one packet with 20 bytes, followed by fill that must not be delivered. The
// index stands in the last partition, behind the essence.
MadeFile clipWith(Bytes const& index) { return {{{}, {joined({packet(SOUND, SAMPLES), fill(3)})}, {.index = index}}}; }

Bytes twoBytesPerSample() { return Segment{.editUnitByteCount = 2, .rate = 100}.bytes(); }

TEST(ClipWrapping, IsRecognisedUnderAnyLabel)
{
    for (auto const& label : {CLIP_WRAPPED(), FRAME_WRAPPED(), UNKNOWN_WRAPPING()}) {
        for (Bytes const& index : {twoBytesPerSample(), Bytes()}) {
            Container const file(clipWith(index), label, {{SOUND, 10, 100}});
            // The container counts the whole clip as one edit unit: 10 samples at 100 Hz last 0.1
            // s, which gives a rate of 10 and a duration of 1. The index affects just how finely
            // the clip is cut.
            EXPECT_EQ(file.container->editRate(), 10);
            EXPECT_EQ(file.container->duration(), 1);
            EXPECT_EQ(readAll(*file.track(1)).size(), index.empty() ? 1U : 10U);
        }
    }
    MadeFile const behindOthers{{{}, {joined({packet(SYSTEM, "s"), darkPacket(), packet(SOUND, SAMPLES)})}, {}}};
    EXPECT_THAT(bytesLeft(*Container(behindOthers, CLIP_WRAPPED(), {{SOUND, 10, 100}}).track(1)), ElementsAre(SAMPLES));
    Container const oneFrame(clipWith({}), FRAME_WRAPPED(), {{SOUND, 1}});
    EXPECT_EQ(oneFrame.container->editRate(), 25);
}

TEST(ClipWrapping, IsRefusedWhenAnotherClipFollows)
{
    Bytes const first = packet(SOUND, SAMPLES), second = packet(SOUND + 1, SAMPLES);
    // The second clip follows once in the same partition and once in the next; both have to be
    // noticed when the container is opened.
    for (MadeFile const& made : {MadeFile{{{}, {joined({first, second})}, {}}}, MadeFile{{{}, {first}, {second}, {}}}})
        EXPECT_EQ(exceptionOf([&] {
            Container(made, CLIP_WRAPPED(), {{SOUND, 10}, {SOUND + 1, 10}});
        }),
            L"NotImplemented");
}

TEST(ClipWrapping, IsRecognisedByTheDescriptorsOfSeveralClips)
{
    using namespace Metadata::Structural;
    ReaderOf<> reader(MadeFile{{{}, {joined({packet(PICTURE, SAMPLES), packet(SOUND, SAMPLES)})}, {}}}.bytes());
    // The top descriptor has a general label for several wrappings, so the label of its
    // sub-descriptor has to decide.
    for (auto const& [label, failure] : {std::pair(CLIP_WRAPPED(), L"NotImplemented"), {FRAME_WRAPPED(), L""}}) {
        MadeHeader header;
        SourcePackage* const package = header.addContainer(label, {{PICTURE, 10}, {SOUND, 10}});
        auto& metadata = dynamic_cast<Metadata::PartitionMetadata&>(*package->owner());
        auto* const several =
            dynamic_cast<MultipleDescriptor*>(metadata.createMetadataSet(StructuralMetadataKeys::multipleDescriptor()));
        several->essenceContainer(&Wrappings::multipleWrapping());
        // The old descriptor is fetched here before the next statement replaces it in the package.
        several->addSubDescriptor(0, dynamic_cast<FileDescriptor*>(package->descriptor()));
        package->descriptor(several);
        EXPECT_EQ(exceptionOf([&] { header.container(reader); }), failure);
    }
}

TEST(ClipWrapping, ComesWholeWithoutAnIndex)
{
    Container const file(clipWith({}), CLIP_WRAPPED(), {{SOUND, 10, 100, 1}});
    // The origin 1 and the start 2 put the range at samples 3 to 7. Nothing can be cut without an
    // index, so the clip comes whole, with 3 samples too many on each side. The seek by 1 raises
    // the precharge to 4.
    auto const sound = file.track(1, 2, 4, 100);
    EXPECT_THAT(described(*sound), ElementsAre(SAMPLES + "@0+10<3>3"));
    ASSERT_TRUE(sound->seek(1));
    EXPECT_THAT(described(*sound), ElementsAre(SAMPLES + "@0+10<4>3"));
}

TEST(ClipWrapping, FindsTheEndOfAClipWhoseLengthWasNeverWritten)
{
    // The length field says 0 although the samples follow, as when it was to be filled in later
    // and was not.
    Bytes const clip = joined({packet(SOUND, ""), Bytes(SAMPLES.begin(), SAMPLES.end())});
    Bytes const filled = joined({clip, fill(3)});
    Bytes const index = twoBytesPerSample();
    // The end has to be found from what follows: the end of the file, the next partition or the
    // fill. The last row shows the opposite case, where a length of 0 is true because just fill
    // comes after it.
    struct {
        char const* what;
        MadeFile file;
        std::string essence;
        std::size_t units;
    } const rows[] = {
        {"killed", {{{}, {clip}}, false, false}, SAMPLES, 1},
        {"killed, index first", {{{.index = index}, {clip}}, false, false}, SAMPLES, 10},
        {"piped", {{{}, {clip}, {.index = index}}}, SAMPLES, 10},
        {"piped, fill and no RIP", {{{}, {filled}, {.index = index}}, true, false}, SAMPLES, 10},
        {"really empty", {{{}, {joined({packet(SOUND, ""), fill(3)})}, {}}}, "", 1},
    };
    for (auto const& row : rows) {
        SCOPED_TRACE(row.what);
        Container const file(row.file, CLIP_WRAPPED(), {{SOUND, UNKNOWN, 100}});
        EXPECT_EQ(bytesOf(file.container->nextKLV(0)->value()), row.essence);
        Deliveries const units = readAll(*file.track(1));
        EXPECT_EQ(joinedBytes(units), row.essence);
        EXPECT_EQ(units.size(), row.units);
    }

    // A plain reader cannot walk through a long clip to the footer.
    Bytes const longClip = joined({packet(SOUND, ""), Bytes(2 * MAX_SKIP, 's')});
    ReaderOf<Reader> reader(MadeFile{{{}, {longClip}, {}}, true, false, false}.bytes());
    MadeHeader header;
    header.addContainer(CLIP_WRAPPED(), {{SOUND, UNKNOWN}});
    EXPECT_EQ(header.container(reader)->nextKLV(0)->length(), 2 * MAX_SKIP);
}

TEST(ClipWrapping, IsCutIntoMasterEditUnits)
{
    Container const file(clipWith(twoBytesPerSample()), CLIP_WRAPPED(), {{SOUND, 10, 100}});
    // Master edit units of 100 / 25 = 4 samples are counted from the start of the track, not of
    // the range. The range of samples 5 to 8 thus touches the units 4 to 7 and 8 to 9, and the
    // second is short because the clip ends.
    auto const sound = file.track(1, 5, 4, 100);
    ASSERT_TRUE(sound->masterEditRate(25));
    EXPECT_THAT(described(*sound), ElementsAre("eeffgghh@-1+4<1", "iijj@3+2>1"));

    auto const endless = file.track(1);
    EXPECT_THAT(described(*endless, 1), ElementsAre("aa@0+1"));
    // The boundaries at 3.33 and 6.67 are rounded to samples 3 and 7. As sample 0 has been read
    // already, the first call gives the rest of its unit, "bbcc". The seek to 4 goes back to the
    // unit that starts at 3.
    endless->masterEditRate(30); // A master edit unit lasts 3 1/3 samples.
    EXPECT_THAT(bytesLeft(*endless), ElementsAre("bbcc", "ddeeffgg", "hhiijj"));
    ASSERT_TRUE(endless->seek(4));
    EXPECT_THAT(described(*endless, 1), ElementsAre("ddeeffgg@-1+4<1"));
    EXPECT_EQ(exceptionOf([&] { endless->masterEditRate(0); }), L"InvalidValue");
}

TEST(ClipWrapping, DeliversEachPictureOfARangeInMasterEditUnitsToo)
{
    std::vector<int> const shown{0, 3, 1, 2, 6, 4, 5, 9, 7, 8};
    std::string const pictures = "abcdefghij"; // in the order of the file
    Bytes const index = Segment{.entries = reorderedEntries(shown, 1), .rate = 50}.bytes();
    Container const file({{{}, {packet(PICTURE, pictures)}, {.index = index}}}, CLIP_WRAPPED(), {{PICTURE, 10, 50}});
    // The rates give master edit units of 1, 2 and 2.5 pictures, and each possible range is tried
    // with each of them.
    for (int const rate : {50, 25, 20}) {
        for (int start = 0; start < 10; ++start) {
            for (int end = start + 1; end <= 10; ++end) {
                auto const track = file.track(1, start, end - start, 50);
                track->masterEditRate(rate);
                Deliveries const units = readAll(*track);
                std::string const got = joinedBytes(units);
                // Units may bring more pictures than asked for, but what remains after precharge
                // and rollout has to be exactly the range. Adding from 0LL does the subtraction in
                // 64 signed bits.
                long long played = 0;
                for (Delivery const& unit : units)
                    played += 0LL + unit.duration - unit.precharge - unit.rollout;
                EXPECT_EQ(played, end - start) << start << " to " << end << " at " << rate << " Hz";
                for (std::size_t i = 0; i < shown.size(); ++i) {
                    // Ranges count in display order and the letters in file order: the range 1 to
                    // 2 needs the third letter, "c".
                    bool const isNeeded = start <= shown[i] && shown[i] < end;
                    EXPECT_TRUE(!isNeeded || got.find(pictures[i]) != got.npos) << start << " to " << end;
                }
            }
        }
    }
}

TEST(ClipWrapping, ConvertsToTheRateOfItsIndex)
{
    // One track edit unit at 20 Hz is five index units of two bytes. The other way round, an index
    // unit of 10 bytes holds five samples and cannot be cut, so a range from sample 3 begins with
    // a precharge of 3.
    Container const fine(clipWith(twoBytesPerSample()), CLIP_WRAPPED(), {{SOUND, 2, 20}});
    EXPECT_THAT(described(*fine.track(1, 1, 1, 20)), ElementsAre("ffgghhiijj@0+1"));
    Container const coarse(
        clipWith(Segment{.editUnitByteCount = 10, .rate = 20}.bytes()), CLIP_WRAPPED(), {{SOUND, 10, 100}});
    EXPECT_THAT(described(*coarse.track(1, 3, 7, 100)), ElementsAre("aabbccddee@-3+5<3", "ffgghhiijj@2+5"));
}

TEST(ClipWrapping, GivesTheLastTrackEditUnitAllThatTheIndexHasLeft)
{
    // The fifth edit unit of the index begins 0.4 edit units before the end of the track.
    for (Bytes const& index : {Segment{.editUnitByteCount = 4, .rate = 20}.bytes(),
             Segment{.entries = entriesAt({0, 4, 8, 12, 16}), .rate = 20}.bytes()}) {
        Container const file(clipWith(index), CLIP_WRAPPED(), {{SOUND, 5, 23}});
        // The index units start at 0, 1.15, 2.3, 3.45 and 4.6 track edit units. The last two are
        // delivered together at position 3 with a duration of 2, so that no bytes of the clip are
        // left behind.
        EXPECT_THAT(
            described(*file.track(1, 0, 5, 23)), ElementsAre("aabb@0+1", "ccdd@1+1", "eeff@2+1", "gghhiijj@3+2"));
        EXPECT_THAT(bytesLeft(*file.track(1, 0, 3, 23)), ElementsAre("aabb", "ccdd", "eeff"));
        auto const withRollout = file.track(1, 0, 5, 23);
        withRollout->readRollout(true);
        EXPECT_EQ(joinedBytes(readAll(*withRollout)), SAMPLES);
    }
}

TEST(ClipWrapping, FollowsIndexEntriesAndAFirstUnitOfItsOwnSize)
{
    // The three indexes describe the same cut into 8, 6 and 6 bytes: by entries, by two segments
    // of constant size, and with a second segment whose duration is given as -1. The last unit
    // ends where the clip does.
    for (Bytes const& index : {Segment{.entries = entriesAt({0, 8, 14})}.bytes(),
             joined({Segment{0, 1, 8}.bytes(), Segment{1, 2, 6}.bytes()}),
             joined({Segment{0, 1, 8}.bytes(), Segment{1, -1, 6}.bytes()})}) {
        Container const file(clipWith(index), CLIP_WRAPPED(), {{SOUND, 3}});
        EXPECT_THAT(bytesLeft(*file.track(1)), ElementsAre("aabbccdd", "eeffgg", "hhiijj"));
        EXPECT_EQ(file.container->indexableDuration(), 1);
    }
    // The third offset lies before the second, so a size calculated from them would be negative.
    Container const damaged(clipWith(Segment{.entries = entriesAt({0, 8, 0})}.bytes()), CLIP_WRAPPED(), {{SOUND, 3}});
    EXPECT_THAT(failureOf([&] { bytesLeft(*damaged.track(1)); }), HasSubstr(L"out of order"));
}

TEST(CustomWrapping, CutsAndJoinsPacketsByTheIndex)
{
    // The offsets count value bytes without keys, and they do not fall on the packet boundaries at
    // 4 and 9. The unit from 2 to 6 therefore has to be joined from the first two packets, and the
    // one from 6 to 16 from the last two.
    Bytes const index = Segment{.entries = entriesAt({0, 2, 6, 16, 18})}.bytes();
    auto const part = [](int begin, int end) { return packet(SOUND, SAMPLES.substr(begin, end - begin)); };
    // The partitions may state their body offsets with or without the bytes of keys and lengths.
    // In the last file 4 and 9 count values alone. Both kinds have to lead to the same units.
    std::pair<char const*, MadeFile> const files[] = {
        {"one partition", {{{}, {joined({part(0, 4), fill(2), part(4, 9), part(9, 20)})}, {.index = index}}}},
        {"offsets with keys", {{{}, {part(0, 4)}, {part(4, 9)}, {part(9, 20)}, {.index = index}}}},
        {"offsets without keys",
            {{{}, {part(0, 4)}, {part(4, 9), {}, {}, 4}, {part(9, 20), {}, {}, 9}, {.index = index}}}},
    };
    Texts const units{"aa", "bbcc", "ddeeffgghh", "ii", "jj"};
    for (auto const& [what, made] : files) {
        SCOPED_TRACE(what);
        Container const file(made, CUSTOM_WRAPPED(), {{SOUND, 5}});
        auto const sound = file.track(1, 0, 5);
        EXPECT_TRUE(sound->isCustomWrapped());
        EXPECT_EQ(bytesLeft(*sound), units);
        for (int start = 4; start >= 0; --start) {
            ASSERT_TRUE(sound->seek(start));
            EXPECT_EQ(bytesLeft(*sound), Texts(units.begin() + start, units.end()));
        }
        EXPECT_THAT(described(*file.track(1, 2, 2)), ElementsAre("ddeeffgghh@0+1", "ii@1+1"));
    }
}

TEST(CustomWrapping, DeliversMasterEditUnitsOfConstantSize)
{
    // The packets meet in the middle of a master edit unit, at byte 10, so "eeffgghh" is joined
    // from both. The seek to sample 6 goes back to the start of that unit, at 4.
    MadeFile const made{{{}, {packet(SOUND, SAMPLES.substr(0, 10))}, {packet(SOUND, SAMPLES.substr(10)), {}, {}, 10},
        {.index = twoBytesPerSample()}}};
    for (auto const& label : {CUSTOM_WRAPPED(), UNKNOWN_WRAPPING()}) {
        Container const file(made, label, {{SOUND, 10, 100}});
        auto const sound = file.track(1, 0, 10, 100);
        sound->masterEditRate(25);
        EXPECT_THAT(described(*sound), ElementsAre("aabbccdd@0+4", "eeffgghh@4+4", "iijj@8+2"));
        ASSERT_TRUE(sound->seek(6));
        EXPECT_THAT(described(*sound, 1), ElementsAre("eeffgghh@-2+4<2"));
    }
}

TEST(CustomWrapping, DeliversWholePacketsWhereTheIndexDoesNotCutThem)
{
    // The packets have 22 bytes and the fill 23, so the next ones start at 0, 45 and 67. An index
    // with these offsets points to keys and not into the values, and so the packets are delivered
    // whole.
    Bytes const padded = joined({packet(SOUND, "S0"), fill(3), packet(SOUND, "S1"), packet(SOUND, "S2")});
    std::pair<char const*, MadeFile> const files[] = {
        {"no index", {{{}, {padded}, {}}}},
        {"an index of packets", {{{}, {padded}, {.index = Segment{.entries = entriesAt({0, 45, 67})}.bytes()}}}},
        {"several elements", CONSTANT_SIZE},
    };
    for (auto const& [what, made] : files) {
        Container const file(made, CUSTOM_WRAPPED(), {{SOUND, 3}});
        EXPECT_THAT(described(*file.track(1, 1, 2)), ElementsAre("S1@0+1", "S2@1+1")) << what;
    }
}

/// Returns each unit as "length@position". A call that fails is repeated.
std::string unitsInSpiteOfFailures(ElementReader& reader)
{
    std::string units;
    ElementReader::EditUnit unit;
    // A failed call has to leave unit.packet empty. If the packet of the call before stayed there,
    // it would be added twice, and the result would differ from that of a run without failures.
    while (exceptionOf([&] { reader.nextEditUnit(0, unit); }) == L"IOError" || unit.packet) {
        if (unit.packet)
            units += std::to_string(unit.packet->length()) + "@" + std::to_string(unit.position) + " ";
    }
    return units;
}

TEST(FailingRead, CostsNothingWhenItIsRepeated)
{
    // Each index table segment comes only in the partition behind its essence.
    auto const indexOf = [](long long start, std::vector<std::uint64_t> const& offsets) {
        return Segment{.start = start, .entries = entriesAt(offsets)}.bytes();
    };
    // Each packet has its own length, 0 to 5, so a lost or repeated one shows in the result. The
    // offsets include 20 bytes of key and length: 0, 20, 41, 63, 86, 110.
    MadeFile const frames{
        {{}, {packets(PICTURE, {"", "1", "22"})}, {packets(PICTURE, {"333", "4444"}), indexOf(0, {0, 20, 41})},
            {packets(PICTURE, {"55555"}), indexOf(3, {63, 86})}, {.index = indexOf(5, {110})}}};
    // Here the offsets count values alone and cut across the packets: the units have 2, 5, 2, 1
    // and 1 bytes.
    MadeFile const values{{{}, {packets(PICTURE, {"1", "22"})}, {packets(PICTURE, {"333", "4444"}), indexOf(0, {0, 2})},
        {packets(PICTURE, {"5"}), indexOf(2, {7, 9})}, {.index = indexOf(4, {10})}}};
    for (auto const& [made, wrapping] : {std::pair(frames, FRAME_WRAPPED()), {values, CUSTOM_WRAPPED()}}) {
        std::string expected;
        for (int reads = -1; reads < 200; ++reads) {
            Container const file(made, wrapping, {{PICTURE, 6}});
            auto const track = file.track(1);
            // The failure is armed after opening, so that it hits the delivery of units. The first
            // round, with -1, runs without one and sets the expected result; each round opens the
            // file anew, so no state is carried over.
            file.reader.watched().readsBeforeFailure = reads;
            std::string const got = unitsInSpiteOfFailures(*track);
            if (reads < 0)
                expected = got;
            ASSERT_EQ(got, expected) << "after " << reads << " reads";
        }
        EXPECT_FALSE(expected.empty());
    }
}

/// This is a recording of which one read fails.
class FailingRecording final : public GrowingSource {
public:
    using GrowingSource::GrowingSource;

    std::uint64_t read(std::uint8_t* buffer, std::uint64_t size) override
    {
        // The counter passes 0 once and then stays negative, so one read fails and its repetition
        // succeeds. A start value of -1 lets the reads through.
        if (readsBeforeFailure-- == 0)
            QUORVEL_THROW(IOError, "The network is gone.");
        return GrowingSource::read(buffer, size);
    }

    int readsBeforeFailure = -1;
};

TEST(FailingRead, CostsNothingInAFileThatGrows)
{
    constexpr std::size_t WITHIN_FIRST_INDEX = 600;
    MadeHeader header;
    header.addContainer(FRAME_WRAPPED(), {{PICTURE, 4}, {SOUND, 4}});
    Bytes const file = MadeFile{
        {{}, {contentPackages(0, 2), Segment{.entries = entriesAt({0, 66})}.bytes()},
            {contentPackages(2, 4), Segment{.start = 2, .entries = entriesAt({132, 198})}.bytes()},
            {}}}.bytes();
    for (int reads = 0; reads < 60; ++reads) {
        // The source first has 600 bytes, which end within the first index table segment, and then
        // the whole file. The failing read can thus fall where the reader returns to an index it
        // could not complete before.
        FailingRecording source(file, {WITHIN_FIRST_INDEX, file.size()});
        MXFIO::Reader reader(source, standardDictionary(), MAX_SKIP, MXFIO::Partition::DEFAULT_FLAGS);
        auto const container = header.container(reader);
        auto const sound = container->elementReader(2, 0, 4, 25);
        source.readsBeforeFailure = reads;
        ASSERT_EQ(unitsInSpiteOfFailures(*sound), "2@0 2@1 2@2 2@3 ") << "after " << reads << " reads";
    }
}

} // namespace
} // namespace Quorvel::Tests
