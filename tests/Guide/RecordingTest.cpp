// The functions of this file are the code of docs/recording.md. They use the library as a host does.

#include "Guide.h"

#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/DataIO/Memory/MemoryBlockFactory.h>
#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/Essence/Converters/PCMToWave.h>
#include <Quorvel/GenericContainer/MPEG/AVC/AVCEssenceAnalyzer.h>
#include <Quorvel/GenericContainer/Multiplexer/SystemItemGenerator.h>
#include <Quorvel/GenericContainer/S436M/ANCPacketsAnalyzer.h>

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <filesystem>
#include <future>
#include <mutex>
#include <string>
#include <string_view>

#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/Reading.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <map>
#include <numeric>
#include <random>
#include <sstream>
#include <thread>

namespace {

using LiveStreams = std::vector<SharedPtr<DataIO::SliceSource>>;
class LiveSource;

// Records live streams into one file after the other. Any thread may call its functions.
class Recorder {
public:
    struct Settings {
        Templates::Rational<int> rate;
        // The first stream is the pictures. Sound has the size of a sample with all its channels here, and all else 0.
        std::vector<std::size_t> sampleSizes;
        // Tells whether the file that began with `firstFrame` is long enough to end before `frame`.
        std::function<bool(long long firstFrame, long long frame)> isFileDue;
        // Tells whether a file may begin with this picture. `isSplit` is false when none is being written.
        std::function<bool(std::string_view picture, bool isSplit)> canStartFile;
        // Writes the streams into a file. Each file has a thread of its own for this.
        std::function<void(LiveStreams const& streams, long long firstFrame)> wrapStreams;
    };

    explicit Recorder(Settings settings);
    ~Recorder();

    // Takes a whole frame of pictures or data, or any number of samples, and waits while the disk is too slow. Throws
    // what has ended a file too early, but has taken the bytes then too, and the recording goes on in a new file.
    void add(std::size_t stream, std::string_view bytes);

    // Returns when all files are closed, or throws what has kept one from it.
    void stop();

private:
    struct Input {
        std::string bytes;              // These do not make a frame yet.
        std::deque<std::string> frames; // These wait for the other streams.
        long long frameCount = 0;
    };

    void cutIntoFrames(std::size_t stream, std::string_view bytes);
    void recordFrames();
    void startFile();
    void endFile();
    void throwFailure();

