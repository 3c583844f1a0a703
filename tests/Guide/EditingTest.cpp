/*
 * Tests the changing of header metadata in place and the copying that makes room for it. Each test
 * has a file_ of its own, a copy of a sample that some tests replace, and looks at its bytes or at
 * what the library and other programs read from it. A job can end without notes, with notes for
 * the caller, or with an exception, after which the tests that compare bytes want the old ones
 * back.
 */
#include "Editing.h"
#include "Wrapping.h"

#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/CodingEquationsULs.h>
#include <Quorvel/Metadata/Structural/ColorPrimariesULs.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/TransferCharacteristicsULs.h>
#include <Support/FullDisk.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <csignal>
#include <filesystem>
#include <functional>
#include <optional>

namespace Quorvel::Tests {
namespace {

using namespace Metadata::Structural;
using Jobs::Change, Jobs::edit, Jobs::materialPackageOf, Jobs::Notes;
using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

class Editing : public testing::Test {
protected:
    Editing() { writeFile(file_, readFile(dataFile(L"small-two-tracks.mxf"))); }

    Notes renameTo(std::wstring const& name) const { return Jobs::rename(file_.c_str(), dictionary_, name.c_str()); }
    void change(Change const& change) const { EXPECT_THAT(edit(file_.c_str(), dictionary_, change), IsEmpty()); }
    std::string name() const { return ffprobe("-show_entries format_tags=material_package_name", file_); }
    // Hashes the packets of each stream without decoding them, so files with the same essence
    // compare equal whatever their metadata.
    static std::string essenceOf(std::wstring const& file)
    {
        return outputOf("ffmpeg -v error -i " + shellWord(file) + " -map 0 -c copy -f streamhash -");
    }

