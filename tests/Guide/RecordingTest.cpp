/*
 * Runs a recorder on material from ffmpeg and a pseudo-random generator, then opens the MXF files
 * and compares each track with what went in. Pictures go in as stream 0 and sound as stream 1; ANC
 * data, where used, take the number after the last sound stream. A test adds material, calls
 * stop(), which returns notes on what was filled up or left out, and only then reads the files.
 * Each file is named after the number of its first frame, so the names show where a recording was
 * split. The tests for MPEG-2 share one encoded stream and a fixture that starts the recorder.
 */
#include "Recording.h"

#include <Quorvel/GenericContainer/SequentialTimeCode.h>

#include <Support/FullDisk.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <algorithm>
#include <future>
#include <map>
#include <numeric>
#include <random>
#include <sstream>
#include <thread>

namespace {

using namespace Quorvel;

using Pictures = std::vector<std::string>;

// With closed GOPs and a scene threshold that is out of reach, the GOPs start at regular places.
// Tests below expect files that begin at pictures 20, 40, 50, 60 and 80, and a file can only begin
// with a GOP. A change here, or to -g and -bf in encodedPictures(), can move the GOPs and break
// those tests.
constexpr char const* MPEG2 = "-c:v mpeg2video -flags +cgop -sc_threshold 1000000000 -f mpeg2video";

/// Returns the pictures that ffmpeg makes of four seconds, as an encoder hands them out.
Pictures encodedPictures(std::string const& rate, std::string const& arguments)
{
    Tests::TemporaryFolder const folder;
    std::wstring const path = Tests::ffmpeg(
        "-f lavfi -i testsrc2=s=320x240:d=4:r=" + rate + " -g 12 -bf 2 " + arguments, folder / L"pictures");
    // This cuts the stream by the packet sizes alone. It works because a raw elementary stream has
    // no container bytes between its packets: sizes 500 and 200 give the bytes 0 to 499 and 500 to
    // 699.
    std::istringstream sizes(Tests::ffprobe("-show_entries packet=size", path));
    std::string const stream = Tests::readString(path);
    Pictures pictures;
    std::size_t offset = 0;
    for (std::size_t size = 0; sizes >> size; offset += size)
        pictures.push_back(stream.substr(offset, size));
    return pictures;
}

std::string joined(Pictures const& pictures)
{
    return std::accumulate(pictures.begin(), pictures.end(), std::string());
}

std::string noise(std::size_t size)
{
    std::string bytes(size, 0);
    // The generator has its default seed, so each call gives the same bytes and a shorter result
    // is the beginning of a longer one. Failures can therefore be repeated.
    std::generate(bytes.begin(), bytes.end(), std::minstd_rand());
    return bytes;
}

/// Returns the essence of each track of some files, joined.
std::vector<std::string> recorded(std::vector<std::wstring> const& paths)
{
    std::vector<std::string> essence;
    for (std::wstring const& path : paths) {
        auto const tracks = Tests::tracksOf(*Tests::OpenFile(path).essence());
        // The tracks of a later file are appended by index, so the paths must come in the order of
        // recording and the files must have the same tracks.
        essence.resize(tracks.size());
        for (std::size_t i = 0; i < tracks.size(); ++i)
            essence[i] += Tests::joinedBytes(tracks[i]);
    }
    return essence;
}

TEST(Recording, IsSplitWithoutLosingAPictureOrASample)
{
    struct Row {
        std::string rate;
        Utils::TimeCode startTimecode;
        Jobs::Rate fraction;
        std::string timecodes;
    };
    auto const dictionary = Jobs::loadDictionary(Tests::dictionaryFile().c_str());
    // In both rows the second file is expected at frame 60, the first multiple of the 30 frames
    // per file at which a GOP of 12 starts as well. At 25 frames per second that is 2 s and 10
    // frames, at 30 exactly 2 s. Drop-frame counting skips no number there, as it does so only
    // when a minute begins.
    for (Row const& row : {
             Row{"25", {25, 10, 0, 0, 0, false, false}, 25, "10:00:00:00 10:00:02:10 "},
             Row{"30000/1001", {30, 10, 0, 0, 0, true, false}, {30000, 1001}, "10:00:00;00 10:00:02;00 "},
         }) {
        SCOPED_TRACE(row.rate);
        Pictures const pictures = encodedPictures(row.rate, "-c:v libx264 -preset ultrafast -f h264");
        // One sample takes 24 bytes. The division comes after the multiplications because a
        // picture at 30000/1001 lasts 1601.6 samples: five pictures need 8008, but rounding each
        // one down would give 8005.
        std::string const sound =
            noise(pictures.size() * 48000 * row.fraction.denominator() / row.fraction.numerator() * 24);

        Tests::TemporaryFolder const temporary;
        std::wstring const folder = temporary / L"take";
        auto const [rate, framesPerFile] = std::pair(row.fraction, 30);
        auto const startTimecode = row.startTimecode;
        auto const recorder = Jobs::startRecorder(folder, rate, framesPerFile, startTimecode, dictionary);
        // The recorder is filled from two threads at once. The future is declared after the
        // recorder, so its destructor waits for the thread before the recorder is destroyed.
        auto const soundCard = std::async(std::launch::async, [&] { // It is later than the encoder.
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            // A piece is no multiple of the 24 bytes of a sample, so the recorder has to join
            // samples across calls.
            constexpr std::size_t PIECE = 1000;
            for (std::size_t offset = 0; offset < sound.size(); offset += PIECE)
                recorder->add(1, std::string_view(sound).substr(offset, PIECE));
        });
        for (std::string const& picture : pictures)
            recorder->add(0, picture);
        // The other thread may still be adding sound here. There is nothing to note only if stop()
        // waits for the rest of it.
        EXPECT_THAT(recorder->stop(), testing::IsEmpty());
        EXPECT_THROW(recorder->add(0, pictures[0]), std::runtime_error) << "Nobody would write this picture.";
        EXPECT_THROW(Jobs::startRecorder(folder, rate, 30, startTimecode, dictionary), std::runtime_error)
            << "The next take would overwrite this one.";
        // At rate 50, 30 frames last 0.6 s, but a timecode that counts 25 frames per second would
        // move on by 1 s and 5 frames.
        EXPECT_THROW(Jobs::startRecorder(temporary / L"other", 50, 30, startTimecode, dictionary), std::runtime_error)
            << "The second file would start at a wrong time.";

        std::vector const files{folder + L"/0.mxf", folder + L"/60.mxf"};
        auto const essence = recorded(files);
        ASSERT_EQ(essence.size(), 2U);
        // A plain comparison keeps a failure from printing megabytes of essence.
        EXPECT_TRUE(essence[0] == joined(pictures));
        EXPECT_TRUE(essence[1] == sound) << essence[1].size() << " of " << sound.size() << " bytes";
        std::string timecodes;
        for (std::wstring const& file : files)
            timecodes += Tests::ffprobe("-show_entries format_tags=timecode", file);
        std::replace(timecodes.begin(), timecodes.end(), '\n', ' ');
        EXPECT_EQ(timecodes, row.timecodes);
    }
}

/// Records MPEG-2.
class MPEG2Recording : public testing::Test {
protected:
    // The default length is far above the number of pictures, so the recording stays in one file
    // unless a test asks for a split. A test can call this once, since a folder that already holds
    // a take is refused.
    std::unique_ptr<Jobs::Recorder> start(Jobs::RecordingOptions options, long long framesPerFile = 1'000'000)
    {
        options.pictures = L"m2v";
        Utils::TimeCode const start(25, 10, 0, 0, 0, false, false);
        return Jobs::startRecorder(folder_, 25, framesPerFile, start, dictionary_, options);
    }