    Settings const settings_;
    std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<Input> inputs_;
    std::vector<SharedPtr<LiveSource>> streams_; // of the present file
    long long frameCount_ = 0;
    long long firstFrame_ = 0; // of the present file
    bool hasStopped_ = false;
    std::deque<std::future<void>> files_;
};

bool canStartH264(std::string_view picture, bool isSplit);

// Records H.264 with eight channels of sound in one track, whose samples have 24 bits. Each file has the number of its
// first frame as its name.
std::unique_ptr<Recorder> startRecorder(std::wstring const& folder, Templates::Rational<int> const& rate,
    long long framesPerFile, Utils::TimeCode const& startTimecode, Dictionary const& dictionary)
{
    if (!std::filesystem::create_directory(folder))
        throw std::runtime_error("A recording needs a new folder.");

    constexpr std::uint32_t SAMPLE_SIZE = 8 * 3;
    auto const isFileDue = [=](long long firstFrame, long long frame) { return frame - firstFrame >= framesPerFile; };
    auto const wrapStreams = [=](LiveStreams const& streams, long long firstFrame) {
        using namespace GenericContainer;
        using Essence::Converters::PCMToWave;
        Analyzer const pictures(new MPEG::AVC::AVCEssenceAnalyzer(streams[0], 0xE0, true));
        pictures->editRate(rate); // Not every stream tells it.
        SharedPtr<DataIO::SliceSource> const wave(
            new PCMToWave(streams[1], {24, 8, SAMPLE_SIZE, 48000, 48000 * SAMPLE_SIZE, 1}));
        Analyzer const sound(new Wave::WaveEssenceAnalyzer(wave));
        Analyzer const timecode(
            new Multiplexer::SystemItemGenerator(rate, startTimecode + firstFrame, Wrappings::multipleWrapping()));
        std::wstring const path = folder + L"/" + std::to_wstring(firstFrame) + L".mxf";
        wrap({pictures, sound, timecode}, path.c_str(), dictionary);
    };
    return std::make_unique<Recorder>(Recorder::Settings{rate, {0, SAMPLE_SIZE}, isFileDue, canStartH264, wrapStreams});
}

// Every file must begin with the parameter sets. Where a recording is split, no later picture may need an earlier one.
bool canStartH264(std::string_view picture, bool isSplit)
{
    bool hasSPS = false;
    for (std::size_t at = 0; (at = picture.find(std::string_view("\0\0\1", 3), at)) < picture.size() - 3; at += 3) {
        int const type = picture[at + 3] & 0x1F;
        if (type == 1 || type == 5)
            return hasSPS && (type == 5 || !isSplit); // 5 is that of IDR pictures.
        hasSPS |= type == 7;
    }
    return false;
}

bool canStartMPEG2(std::string_view picture, bool isSplit)
{
    std::size_t const sequence = picture.find(std::string_view("\0\0\1\xB3", 4));
    std::size_t const gop = picture.find(std::string_view("\0\0\1\xB8", 4));
    bool const isClosed = gop < picture.size() - 7 && picture[gop + 7] & 0x40;
    return sequence != picture.npos && (isClosed || !isSplit);
}

// One stream of one file. The capture side adds to it, and the thread that writes the file waits for more.
class LiveSource : public DataIO::BufferSliceSource {
public:
    void add(std::string_view bytes)
    {
        auto const block = DataIO::Memory::MemoryBlockFactory::instance()->create(bytes.size());
        std::copy(bytes.begin(), bytes.end(), block.block()->buffer());
        std::unique_lock lock(mutex_);
        constexpr std::uint64_t ROOM = 1 << 30; // H.264 is read far ahead, so two seconds must fit.
        changed_.wait(lock, [this] { return closed() || accessible() < ROOM; });
        if (!closed())
            write(std::make_unique<DataIO::Slice>(block.block()));
        changed_.notify_all();
    }

    void close() override
    {
        std::lock_guard const lock(mutex_);
        BufferSliceSource::close();
        changed_.notify_all();
    }

    std::unique_ptr<DataIO::Slice> read(std::uint64_t size) override
    {
        std::unique_lock lock(mutex_);
        changed_.wait(lock, [this] { return closed() || accessible() > 0; });
        changed_.notify_all();
        return BufferSliceSource::read(size);
    }

    bool endOfStream() const override
    {
        std::lock_guard const lock(mutex_);
        return BufferSliceSource::endOfStream();
    }