    Jobs::Dictionary const dictionary_ = Jobs::loadDictionary(dictionaryFile().c_str());
    TemporaryFolder const folder_;
    std::wstring const file_ = folder_ / L"file.mxf";
};

TEST_F(Editing, ChangesEveryCopyOrNone)
{
    auto const before = readFile(file_);
    // 4096 characters take 8192 bytes in UTF-16, more than the file has room for.
    EXPECT_THROW(static_cast<void>(renameTo(std::wstring(4096, L'x'))), std::length_error);
    Change const incomplete = [](auto const& metadata) {
        metadata->createMetadataSet(StructuralMetadataKeys::identification());
    };
    EXPECT_THROW(static_cast<void>(edit(file_.c_str(), dictionary_, incomplete)), std::runtime_error);
    EXPECT_TRUE(readFile(file_) == before);

    EXPECT_THAT(renameTo(L"Sunrise"), IsEmpty());
    EXPECT_EQ(readFile(file_).size(), before.size());
    EXPECT_EQ(name(), "Sunrise\n");
    int copies = 0;
    // The change is called once for each copy of the header metadata, so the counter shows that
    // both were reached and bear the new name.
    change([&](auto const& metadata) {
        EXPECT_STREQ(materialPackageOf(metadata.get()).packageName()->value(), L"Sunrise");
        ++copies;
    });
    EXPECT_EQ(copies, 2);

    // Half a recording lacks its end, like one that is still being written. A rename goes through
    // with a note, but copyWithRoom() must throw.
    std::string const recording = readString(dataFile(L"op1a-mpeg2-pcm.mxf"));
    writeString(file_, recording.substr(0, recording.size() / 2));
    EXPECT_THAT(renameTo(L"Sunrise"),
        ElementsAre("The file has no end yet. If it is still being written, the change will be lost."));
    EXPECT_THROW(Jobs::copyWithRoom(file_.c_str(), file_.c_str(), dictionary_), std::runtime_error);
    writeFile(file_, {});
    EXPECT_THROW(static_cast<void>(renameTo(L"Sunrise")), std::runtime_error) << "The file has no header metadata.";
}

TEST_F(Editing, LeavesNothingHalfChangedWhenTheDiskOrTheProcessFails)
{
    std::wstring const sound = ffmpeg("-f lavfi -i sine=r=48000 -t 3", folder_ / L"sound.wav");
    Jobs::Analyzer const samples(new GenericContainer::Wave::WaveEssenceAnalyzer(Jobs::openFile(sound.c_str())));
    EXPECT_THAT(Jobs::wrap({samples}, file_.c_str(), dictionary_), IsEmpty());
    auto const before = readFile(file_);
    // Three seconds of 16-bit mono sound at 48,000 samples a second are 288,000 bytes, so byte
    // 200,000 lies in the essence, after the first copy of the metadata and before the last.
    constexpr std::size_t BETWEEN_THE_COPIES = 200'000;
    ASSERT_GT(before.size(), BETWEEN_THE_COPIES);
    auto const renameOnAFullDisk = [&] {
        FullDisk const disk(BETWEEN_THE_COPIES);
        // SIGXFSZ comes when a write passes the file size limit. With its default action the
        // process dies in the middle of the job, and no code of its own can clean up.
        std::signal(SIGXFSZ, SIG_DFL); // ends the process
        static_cast<void>(renameTo(L"Sunrise"));
    };
    // It throws without changing anything, so the old bytes can only come back through what the
    // next job does by itself.
    Change const failing = [](auto const&) { throw std::runtime_error("No change."); };
    std::pair<char const*, std::function<void()>> const nextJobs[] = {
        {"edit", [&] { static_cast<void>(edit(file_.c_str(), dictionary_, failing)); }},
        {"copy", [&] { static_cast<void>(Jobs::copyWithRoom(file_.c_str(), file_.c_str(), dictionary_, 1, failing)); }},
    };
    for (auto const& [name, job] : nextJobs) {
        // EXPECT_EXIT runs the statement in a child process. Its death leaves this one alone, but
        // what it wrote to file_ stays, which the next line checks.
        EXPECT_EXIT(renameOnAFullDisk(), testing::KilledBySignal(SIGXFSZ), "");
        EXPECT_FALSE(readFile(file_) == before);
        EXPECT_THROW(job(), std::runtime_error);
        EXPECT_TRUE(readFile(file_) == before) << "The next " << name << " puts the old bytes back.";
    }

    {
        // Here the signal does not get its default action back, so the write fails with an error,
        // and the same call has to restore the bytes and remove its undo file.
        FullDisk const disk(BETWEEN_THE_COPIES);
        EXPECT_ANY_THROW(static_cast<void>(renameTo(L"Sunrise")));
    }
    EXPECT_TRUE(readFile(file_) == before);
    EXPECT_FALSE(std::filesystem::exists(file_ + L".undo"));
}

TEST_F(Editing, KeepsDamagedSetsAndTellsWhatItLeavesOut)
{
    std::string bytes = readString(file_);
    // The 8 bytes found end the key and 4 length bytes follow, so adding 12 gives the first byte
    // of the set's value. The sizes are passed because the bytes include zeros.
    std::size_t const set = bytes.find({"\x0d\x01\x01\x01\x01\x01\x18\x00", 8}) + 12; // the content storage
    std::size_t const fill = bytes.find({"\x03\x01\x02\x10\x01\x00\x00\x00\x83", 9}) - 8;
    bytes[set + 2] = 0x7f; // Its first item is longer than the set.
    std::string const damaged = bytes.substr(set, 20);
    // A key of 16 bytes, 4 for the length, and 16 of value make the 36 bytes that the note names.
    std::string const foreign = std::string(16, 'x') + "\x83" + std::string(2, '\0') + '\x10' + std::string(16, 'y');
    std::string fillHeader = bytes.substr(fill, 20);
    // The fill starts 36 bytes later and must be 36 shorter to end at the same place. Only the
    // last of its length bytes is changed, so that byte has to be at least 36.
    fillHeader[19] = static_cast<char>(fillHeader[19] - foreign.size());
    bytes.replace(fill, foreign.size() + fillHeader.size(), foreign + fillHeader);
    writeString(file_, bytes);

    // Even a change that does nothing writes the metadata anew, which has to carry the damaged set
    // over as it is.
    EXPECT_THAT(edit(file_.c_str(), dictionary_, [](auto const&) {}),
        ElementsAre(
            "The header metadata had 36 bytes that are no SMPTE set, such as the object directory of an editor. "
            "They were left out."));
    EXPECT_NE(readString(file_).find(damaged), std::string::npos);
}

TEST_F(Editing, ChangesAFileWhoseLengthFieldsAreShort)
{
    auto const before = readFile(dataFile(L"opatom-pcm.mxf"));
    writeFile(file_, before);
    // An item's length takes two bytes in a set, so it is at most 65,535, while 40,000 characters
    // take 80,000 bytes.
    EXPECT_THROW(static_cast<void>(renameTo(std::wstring(40'000, L'x'))), Exceptions::BaseException);
    EXPECT_TRUE(readFile(file_) == before);

    EXPECT_THAT(renameTo(std::wstring(61, L'x')), IsEmpty());
    EXPECT_EQ(name(), std::string(61, 'x') + "\n");
}

TEST_F(Editing, CorrectsPictures)
{
    ffmpeg("-f lavfi -i testsrc=s=64x64:d=0.2 -c:v libx264", file_);
    wchar_t const* const path = file_.c_str();
    Jobs::Dictionary const& dictionary = dictionary_;

    Types::Rational const aspectRatio(16, 9);
    Types::UniversalLabel const maximumLuminance(
        L"06.0e.2b.34.01.01.01.0e.04.20.04.01.01.03.00.00", Types::DOTTED_HEXADECIMAL_REPRESENTATION);
    Jobs::Notes const notes = Jobs::correctPictures(path, dictionary, [&](auto& pictures) {
        pictures.aspectRatio(&aspectRatio);
        pictures.colorPrimaries(&ColorPrimariesULs::itu2020());
        pictures.captureGamma(&TransferCharacteristicsULs::st2084());
        pictures.codingEquations(&CodingEquationsULs::itu2020_ncl());
        Jobs::setProperty(pictures, maximumLuminance, Types::UInt32(10'000'000)); // 1000 cd/m2, in units of 0.0001
    });
    EXPECT_THAT(notes, IsEmpty());
    std::string const properties = "display_aspect_ratio,color_space,color_transfer,color_primaries";
    EXPECT_THAT(ffprobe("-show_entries stream=" + properties, file_), HasSubstr("16:9,bt2020nc,smpte2084,bt2020"));
    // 10,000,000 is 0x00989680. The size 6 is passed because the literal has zeros inside.
    std::string const luminance("\0\4\0\x98\x96\x80", 6); // the length and the value
    EXPECT_NE(readString(file_).find(luminance), std::string::npos);

    for (auto const& ratio : {std::pair(-16, 9), std::pair(16, 0), std::pair(0, 0)})
        EXPECT_ANY_THROW(static_cast<void>(Jobs::correctPictures(path, dictionary,
            [&](auto& pictures) {
                Types::Rational const impossible(ratio.first, ratio.second);
                pictures.aspectRatio(&impossible);
            })))
            << ratio.first << "/" << ratio.second;
    EXPECT_ANY_THROW(static_cast<void>(Jobs::correctPictures(path, dictionary, [](auto& pictures) {
        Types::UInt8 const impossible(0);
        pictures.fieldDominance(&impossible);
    })));
}

TEST_F(Editing, CorrectsTheStartTimecodeInAllPackages)
{
    struct Row {
        // The old timecode goes into a shell command as it is, so one with a semicolon brings its
        // own quotes.
        std::string rate, old, timecode;
    };
    // At 30000/1001, drop-frame timecode skips ;00 and ;01 at minute 2, so ;02 is the first there.
    // At 60000/1001 it skips four, and ;05 is the second one after them. From 48 frames a second
    // on, TimeCode counts pairs: frame 49 is the second of pair 24.
    std::vector<Row> const rows{{"25", "10:00:00:00", "01:02:03:24"}, {"30000/1001", "'10:00:00;00'", "01:02:00;02"},
        {"50", "10:00:00:00", "01:02:03:49"}, {"60000/1001", "'10:00:00;00'", "01:02:00;05"}};
    // The name comes from the row's place in rows, 0.mxf to 3.mxf, so row has to be a reference to
    // an element and not a copy.
    auto const file = [&](Row const& row) { return folder_ / std::to_wstring(&row - rows.data()) + L".mxf"; };
    std::string arguments = "-f lavfi -i testsrc=s=64x64";
    for (Row const& row : rows)
        arguments += " -frames:v 2 -r " + row.rate + " -c:v mpeg2video -metadata reel_name=A006 -timecode " + row.old +
                     " " + shellWord(file(row));
    ffmpeg(arguments + " -t 0.1", folder_ / L"last.m2v");
    for (Row const& row : rows) {
        EXPECT_THAT(Jobs::setStartTimecode(file(row).c_str(), dictionary_, row.timecode.c_str()),
            ElementsAre("The essence has system items, whose timecodes stay as they are."));
        EXPECT_EQ(ffprobe("-show_entries format_tags=timecode:stream_tags=timecode", file(row)),
            row.timecode + ",\n" + row.timecode + "\n")
            << "The first one is that of the reel.";
    }
    // In turn: no frames, an hour past 23, frame 25 where 24 is the last, and a third digit, which
    // must not be cut off to give 24.
    for (char const* const wrong : {"01:02:03", "25:00:00:00", "01:02:03:25", "01:02:03:240"})
        EXPECT_ANY_THROW(static_cast<void>(Jobs::setStartTimecode(file(rows[0]).c_str(), dictionary_, wrong))) << wrong;
}

TEST_F(Editing, WritesAndReplacesComments)
{
    ffmpeg("-f lavfi -i testsrc=s=64x64:d=0.2 -c:v mpeg2video -metadata comment_Project=Falcon", file_);
    change([](auto const& metadata) {
        // Each copy of the metadata is changed on its own, so each still has Falcon when its turn
        // comes.
        EXPECT_THAT(Jobs::commentsOf(metadata), ElementsAre(std::pair(L"Project", L"Falcon")));
        Jobs::setComment(metadata, L"Project", L"Condor");
        Jobs::setComment(metadata, L"Director", L"Zoë");
    });
    EXPECT_EQ(ffprobe("-show_entries format_tags=comment_Project,comment_Director", file_), "Condor,Zoë\n");
}

TEST_F(Editing, RecordsWhoHasChangedWhat)
{
    wchar_t const* const path = file_.c_str();
    Jobs::Dictionary const& dictionary = dictionary_;
    Jobs::Application const application(L"Company", L"Product", L"1.0", Jobs::Application().productUID);

    Jobs::Change const change = [](Jobs::HeaderMetadata const& metadata) {
        Types::UTF16String const name(L"Sunrise");
        MaterialPackage& programme = Jobs::materialPackageOf(metadata.get());
        programme.packageName(&name);
        Jobs::setComment(metadata, L"Director", L"Zoë");
        Jobs::remove(*metadata, programme.track(Types::UInt32(3))); // This is the track with the TrackID 3.
    };
    Jobs::Notes const notes = Jobs::edit(path, dictionary, Jobs::recorded(change, application));

    EXPECT_THAT(notes, IsEmpty());
    EXPECT_EQ(outputOf("mediainfo --Inform='General;%Encoded_Application/String%' " + shellWord(file_)),
        "Company Product 1.0\n");
    OpenFile const file(file_);
    Preface const& preface = file.preface();
    MaterialPackage const& package = file.materialPackage();
    Identification const* const author = preface.identification(preface.identificationsCount() - 1);
    // track() takes a plain number as an index but a UInt32 as a TrackID, and returns null for a
    // TrackID that is gone.
    EXPECT_EQ(package.tracksCount(), 2);
    EXPECT_EQ(package.track(Types::UInt32(3)), nullptr);
    EXPECT_EQ(package.generation(), author);
    EXPECT_FALSE(*package.packageModifiedDate() < *author->modifiedDate());
    EXPECT_FALSE(*preface.lastModifiedDate() < *author->modifiedDate());
}

TEST_F(Editing, MakesRoom)
{
    std::wstring const input = dataFile(L"op1a-mpeg2-pcm.mxf"), longName(1000, L'x');
    writeFile(file_, readFile(input));
    EXPECT_THROW(static_cast<void>(renameTo(longName)), std::length_error);
    Jobs::copyWithRoom(file_.c_str(), file_.c_str(), dictionary_, 64 * 1024);
    EXPECT_THAT(renameTo(longName), IsEmpty());
    EXPECT_EQ(essenceOf(file_), essenceOf(input));
    // Seeking must still work, although the essence now lies further back in the file.
    EXPECT_TRUE(OpenFile(file_).essence()->seek(1));

    std::wstring const copy = folder_ / L"copy.mxf";
    Jobs::copyWithRoom(file_.c_str(), copy.c_str(), dictionary_);
    std::optional<FullDisk> disk(std::filesystem::file_size(copy) - 1);
    // The change lifts the limit, so an exception shows that the job had met the limit before it
    // called the change.
    Change const freeTheDisk = [&](auto const&) { disk.reset(); };
    EXPECT_ANY_THROW(static_cast<void>(Jobs::copyWithRoom(file_.c_str(), copy.c_str(), dictionary_, 1, freeTheDisk)))
        << "The change does not see the end of the file.";
}

} // namespace
} // namespace Quorvel::Tests
