/*
 * Drives AS11Creator from the choice of essence to the footer, then reads the written bytes back
 * to check partitions, tracks and segments. SmallProgramme supplies a creator with short essence
 * and a file in memory, and some tests set up a creator themselves. Metadata is added both before
 * the first unit and after the essence, since the creator updates the header at the end. Further
 * tests let the sink fail or make calls in the wrong order, and compare the exception and what is
 * left in the file.
 */
#include "Programme.h"

#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/Metadata/SetProperty.h>
#include <Quorvel/Types/Values.h>
#include <Support/Analysis.h>
#include <Support/Failure.h>
#include <Support/ScriptedAnalyzer.h>

#include <gmock/gmock.h>

namespace Quorvel::Tests {
namespace {

using namespace Metadata::Structural;
using namespace MXFIO::AS11;
using Metadata::PartitionMetadata;
using testing::ElementsAre;
using testing::HasSubstr;

// Only the start of a description, to be used with StartsWith, as an index may be mentioned behind
// it.
std::string const CLOSED_HEADER = "header closed complete 1.2";

// Units of a constant 10 bytes at 25 per second, so even a long programme stays small.
auto silentPictures(long long frames)
{
    return scripted({.unitCount = frames, .sizes = {10}, .constant = true, .rate = 25});
}

/// This sink refuses one write, which is counted from the moment at which `writesLeft` is set.
struct FailingFile : MemoryFile {
    void write(std::uint8_t const* data, std::uint64_t size) override
    {
        // Counts down with each write: with 2 left, two writes pass and the third throws. The
        // counter is then at -1, so later writes go through and a test can try again.
        if (writesLeft-- == 0)
            throw Exceptions::IOError("The disk is full.", __FILE__, __LINE__);
        MemoryFile::write(data, size);
    }
    // Starting below zero means that no write is refused until a test sets a count.
    long long writesLeft = -1;
};

TEST(AS11Creator, FillersKeepThePositionsOfTheParts)
{
    struct Row {
        char const* label;
        // The start, counted from the beginning of the programme, and the duration, both in
        // frames.
        std::vector<std::pair<unsigned int, unsigned int>> parts;
        // The components in order, then their sum. In "gaps" the first part ends at 2 + 5 = 7, so
        // 3 frames of filler lead to the next one at 10. It ends at 15, and 10 more fill up the
        // 25. An overlapping part isn't cut but moves behind the one before: it ends at 20 instead
        // of 15.
        char const* expected;
    };
    std::vector<Row> const rows{
        {"gaps", {{2, 5}, {10, 5}}, "filler 2, part 5, filler 3, part 5, filler 10 = 25"},
        {"touching", {{0, 10}, {10, 15}}, "part 10, part 15 = 25"},
        {"overlapping", {{0, 10}, {5, 10}}, "part 10, part 10, filler 5 = 25"},
        {"no parts", {}, "filler 25 = 25"},
    };
    // The same rows must give the same tracks when they are added after the essence has been
    // written.
    for (bool const late : {false, true}) {
        SmallProgramme programme;
        if (late)
            writeEssence(programme.creator);
        // The creator numbers its segment tracks from 0 in the order of creation, and parts are
        // added by that number.
        for (unsigned int index = 0; Row const& row : rows) {
            EXPECT_EQ(programme.creator.createMetadataSegmentTrack(), index);
            for (auto const& [start, duration] : row.parts)
                programme.creator.addMetadataSegmentToTrack(start, duration, partFramework(1, 2), index);
            ++index;
        }
        auto const tracks = segmentationOf(*programme.finish());
        ASSERT_EQ(tracks.size(), rows.size());
        for (std::size_t i = 0; i < rows.size(); ++i)
            EXPECT_EQ(tracks[i], rows[i].expected) << rows[i].label << (late ? ", added late" : "");
        EXPECT_THAT(partitionsOf(programme.file->bytes).front(), testing::StartsWith(CLOSED_HEADER));
    }
}

TEST(AS11Creator, MediaInfoShowsThePartsAndTheirTotal)
{
    SmallProgramme programme;
    describe(programme.creator);
    unsigned int const track = programme.creator.createMetadataSegmentTrack();
    // At 25 frames per second 100 frames are 4 seconds, and the second part starts at 150 / 25 =
    // 6. The total counts the parts alone, 4 + 2 = 6 seconds, without the gap of 2 seconds between
    // them.
    programme.creator.addMetadataSegmentToTrack(0, 100, partFramework(1, 2), track);
    programme.creator.addMetadataSegmentToTrack(150, 50, partFramework(2, 2), track);
    programme.finish();
    EXPECT_THAT(mediaInfoOf(programme.file->bytes),
        testing::AllOf(HasSubstr("1: 00:00:00:00 + 00:00:04:00"), HasSubstr("2: 00:00:06:00 + 00:00:02:00"),
            HasSubstr("Total Number Of Parts: 2\nTotal Programme Duration: 00:00:06:00"),
            HasSubstr("Ident Clock Start: 00:01:30:00")));
}

TEST(AS11Creator, FinishesTracksAndSegments)
{
    SmallProgramme programme(2);
    // The calls name the sound tracks in the order they shall have, which soundOrderOf() confirms
    // below as 2, 1.
    programme.creator.reOrderTrack(2);
    programme.creator.reOrderTrack(1);
    describe(programme.creator);
    programme.creator.addMetadataSegmentToTrack(3, 4, nullptr, programme.creator.createMetadataSegmentTrack());
    // Works on the creator's metadata as well as on the header read back, so the same segment can
    // be compared before and after. at(0) throws if the track has no segment.
    auto const part = [](PartitionMetadata const& header) {
        return componentsOf<DMSegment>(trackNamed(header, L"AS_11_Segmentation")).at(0);
    };
    // Sets a comment only to see it gone below: finishing the file has to remove it from the
    // segment.
    setProperty(*part(*programme.creator.getMetadata()), &DMSegment::eventComment, L"Comment");
    programme.creator.setTitle(L"Title");
    auto const header = programme.finish();

    EXPECT_THAT(trackIDsOf(materialOf(*header)), ElementsAre(8, 1, 2, 3, 5, 6, 7));
    EXPECT_THAT(trackIDsOf(*packagesOf<SourcePackage>(*header).at(0)), ElementsAre(1, 256, 512, 768));
    EXPECT_THAT(soundOrderOf(*header), ElementsAre(2, 1));
    EXPECT_STREQ(materialOf(*header).packageName()->value(), L"Title");
    EXPECT_EQ(part(*header)->eventStartPosition(), nullptr);
    EXPECT_EQ(part(*header)->eventComment(), nullptr);
    EXPECT_EQ(componentsOf(trackNamed(*header, L"UKDPP")).at(0)->duration(), nullptr);
}

TEST(AS11Creator, EveryPartitionOfALongProgrammeGetsTheVersion)
{
    auto const file = share(new MemoryFile);
    AS11Creator creator(file, standardDictionary());
    // 600 seconds of 25 frames and one frame more. That single frame past ten minutes accounts for
    // the second body partition expected below.
    creator.videoEssenceAnalyzer(silentPictures(600 * 25 + 1));
    creator.generateSystemItem(false);
    creator.setMinorVersion(3);
    writeAll(creator);
    // The footer is compared in full, so it may not carry an index, while the body partitions are
    // only searched for their status and version.
    EXPECT_THAT(partitionsOf(file->bytes),
        ElementsAre(testing::MatchesRegex("header closed .*1.3 with index"), HasSubstr("body closed complete 1.3"),
            HasSubstr("body closed complete 1.3"), "footer closed complete 1.3"));
    EXPECT_EQ(existingPreface(*headerIn(file->bytes)).version()->minor(), 3);
    // Nothing is left to write after the footer, and a further call has to throw.
    EXPECT_EQ(exceptionOf([&] { creator.writeUnit(); }), L"Assertion");
}

TEST(AS11Creator, TheSystemItemsHaveAStartOfTheirOwn)
{
    SmallProgramme programme;
    // The bytes expected in the file run backwards, from frames 4 to hours 1.
    programme.creator.setInitialTimeCode_SystemItem({1, 2, 3, 4});
    programme.finish();
    EXPECT_THAT(programme.file->bytes, HasSubstr("\x81\x04\x03\x02\x01")) << "This is a stamp of SMPTE ST 331.";
}

TEST(AS11Creator, EssenceOfVariableSizeGetsAnIndex)
{
    // The index must be there whether it shares a partition or gets one of its own.
    for (bool const separate : {false, true}) {
        SmallProgramme programme;
        programme.creator.separatePartitionsForIndex(separate);
        programme.finish();
        EXPECT_THAT(partitionsOf(programme.file->bytes), testing::Contains(HasSubstr("with index"))) << separate;
    }
}

TEST(AS11Creator, AFileBehindOtherBytesLeavesThemAndItsEssenceIntact)
{
    SmallProgramme plain;
    plain.finish();
    SmallProgramme shifted;
    std::vector<std::uint8_t> const runIn(100, 'r');
    // These bytes are in the sink before the creator writes, so its file begins at 100 and not at
    // 0. Rewriting the header at the end must respect that.
    shifted.file->write(runIn.data(), runIn.size());
    shifted.finish();

    EXPECT_EQ(shifted.file->bytes.substr(0, 100), std::string(100, 'r'));
    EXPECT_EQ(partitionsOf(shifted.file->bytes), partitionsOf(plain.file->bytes));
    std::string const packets = "-show_data_hash md5 -show_entries packet=pos,data_hash";
    // The leading 100 bytes are cut off here so that the packet positions count from the same
    // point in both files.
    EXPECT_EQ(probed(packets, shifted.file->bytes.substr(100)), probed(packets, plain.file->bytes));
}

TEST(AS11Creator, ResumesAfterEachFailureOfTheSinkAtTheEnd)
{
    // Each round lets one more write pass before the failure. The loop ends with the first round
    // in which the last call of writeUnit() needs no more writes than are allowed.
    for (long long writes = 0;; ++writes) {
        auto const file = share(new FailingFile);
        SmallProgramme programme(1, file);
        programme.creator.addMetadataSegmentToTrack(5, 10, nullptr, programme.creator.createMetadataSegmentTrack());
        int visits = 0;
        atTheEnd(programme.creator, [&](PartitionMetadata const& header) {
            // Counts the calls of the host's function, which must not run again when the end is
            // tried a second time.
            ++visits;
            EXPECT_THAT(segmentationOf(header), ElementsAre("filler 5, part 10, filler 10 = 25"));
        });
        writeEssence(programme.creator);
        // Set only after the essence is written, so just the writes that finish the file are
        // counted.
        file->writesLeft = writes;
        if (exceptionOf([&] { programme.creator.writeUnit(); }).empty()) {
            EXPECT_GT(writes, 3) << "The footer and three partitions take a write each.";
            break;
        }
        // The sink works again by now, so the same creator has to complete the file with the
        // segments unchanged.
        EXPECT_THAT(segmentationOf(*programme.finish()), ElementsAre("filler 5, part 10, filler 10 = 25")) << writes;
        EXPECT_THAT(partitionsOf(file->bytes), testing::Each(HasSubstr("closed complete"))) << writes;
        EXPECT_EQ(visits, 1) << writes;
    }
}

TEST(AS11Creator, NeverReportsAFileThatIsNotOnTheDisk)
{
    // On Linux each write to /dev/full fails for lack of space.
    AS11Creator creator(share(new DataIO::File::FileDataSink(L"/dev/full", false, 1 << 20)), standardDictionary());
    creator.videoEssenceAnalyzer(silentPictures(3));
    EXPECT_EQ(exceptionOf([&] { writeAll(creator); }), L"IOError");
    // The error has to come back on a second call, or a host that passed over the first one would
    // take the file for finished.
    EXPECT_EQ(exceptionOf([&] { creator.writeUnit(); }), L"IOError");
}

TEST(AS11Creator, ReportsHeaderMetadataThatOutgrowsItsSpace)
{
    // A longer title takes two more bytes for each letter, so one of these leaves too little for a fill item.
    int failures = 0;
    // Five letters are ten bytes, fewer than the 16 bytes of a fill item's key, so the steps can't
    // jump over the lengths at which the rest is too small for such an item.
    for (std::size_t length = 0; length < 100; length += 5) {
        SmallProgramme programme;
        programme.creator.setMetadataSpareSpace(150);
        programme.creator.setTitle(std::wstring(length, L't').c_str());
        std::wstring const failure = failureOf([&] { programme.finish(); });
        if (failure.empty())
            continue;
        ++failures;
        // The message has to end with the name of the setting that the host can raise.
        EXPECT_TRUE(failure.starts_with(L"InvalidLength") && failure.ends_with(L"setMetadataSpareSpace.")) << length;
        EXPECT_EQ(exceptionOf([&] { programme.creator.writeUnit(); }), L"InvalidLength");
        // The metadata didn't fit, so the header keeps the state it was first written with.
        EXPECT_THAT(partitionsOf(programme.file->bytes).front(), HasSubstr("header open"));
    }
    // Of the 20 lengths at least one must fail and at least one must succeed, or the spare space
    // of 150 bytes would prove nothing.
    EXPECT_THAT(failures, testing::AllOf(testing::Gt(0), testing::Lt(20)));
}

TEST(AS11Creator, ReportsAHostsMistakesAtOnce)
{
    struct Row {
        char const* label;
        // Brings the creator into the state in which the next call is a mistake.
        std::function<void(AS11Creator&)> before;
        // The only call that may throw. An exception from the step before would escape and fail
        // the test.
        std::function<void(AS11Creator&)> mistake;
        wchar_t const* exception;
    };
    auto const nothing = [](AS11Creator&) {};
    // Setting a title is enough to create the structural metadata, after which no more essence can
    // be added.
    auto const title = [](AS11Creator& c) { c.setTitle(L"Title"); };
    auto const unit = [](AS11Creator& c) { c.writeUnit(); };
    // A track without a framework is accepted before the first unit, as it may still be filled,
    // and is refused by writeUnit(). Once a unit is written the call itself throws.
    auto const emptyCore = [](AS11Creator& c) { c.createStaticMetadataTrack(nullptr, L"AS_11_Core"); };
    // In the row "endless part" this track gets a part at 1 with a duration of 2^64 - 1, whose end
    // can't be held in 64 bits.
    auto const segmentation = [](AS11Creator& c) { c.createMetadataSegmentTrack(); };
    wchar_t const* const NOT_ALLOWED = L"OperationNotAllowed";
    std::vector<Row> const rows{
        {"late sound", title, [](auto& c) { c.addAudioEssenceAnalyzer(scripted({})); }, NOT_ALLOWED},
        {"late pictures", title, [](auto& c) { c.videoEssenceAnalyzer(scripted({})); }, NOT_ALLOWED},
        {"late ANC", title, [](auto& c) { c.addANCDataTrack(inPieces(ancillaryData(1)), 0); }, NOT_ALLOWED},
        {"late VBI", title, [](auto& c) { c.addVBIDataTrack(inPieces(ancillaryData(1)), 0); }, NOT_ALLOWED},
        {"second structure", title, [](auto& c) { c.createStructuralMetadata(); }, NOT_ALLOWED},
        {"second writer", unit, [](auto& c) { c.createCreator(); }, NOT_ALLOWED},
        {"early rate", nothing, [](auto& c) { c.packageRate(); }, NOT_ALLOWED},
        {"track behind the footer", writeAll, segmentation, NOT_ALLOWED},
        {"no such track", title, [](auto& c) { c.addMetadataSegmentToTrack(0, 1, nullptr, 0); }, L"IndexOutOfBounds"},
        {"endless part", segmentation, [](auto& c) { c.addMetadataSegmentToTrack(1, ~0ULL, nullptr, 0); },
            L"InvalidValue"},
        {"no framework", emptyCore, unit, L"NotFound"},
        {"no framework, late", unit, emptyCore, L"NotFound"},
        {"other framework", [](auto& c) { c.createStaticMetadataTrack(coreFramework(), L"UKDPP"); }, unit, L"NotFound"},
        {"order too high", [](auto& c) { c.reOrderTrack(2); }, unit, L"IndexOutOfBounds"},
        {"too many orders", [](auto& c) { c.reOrderTrack(1), c.reOrderTrack(); }, unit, L"IndexOutOfBounds"},
        {"no such frame",
            [](auto& c) {
                // At 25 frames per second the frames of a second are numbered 0 to 24.
                c.setInitialTimeCode({0, 0, 0, 25});
            },
            unit, L"InvalidValue"},
    };
    for (Row const& row : rows) {
        SmallProgramme programme;
        row.before(programme.creator);
        // Taken after the preparation, so that the comparison shows whether the refused call wrote
        // anything.
        std::size_t const size = programme.file->bytes.size();
        EXPECT_EQ(exceptionOf([&] { row.mistake(programme.creator); }), row.exception) << row.label;
        EXPECT_EQ(programme.file->bytes.size(), size) << row.label;
    }

    // SmallProgramme comes with pictures, so the rules for a creator without them need one made by
    // hand.
    AS11Creator withoutPictures(share(new MemoryFile), standardDictionary());
    EXPECT_EQ(exceptionOf([&] { withoutPictures.writeUnit(); }), NOT_ALLOWED);
    EXPECT_EQ(failureOf([&] { withoutPictures.addANCDataTrack(inPieces(""), 0); }),
        L"OperationNotAllowed: videoEssenceAnalyzer_.get() != 0: ANC Tracks must be added after video tracks");
}

TEST(AS11Creator, ALateTrackThatIsRefusedLeavesNothingBehind)
{
    SmallProgramme programme;
    programme.creator.writeUnit();
    // The first unit is already written, so the track without a framework is refused at once.
    EXPECT_EQ(exceptionOf([&] { programme.creator.createStaticMetadataTrack(nullptr, L"UKDPP"); }), L"NotFound");
    describe(programme.creator);
    // The exact list of ids would show a leftover, either as an extra track or as a gap in the
    // numbers given to the tracks that describe() adds afterwards.
    EXPECT_THAT(trackIDsOf(materialOf(*programme.finish())), ElementsAre(6, 1, 2, 4, 5));
    EXPECT_THAT(partitionsOf(programme.file->bytes).front(), testing::StartsWith(CLOSED_HEADER));
}

} // namespace
} // namespace Quorvel::Tests