    std::uint64_t skip(std::uint64_t /*size*/) override { return 0; } // What is to be skipped is read then.

private:
    mutable std::mutex mutex_;
    std::condition_variable changed_;
};

Recorder::Recorder(Settings settings) : settings_(std::move(settings)), inputs_(settings_.sampleSizes.size()) {}

Recorder::~Recorder()
{
    endFile(); // Then the futures wait until their files are closed.
}

void Recorder::add(std::size_t stream, std::string_view bytes)
{
    std::unique_lock lock(mutex_);
    if (hasStopped_)
        return;
    cutIntoFrames(stream, bytes);
    throwFailure();
    recordFrames();
    if (!changed_.wait_for(lock, std::chrono::seconds(2), [&] { return inputs_[stream].frames.size() < 250; }))
        throw std::runtime_error("Another stream is silent.");
}

void Recorder::stop()
{
    std::unique_lock lock(mutex_);
    hasStopped_ = true;
    for (std::size_t i = 1; i < inputs_.size(); ++i) {
        // This stands for what has not come. For ANC data it is a frame without packets.
        std::string const silence(std::max<std::size_t>(settings_.sampleSizes[i], 2), '\0');
        while (inputs_[i].frames.size() < inputs_[0].frames.size())
            cutIntoFrames(i, silence);
    }
    recordFrames();
    endFile();
    auto files = std::move(files_);
    lock.unlock();
    for (auto& file : files)
        file.get();
}

void Recorder::cutIntoFrames(std::size_t stream, std::string_view bytes)
{
    auto const samplesBefore = [this](long long frame) {
        return frame * 48000 * settings_.rate.denominator() / settings_.rate.numerator();
    };
    Input& input = inputs_.at(stream);
    input.bytes += bytes;
    while (!input.bytes.empty()) {
        std::size_t const samples = samplesBefore(input.frameCount + 1) - samplesBefore(input.frameCount);
        std::size_t const sampleSize = settings_.sampleSizes[stream];
        std::size_t const frameSize = sampleSize == 0 ? input.bytes.size() : samples * sampleSize;
        if (input.bytes.size() < frameSize)
            return;
        input.frames.push_back(input.bytes.substr(0, frameSize));
        input.bytes.erase(0, frameSize);
        ++input.frameCount;
    }
}

void Recorder::recordFrames()
{
    auto const hasFrame = [](Input const& input) { return !input.frames.empty(); };
    while (std::all_of(inputs_.begin(), inputs_.end(), hasFrame)) {
        long long const length = frameCount_ - firstFrame_;
        // At 29.97 and 59.94 Hz pictures and sound end together only behind every fifth frame.
        bool const isSplit = !streams_.empty();
        bool const isDue = !isSplit || (length % 5 == 0 && settings_.isFileDue(firstFrame_, frameCount_));
        if (isDue && settings_.canStartFile(inputs_[0].frames.front(), isSplit))
            startFile();
        for (std::size_t i = 0; i < inputs_.size(); ++i) {
            if (!streams_.empty())
                streams_[i]->add(inputs_[i].frames.front());
            inputs_[i].frames.pop_front();
        }
        ++frameCount_;
        if (streams_.empty() && length % 250 == 249)
            throw std::runtime_error("No picture can start a file.");
    }
    changed_.notify_all();
}

void Recorder::startFile()
{
    endFile();
    if (files_.size() > 1) // A slow disk must not get ever more files.
        files_[files_.size() - 2].wait();
    for (std::size_t i = 0; i < inputs_.size(); ++i)
        streams_.emplace_back(new LiveSource);
    files_.push_back(std::async(std::launch::async, [this, streams = streams_, firstFrame = firstFrame_] {
        try {
            settings_.wrapStreams({streams.begin(), streams.end()}, firstFrame);
            if (!streams[0]->endOfStream())
                throw std::runtime_error("The essence has changed its format.");
        } catch (...) {
            for (auto const& stream : streams)
                stream->close(); // Otherwise the capture side might wait for room.
            throw;
        }
    }));
}

void Recorder::endFile()
{
    for (auto const& stream : streams_)
        stream->close();
    streams_.clear();
    firstFrame_ = frameCount_;
}

void Recorder::throwFailure()
{
    while (!files_.empty() && files_.front().wait_for(std::chrono::seconds(0)) == std::future_status::ready) {
        auto file = std::move(files_.front());
        files_.pop_front();
        if (files_.empty())
            endFile();
        file.get();
    }
}

// The tests begin here.

using Pictures = std::vector<std::string>;

constexpr char const* MPEG2 = "-c:v mpeg2video -flags +cgop -sc_threshold 1000000000 -f mpeg2video";

/// Returns the pictures that ffmpeg makes of four seconds, as an encoder hands them out.
Pictures encodedPictures(std::string const& rate, std::string const& arguments)
{
    Tests::TemporaryFolder const folder;
    std::wstring const path = Tests::ffmpeg(
        "-f lavfi -i testsrc2=s=320x240:d=4:r=" + rate + " -g 12 -bf 2 " + arguments, folder / L"pictures");
    std::istringstream sizes(Tests::ffprobe("-show_entries packet=size", path));
    std::string const stream = Tests::readString(path);
    Pictures pictures;
    std::size_t offset = 0;
    for (std::size_t size = 0; sizes >> size; offset += size)
        pictures.push_back(stream.substr(offset, size));
    return pictures;
}

/// Plays the part of a card whose sound comes from a thread of its own, in pieces of some other size.
void deliver(Recorder& recorder, Pictures const& pictures, std::string_view sound)
{
    auto const soundThread = std::async(std::launch::async, [&] {
        constexpr std::size_t PIECE = 1000;
        for (std::size_t offset = 0; offset < sound.size(); offset += PIECE)
            recorder.add(1, sound.substr(offset, PIECE));
    });
    for (std::string const& picture : pictures)
        recorder.add(0, picture);
}

std::string joined(Pictures const& pictures)
{
    return std::accumulate(pictures.begin(), pictures.end(), std::string());
}

TEST(Recording, IsSplitWithoutLosingAPictureOrASample)
{
    struct Row {
        std::string rate;
        Utils::TimeCode start;
        Templates::Rational<int> fraction;
        std::string timecodes;
    };
    for (Row const& row : {
             Row{"25", {25, 10, 0, 0, 0, false, false}, 25, "10:00:00:00 10:00:02:10 "},
             Row{"30000/1001", {30, 10, 0, 0, 0, true, false}, {30000, 1001}, "10:00:00;00 10:00:02;00 "},
         }) {
        SCOPED_TRACE(row.rate);
        Pictures const pictures = encodedPictures(row.rate, "-c:v libx264 -preset ultrafast -f h264");
        std::string sound(pictures.size() * 48000 * 24 * row.fraction.denominator() / row.fraction.numerator(), 0);
        std::generate(sound.begin(), sound.end(), std::minstd_rand());

        Tests::TemporaryFolder const folder;
        std::wstring const take = folder / L"take";
        auto const start = [&, dictionary = loadDictionary(Tests::dictionaryFile().c_str())] {
            return startRecorder(take, row.fraction, 30, row.start, dictionary);
        };
        auto const recorder = start();
        deliver(*recorder, pictures, sound);
        recorder->stop();
        EXPECT_THROW(start(), std::runtime_error) << "The next take would overwrite this one.";

        std::string recordedPictures, recordedSound, timecodes;
        for (std::wstring const name : {L"/0.mxf", L"/60.mxf"}) {
            auto const tracks = Tests::tracksOf(*Tests::OpenFile(take + name).essence());
            ASSERT_EQ(tracks.size(), 2U);
            recordedPictures += Tests::joinedBytes(tracks[0]);
            recordedSound += Tests::joinedBytes(tracks[1]);
            timecodes += Tests::ffprobe("-show_entries format_tags=timecode", take + name);
        }
        EXPECT_TRUE(recordedPictures == joined(pictures));
        EXPECT_TRUE(recordedSound == sound) << recordedSound.size() << " of " << sound.size() << " bytes";
        std::replace(timecodes.begin(), timecodes.end(), '\n', ' ');
        EXPECT_EQ(timecodes, row.timecodes);
    }
}

/// Starts a recorder of MPEG-2 video alone, or with ANC data.
Recorder::Settings settingsForMPEG2(Tests::TemporaryFolder const& folder, std::size_t streamCount)
{
    auto const isFileDue = [](long long, long long) { return false; };
    auto const wrapStreams = [&folder, dictionary = loadDictionary(Tests::dictionaryFile().c_str())](
                                 LiveStreams const& streams, long long firstFrame) {
        std::vector<Analyzer> analyzers{
            Analyzer(new GenericContainer::MPEG::MPEG2Video::MPEG2VideoEssenceAnalyzer(streams[0], false, 0xE0))};
        if (streams.size() > 1)
            analyzers.emplace_back(new GenericContainer::S436M::ANCPacketsAnalyzer(streams[1], 25));
        wrap(analyzers, (folder / std::to_wstring(firstFrame)).c_str(), dictionary);
    };
    return {25, std::vector<std::size_t>(streamCount), isFileDue, canStartMPEG2, wrapStreams};
}

TEST(Recording, BeginsWithAGOPAndEndsWithTheLastPicture)
{
    Pictures const pictures = encodedPictures("25", MPEG2);
    auto const isStart = [](std::string const& picture) { return canStartMPEG2(picture, true); };
    auto const secondGOP = std::find_if(pictures.begin() + 1, pictures.end(), isStart);
    std::string const nothing(2, '\0');

    Tests::TemporaryFolder const folder;
    Recorder recorder(settingsForMPEG2(folder, 2));
    for (auto picture = pictures.begin() + 1; picture != pictures.end(); ++picture) {
        recorder.add(0, *picture);
        if (picture < pictures.end() - 3) // The last ANC data do not come any more.
            recorder.add(1, nothing);
    }
    recorder.stop();

    auto const path = folder / std::to_wstring(secondGOP - pictures.begin() - 1);
    auto const tracks = Tests::tracksOf(*Tests::OpenFile(path).essence());
    ASSERT_EQ(tracks.size(), 2U);
    EXPECT_TRUE(Tests::joinedBytes(tracks[0]) == joined({secondGOP, pictures.end()}));
    EXPECT_EQ(tracks[1].size(), tracks[0].size());
}

TEST(Recording, SaysThatTheEncoderStartsNoGOP)
{
    Tests::TemporaryFolder const folder;
    Recorder recorder(settingsForMPEG2(folder, 1));
    auto const recordTenSeconds = [&] {
        for (int i = 0; i < 250; ++i)
            recorder.add(0, std::string("\0\0\1\0", 4));
    };
    EXPECT_THROW(recordTenSeconds(), std::runtime_error);
}

TEST(Recording, SaysThatAStreamIsSilent)
{
    Tests::TemporaryFolder const folder;
    Recorder recorder(settingsForMPEG2(folder, 2));
    auto const recordPicturesAlone = [&] {
        for (int i = 0; i < 250; ++i)
            recorder.add(0, "picture");
    };
    EXPECT_THROW(recordPicturesAlone(), std::runtime_error);
}

TEST(Recording, GoesOnInANewFileWhenThePicturesChange)
{
    Pictures pictures = encodedPictures("25", MPEG2);
    std::size_t const lengthOfFirst = pictures.size();
    Pictures const others = encodedPictures("50", MPEG2);

    Tests::TemporaryFolder const folder;
    Recorder recorder(settingsForMPEG2(folder, 1));
    for (std::string const& picture : pictures)
        recorder.add(0, picture);
    std::string failure;
    for (std::size_t i = 0, end = SIZE_MAX; i < end; ++i) {
        pictures.push_back(others[i % others.size()]);
        try {
            recorder.add(0, pictures.back());
        } catch (std::runtime_error const& exception) {
            failure += exception.what();
            end = i + others.size();
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(1)); // This gives the other thread time to fail.
    }
    recorder.stop();
    EXPECT_EQ(failure, "The essence has changed its format.");

    std::map<std::size_t, std::string> files;
    for (auto const& file : std::filesystem::directory_iterator(folder / L""))
        files[std::stoul(file.path().filename())] =
            Tests::joinedBytes(Tests::tracksOf(*Tests::OpenFile(file.path().wstring()).essence()).at(0));
    ASSERT_EQ(files.size(), 2U);
    EXPECT_TRUE(files.begin()->second == joined({pictures.begin(), pictures.begin() + lengthOfFirst}));
    EXPECT_TRUE(files.rbegin()->second == joined({pictures.begin() + files.rbegin()->first, pictures.end()}));
}

} // namespace