    std::wstring file(std::size_t firstFrame) const { return folder_ + L"/" + std::to_wstring(firstFrame) + L".mxf"; }

    // The static variable lets ffmpeg run once for all tests of this fixture. They share the
    // result, so a test that changes pictures needs a copy.
    Pictures const& pictures_ = []() -> Pictures const& {
        static Pictures const pictures = encodedPictures("25", MPEG2);
        return pictures;
    }();
    Jobs::Dictionary const dictionary_ = Jobs::loadDictionary(Tests::dictionaryFile().c_str());
    Tests::TemporaryFolder const temporary_;
    std::wstring const folder_ = temporary_ / L"take";
};

TEST_F(MPEG2Recording, BeginsWithAGOPAndEndsWithTheLastPicture)
{
    auto const isStart = [](std::string const& picture) { return Jobs::canStartMPEG2(picture, true); };
    // The search starts at the second picture because the first one starts a GOP itself.
    auto const secondGOP = std::find_if(pictures_.begin() + 1, pictures_.end(), isStart);
    // The recorder gets no picture 0, so it counts one less than the index here. If the second GOP
    // starts at index 10, the file is called 9.mxf.
    std::size_t const firstFrame = secondGOP - pictures_.begin() - 1;
    std::string const nothing(2, '\0');

    // The notes count tracks from 1, so stream 1 is track 2 and stream 2 is track 3. A frame of
    // this sound has 48000 / 25 = 1920 samples of 2 bytes.
    auto const recorder = start({.sound = {{.channels = 1, .bits = 16}}, .hasANCData = true});
    for (auto picture = pictures_.begin() + 1; picture != pictures_.end(); ++picture) {
        recorder->add(0, *picture);
        recorder->add(1, noise(1920 * 2));
        if (picture < pictures_.end() - 3) // The last ANC data do not come any more.
            recorder->add(2, nothing);
    }
    // This is one frame of sound more than there are pictures, which the first note reports.
    recorder->add(1, noise(1920 * 2));
    EXPECT_THAT(recorder->stop(std::chrono::milliseconds(10)),
        testing::UnorderedElementsAre("Track 2 goes on for 1 frame behind the last picture. That part was left out.",
            "Track 3 ends 3 frames before the last picture does. It was filled up.",
            std::to_string(firstFrame) + " frames from number 0 on could start no file. That part was left out."));

    auto const essence = recorded({file(firstFrame)});
    ASSERT_EQ(essence.size(), 3U);
    EXPECT_TRUE(essence[0] == joined({secondGOP, pictures_.end()}));
    // The sizes count from the GOP that starts the file. They include the three filled-up frames
    // of ANC data but not the surplus frame of sound.
    auto const frames = static_cast<std::size_t>(pictures_.end() - secondGOP);
    EXPECT_EQ(essence[1].size(), frames * 1920 * 2);
    EXPECT_EQ(essence[2].size(), frames * 2);
}

TEST_F(MPEG2Recording, FillsUpASampleInWhichASourceHasDied)
{
    std::string const sound = noise(1920 * 6 * pictures_.size());
    // A sample has 6 bytes. The source stops 5 bytes into sample 66666, which starts at 399996,
    // while 576006 is where sample 96001 starts.
    std::size_t const end = 400'001, next = 576'006;
    auto const recorder = start({.sound = {{.channels = 2, .bits = 24}}});
    for (std::string const& picture : pictures_)
        recorder->add(0, picture);
    recorder->add(1, sound.substr(0, end));
    // The division gives 29334 samples, or 176004 bytes, one less than the gap of 176005. The
    // recorder has to add the missing byte to the broken sample first; otherwise all later sound
    // would be shifted by a byte.
    recorder->addSilence(1, (next - end) / 6);
    recorder->add(1, sound.substr(next, sound.size() - next - 6 * 1000));
    EXPECT_THAT(recorder->stop(std::chrono::milliseconds(10)),
        testing::ElementsAre("Track 2 ends 1000 samples before the last picture does. It was filled up."));

    std::string expected = sound;
    std::fill(expected.begin() + end, expected.begin() + next, '\0');
    std::fill(expected.end() - 6 * 1000, expected.end(), '\0');
    EXPECT_TRUE(recorded({file(0)}).at(1) == expected);
}

TEST_F(MPEG2Recording, IsSplitAsUsualWhileTheDiskIsFull)
{
    std::string const sound = noise(1920 * 48 * pictures_.size());
    Jobs::RecordingOptions options{.sound = {{.channels = 16, .bits = 24}}};
    // Returning true makes the recorder try the failed write again, and the pause keeps it from
    // doing so without a break.
    options.wrapping.file.triesAgain = [](Exceptions::IOError const&) {
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        return true;
    };
    auto const recorder = start(options, 20);
    {
        // The disk is released at the end of this block, before stop(). As everything is added
        // within it, add() must not wait for the writing to succeed.
        Tests::FullDisk const disk(500'000);
        for (std::size_t i = 0; i < pictures_.size(); ++i) {
            recorder->add(0, pictures_[i]);
            recorder->add(1, std::string_view(sound).substr(i * 1920 * 48, 1920 * 48));
        }
    }
    EXPECT_THAT(recorder->stop(), testing::IsEmpty());
    auto const essence = recorded({file(0), file(20), file(40), file(60), file(80)});
    EXPECT_TRUE(essence.at(0) == joined(pictures_));
    EXPECT_TRUE(essence.at(1) == sound);
}

TEST_F(MPEG2Recording, StartsAFileWithEachMinuteAndTakesTheTimecodesOfTheCard)
{
    Utils::TimeCode const startTimecode(25, 9, 59, 58, 0, false, false);
    Jobs::RecordingOptions options;
    options.pictures = L"m2v";
    options.sound = {{.channels = 2, .bits = 16}, {.channels = 2, .bits = 16}}; // These are the streams 1 and 2.
    options.hasANCData = true;                                                  // This is stream 3.
    // The recording starts 50 frames before 10:00:00:00. With firstFrame 0 and frame 50 the
    // minutes are 59 and 0, so a file is due there.
    options.isFileDue = [=](long long firstFrame, long long frame) {
        return (startTimecode + frame).minutes() != (startTimecode + firstFrame).minutes();
    };
    // Each file gets a provider of its own that starts at its first frame: file 50 begins with
    // 09:59:58:00 + 50 frames = 10:00:00:00.
    options.timecodes = [=](long long firstFrame) {
        return Templates::SharedPtr<GenericContainer::TimeCodeProvider>(
            new GenericContainer::SequentialTimeCode(startTimecode + firstFrame));
    };
    auto const recorder = Jobs::startRecorder(folder_, 25, 0, startTimecode, dictionary_, options);
    for (std::string const& picture : pictures_) {
        recorder->add(0, picture);
        for (int const stream : {1, 2})
            recorder->addSilence(stream, 1920);
        // Silence is counted in units of the stream: 1920 samples for a frame of sound, but 1 for
        // a frame of ANC data.
        recorder->addSilence(3, 1);
    }
    EXPECT_THAT(recorder->stop(), testing::IsEmpty());
    EXPECT_EQ(recorded({file(0), file(50)}).at(0), joined(pictures_));
    EXPECT_EQ(Tests::ffprobe("-show_entries format_tags=timecode", file(50)), "10:00:00:00\n");
}

TEST_F(MPEG2Recording, WaitsUntilTheNextFileCanBeCreated)
{
    // It is declared before the options because their callback refers to it, and gets its value
    // only when the recording starts.
    std::unique_ptr<Jobs::Recorder> recorder;
    Jobs::RecordingOptions options{.sound = {}};
    options.wrapping.file.triesAgain = [&](Exceptions::IOError const&) {
        EXPECT_THROW(std::ignore = recorder->stop(), std::logic_error) << "It would wait for itself.";
        // This removes the obstacle and returns true, so the next try can succeed. If there were
        // nothing to remove, it would return false and the recorder would give up.
        return std::filesystem::remove(file(20));
    };
    recorder = start(options, 20);
    // The directory can be made only after start(), which creates the folder around it, and must
    // exist before picture 20 is added.
    std::filesystem::create_directory(file(20)); // No file can have this name.
    for (std::string const& picture : pictures_)
        recorder->add(0, picture);
    EXPECT_THAT(recorder->stop(), testing::IsEmpty());
    EXPECT_TRUE(recorded({file(0), file(20), file(40), file(60), file(80)}).at(0) == joined(pictures_));
}

TEST_F(MPEG2Recording, DoesNotWaitForAFolderThatHasGone)
{
    Jobs::RecordingOptions options{.sound = {}};
    options.wrapping.file.triesAgain = [](Exceptions::IOError const&) {
        ADD_FAILURE() << "A host that always returns true would wait for ever.";
        return false;
    };
    auto const recorder = start(options);
    // This call removes only an empty folder, so it has to come before the first picture.
    std::filesystem::remove(folder_);
    // Writing goes on in another thread, so the error may come out of either call.
    EXPECT_THROW(
        {
            recorder->add(0, pictures_[0]);
            std::ignore = recorder->stop();
        },
        Exceptions::IOError);
}

/// Supplies the timecodes of a card, which knows no day. From the 26th frame on they are later than they should be.
class CardTimecode : public GenericContainer::TimeCodeProvider {
public:
    CardTimecode(Utils::TimeCode const& start, long long lostFrames) : start_(start), lostFrames_(lostFrames) {}

    Utils::TimeCode nextTimeCode() override
    {
        // With 250 lost frames at 25 frames per second, frame 24 is still right and frame 25 is 10
        // s late.
        Utils::TimeCode const time = start_ + frameCount_ + (frameCount_ < 25 ? 0 : lostFrames_);
        ++frameCount_;
        // The time is put together again from its parts with the last flag false, whatever the sum
        // holds there.
        return {time.frameRate(), time.hours(), time.minutes(), time.seconds(), time.frames(), time.dropFrame(), false};
    }
    void roundedFrameRate(unsigned char) override {}

private:
    Utils::TimeCode const start_;
    long long const lostFrames_;
    long long frameCount_ = 0;
};

TEST(Recording, TellsOnlyOfJumpsInTheTimecodeOfTheCard)
{
    struct Row {
        std::string rate;
        Jobs::Rate fraction;
        Utils::TimeCode startTimecode;
        long long lostFrames;
        Jobs::Notes notes;
    };
    auto const dictionary = Jobs::loadDictionary(Tests::dictionaryFile().c_str());
    Tests::TemporaryFolder const folder;
    // The first row jumps at frame 25, which is 1.00 s after the start. The second passes midnight
    // after 60 frames, going from 23:59:59;29 to 00:00:00;00, and this must not count as a jump.
    for (Row const& row : {
             Row{"25", 25, {25, 10, 0, 0, 0, false, false}, 250,
                 {"0.mxf: The timecode jumps 1.00 s behind its start. That of the file runs on evenly."}},
             Row{"30000/1001", {30000, 1001}, {30, 23, 59, 58, 0, true, false}, 0, {}},
         }) {
        Jobs::RecordingOptions options{.pictures = L"m2v", .sound = {}};
        options.timecodes = [&](long long) {
            return Templates::SharedPtr<GenericContainer::TimeCodeProvider>(
                new CardTimecode(row.startTimecode, row.lostFrames));
        };
        // Two characters are enough to tell the takes apart, and they leave out the slash of
        // 30000/1001, which would separate folders.
        std::wstring const take = folder / std::wstring(row.rate.begin(), row.rate.begin() + 2);
        auto const recorder =
            Jobs::startRecorder(take, row.fraction, 1'000'000, row.startTimecode, dictionary, options);
        for (std::string picture : encodedPictures(row.rate, MPEG2)) {
            // The length is given because the start code of a GOP header begins with zero bytes,
            // which would end a C string.
            std::size_t const gop = picture.find(std::string_view("\0\0\1\xB8", 4));
            // The three bytes after the start code hold the time except for its last bit. The 8
            // keeps the marker bit set that MPEG-2 requires between minutes and seconds. The
            // fourth byte stays as it is, since it also says whether the GOP is closed.
            if (gop != picture.npos)
                picture.replace(gop + 4, 3, "\0\x08\0", 3); // The timecode of the pictures stands still.
            recorder->add(0, picture);
        }
        EXPECT_EQ(recorder->stop(), row.notes) << row.rate;
    }
}

TEST_F(MPEG2Recording, SaysWhatIsMissing)
{
    auto const recorder = start({});
    // Returns the text of the first failure, or an empty string if 250 rounds pass without one.
    // Both cases use the same recorder, which must still accept calls after it has thrown.
    auto const failureOf = [&](std::string const& picture, std::size_t silence) -> std::string {
        try {
            for (int i = 0; i < 250; ++i) {
                recorder->addSilence(1, silence);
                recorder->add(0, picture);
            }
        } catch (std::runtime_error const& failure) {
            return failure.what();
        }
        return "";
    };
    EXPECT_EQ(failureOf("This starts no GOP.", 1920), "No picture can start a file.");
    // This picture can start a file, but zero samples leave the sound stream without data.
    EXPECT_EQ(failureOf(pictures_[0], 0), "Another stream is silent.");

    Jobs::Recorder shortRecording({.canStartFile = Jobs::canStartMPEG2});
    // The only picture starts no GOP, so there is nothing to make a file of when the recording
    // stops.
    shortRecording.add(0, pictures_[1]);
    EXPECT_THROW(std::ignore = shortRecording.stop(), std::runtime_error);
}

TEST_F(MPEG2Recording, GoesOnInANewFileWhenThePicturesChange)
{
    Pictures pictures = pictures_;
    Pictures const others = encodedPictures("25", std::string("-s 640x480 ") + MPEG2);

    auto const recorder = start({.sound = {}});
    for (std::string const& picture : pictures)
        recorder->add(0, picture);
    int failures = 0;
    // The loop runs until add() reports the failure of the other thread, then adds the rest of one
    // round of the other pictures. A second failure would be counted as well.
    for (std::size_t i = 0, end = SIZE_MAX; i < end; ++i) {
        // A picture is stored here before it is added, even if add() then throws. Its index thus
        // stays equal to the number the recorder gives it, which the last check relies on.
        pictures.push_back(others[i % others.size()]);
        try {
            recorder->add(0, pictures.back());
        } catch (Exceptions::BaseException const&) {
            ++failures;
            end = i + others.size();
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(1)); // This gives the other thread time to fail.
    }
    std::ignore = recorder->stop();
    EXPECT_EQ(failures, 1);

    // The map sorts the files by first frame, as a directory is listed in no certain order.
    // std::stoul stops at the dot, so 100.mxf gives 100.
    std::map<std::size_t, std::string> files;
    for (auto const& path : std::filesystem::directory_iterator(folder_))
        files[std::stoul(path.path().filename())] = recorded({path.path().wstring()}).at(0);
    ASSERT_EQ(files.size(), 2U);
    // The first file is expected to lack the last picture before the change. The second is
    // compared from the picture its name gives up to the end.
    EXPECT_TRUE(files.begin()->second == joined({pictures_.begin(), pictures_.end() - 1}));
    EXPECT_TRUE(files.rbegin()->second == joined({pictures.begin() + files.rbegin()->first, pictures.end()}));
}

} // namespace
