/*
 * Live streams are cut into frames, lined up and written into one file after the other. Callers of
 * `add` and `addSilence` fill `inputs_`; once each stream has a frame, `recordFrames` hands the
 * set to the `LiveSource`s of the present file. The writer's thread pulls from these through
 * `wrapStreams`, and callers wait when too much piles up before it. One mutex guards this state,
 * and `changed_` wakes both sides. `stop` evens out the streams, closes the last file and waits
 * for the writer. `startRecorder` supplies the settings that make MXF files of the streams.
 */
#include "Recording.h"

#include "parts/Slices.h"
#include "parts/WatchedAnalyzer.h"

#include <Quorvel/DataIO/BufferSliceSource.h>
#include <Quorvel/DataIO/Slice.h>
#include <Quorvel/Essence/Converters/PCMToWave.h>
#include <Quorvel/GenericContainer/Multiplexer/SystemItemGenerator.h>
#include <Quorvel/GenericContainer/S436M/ANCPacketsAnalyzer.h>
#include <Quorvel/GenericContainer/Wave/WaveEssenceAnalyzer.h>
#include <Quorvel/Metadata/Structural/Wrappings.h>
#include <Quorvel/Utils/Text.h>

#include <algorithm>
#include <filesystem>
#include <stdexcept>
#include <tuple>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using DataIO::Slice;

namespace {

constexpr std::uint32_t SAMPLING_RATE = 48000;
/// So many frames of one stream wait for the others, and so many pictures for one that can start a file.
constexpr std::size_t MOST_WAITING_FRAMES = 250;

std::string counted(long long count, std::string const& thing)
{
    return std::to_string(count) + " " + thing + (count == 1 ? "" : "s");
}

std::exception_ptr noStart() { return std::make_exception_ptr(std::runtime_error("No picture can start a file.")); }

} // namespace

// One stream of one file. The recorder adds to it while it holds its mutex, and the thread that writes the file waits
// for more.
class Recorder::LiveSource final : public DataIO::BufferSliceSource {
public:
    explicit LiveSource(Recorder& recorder) : recorder_(recorder) {}

    // The caller must hold the mutex. What is counted here is given back by `release` when it is
    // read or dropped.
    void add(DataIO::Chain& frame)
    {
        recorder_.waitingBytes_ += frame.size();
        writeAll(frame, *this);
    }

    std::unique_ptr<Slice> read(std::uint64_t size) override
    {
        std::unique_lock lock(recorder_.mutex_);
        if (accessible() == 0 && !closed()) {
            // A reader that finds nothing says so before it sleeps, and `waitForOthers` then lets
            // callers in although the memory is full. Otherwise the writer could wait for sound
            // while the sound waits for room.
            ++recorder_.waitingReaders_;
            recorder_.changed_.notify_all();
            recorder_.changed_.wait(lock, [this] { return accessible() > 0 || closed(); });
            --recorder_.waitingReaders_;
        }
        auto slice = BufferSliceSource::read(size);
        release(slice->size());
        return slice;
    }

    bool endOfStream() const override
    {
        std::lock_guard const lock(recorder_.mutex_);
        return BufferSliceSource::endOfStream();
    }

    /// Skips only what is there, so that it never waits.
    std::uint64_t skip(std::uint64_t size) override
    {
        // The mutex is not recursive, so code that holds it must call `drop` and not this.
        std::lock_guard const lock(recorder_.mutex_);
        return drop(size);
    }

    /// Does the same while the recorder holds its mutex.
    std::uint64_t drop(std::uint64_t size)
    {
        std::uint64_t const dropped = BufferSliceSource::skip(size);
        release(dropped);
        return dropped;
    }

private:
    void release(std::uint64_t size)
    {
        recorder_.waitingBytes_ -= size;
        recorder_.changed_.notify_all();
    }

    Recorder& recorder_;
};

// `writer_` is the last member, so its thread starts when all that it uses has been built.
Recorder::Recorder(Settings settings)
    : settings_(std::move(settings)),
      inputs_(settings_.sampleSizes.size()),
      writer_([this] { writeFiles(); })
{
}

Recorder::~Recorder()
{
    try {
        std::ignore = stop(std::chrono::milliseconds(0));
    } catch (...) { // A destructor cannot tell.
    }
    {
        // The thread ends only when `hasStopped_` is set, and without that `join` would wait for
        // ever. A second call does no harm.
        std::lock_guard const lock(mutex_);
        endRecording(); // Without memory `stop` may not have come so far.
    }
    writer_.join();
}

void Recorder::add(std::size_t stream, std::string_view bytes)
{
    // The copy is made before the lock is taken, so that a large picture does not hold up other
    // threads. Later a failure is thrown only when the bytes are in.
    auto slice = newSlice(bytes.size());
    std::copy(bytes.begin(), bytes.end(), slice->data());
    std::unique_lock lock(mutex_);
    take(stream, std::move(slice));
    recordFrames();
    throwFailure();
    waitForOthers(lock, stream);
}

void Recorder::addSilence(std::size_t stream, std::size_t count)
{
    // Other streams can be filled with zeros, but zeros are no picture that a decoder could read.
    if (stream == 0)
        throw std::invalid_argument("Pictures cannot be replaced by silence.");
    std::unique_lock lock(mutex_);
    takeSilence(stream, count);
    recordFrames();
    throwFailure();
    waitForOthers(lock, stream);
}

/// Waits for room in the memory, and until the other streams are not far behind this one. At the end nothing waits any
/// more, so that `stop` gets all that is still to come.
void Recorder::waitForOthers(std::unique_lock<std::mutex>& lock, std::size_t stream)
{
    // A file that still needs more for its next frame gets it in any case.
    changed_.wait(lock,
        [this] { return waitingBytes_ < settings_.memory || waitingReaders_ > 0 || streams_.empty() || isEnding_; });
    // The lock is free during the wait, so other threads can bring their frames. 250 frames are
    // ten seconds at 25 Hz. If the queue is still that long after two seconds this throws, but the
    // bytes have been taken.
    bool const isInStep = changed_.wait_for(lock, std::chrono::seconds(2),
        [&] { return inputs_[stream].frames.size() < MOST_WAITING_FRAMES || isEnding_; });
    if (!isInStep)
        throw std::runtime_error("Another stream is silent.");
}

// Frames

long long Recorder::samplesBefore(long long frame) const
{
    // The product comes before the division, and the rest is cut off. At 29.97 Hz the frames begin
    // at samples 0, 1601, 3203, 4804, 6406 and 8008, so they have 1601 or 1602 samples and no
    // error adds up.
    return frame * SAMPLING_RATE * settings_.rate.denominator() / settings_.rate.numerator();
}

/// Returns the number of the frame that a stream begins next.
long long Recorder::nextFrame(Input const& input) const
{
    return frameCount_ + static_cast<long long>(input.frames.size());
}

void Recorder::take(std::size_t stream, std::unique_ptr<Slice> bytes)
{
    // `at` throws for a stream that does not exist. Late pictures are refused aloud, but sound and
    // data that come after the end are dropped silently.
    Input& input = inputs_.at(stream);
    if (isEnding_ && stream == 0)
        throw std::runtime_error("The recording has been stopped, so this picture comes too late.");
    if (hasStopped_)
        return;
    input.begun.push_back(std::move(bytes));
    while (!input.begun.empty()) {
        // The size is worked out anew for each frame, since it varies with the frame's number.
        // With 24 bytes for a sample at 29.97 Hz, the first two frames take 38424 and 38448 bytes;
        // of 80000 bytes, 3128 stay in `begun`. A stream with size 0 makes one frame of each call.
        std::uint64_t const samples = samplesBefore(nextFrame(input) + 1) - samplesBefore(nextFrame(input));
        std::size_t const sampleSize = settings_.sampleSizes[stream];
        std::uint64_t const frameSize = sampleSize == 0 ? input.begun.size() : samples * sampleSize;
        if (input.begun.size() < frameSize)
            return;
        input.begun.chopBegin(frameSize, input.frames.emplace_back());
    }
}

void Recorder::takeSilence(std::size_t stream, std::size_t count)
{
    if (std::size_t const sampleSize = settings_.sampleSizes.at(stream)) {
        // The broken sample is completed first, or all later samples would be shifted. With 24
        // bytes for a sample and 34 waiting, 10 belong to a broken one, so 14 zeros are added even
        // if `count` is 0.
        std::size_t const begun = inputs_[stream].begun.size() % sampleSize;
        take(stream, filled(count * sampleSize + (begun > 0 ? sampleSize - begun : 0), 0));
        return;
    }
    constexpr std::size_t SIZE_WITHOUT_PACKETS = 2; // This is the number of packets of an ANC element.
    for (std::size_t i = 0; i < count; ++i)
        take(stream, filled(SIZE_WITHOUT_PACKETS, 0));
}

/// Hands on the frames of which all streams have arrived.
void Recorder::recordFrames()
{
    // A frame moves on only as a full set, so the streams of a file begin with the same frame, and
    // the picture at the front can decide for all of them.
    auto const hasFrame = [](Input const& input) { return !input.frames.empty(); };
    while (std::all_of(inputs_.begin(), inputs_.end(), hasFrame)) {
        if (startsFile(inputs_[0].frames.front()))
            startFile();
        for (std::size_t i = 0; i < inputs_.size(); ++i) {
            if (!streams_.empty())
                streams_[i]->add(inputs_[i].frames.front());
            inputs_[i].frames.pop_front();
        }
        // Frames that no file takes count as well, so that the names and timecodes of later files
        // stay in step with the source.
        ++frameCount_;
        // This tells once for each 250 frames that are lost in a row, and not for each frame.
        if (streams_.empty() && (frameCount_ - firstFrame_) % MOST_WAITING_FRAMES == 0)
            failures_.push_back(noStart());
    }
    changed_.notify_all();
}

// Files

bool Recorder::startsFile(DataIO::Chain const& picture)
{
    // `add` puts a picture into one slice, and `take` makes a frame of it at once, so the first
    // slice is the whole picture.
    Slice const& slice = **picture.begin();
    std::string_view const bytes(reinterpret_cast<char const*>(slice.data()), slice.size());
    if (streams_.empty())
        return settings_.canStartFile(bytes, /*isSplit*/ false);
    if (!settings_.isFileDue(firstFrame_, frameCount_))
        return false;
    // The frame that starts the next file is counted too. Five frames at 29.97 Hz have exactly
    // 8008 samples, and five at 59.94 Hz have 4004, while a cut elsewhere would fall within a
    // sample.
    ++overdueFrames_;
    // At 29.97 and 59.94 Hz pictures and sound end together only behind every fifth frame.
    return (frameCount_ - firstFrame_) % 5 == 0 && settings_.canStartFile(bytes, /*isSplit*/ true);
}

void Recorder::startFile()
{
    // This must come before `endFile`, which moves `firstFrame_` up to the present frame.
    if (streams_.empty())
        noteLostFrames();
    endFile();
    for (std::size_t i = 0; i < inputs_.size(); ++i)
        streams_.emplace_back(new LiveSource(*this));
    // The list shares the sources with `streams_`, so they live on for the writer after `endFile`
    // has let go of them.
    files_.push_back({streams_, firstFrame_});
}

void Recorder::endFile()
{
    if (overdueFrames_ > static_cast<long long>(MOST_WAITING_FRAMES))
        notes_.push_back("The file that begins with frame " + std::to_string(firstFrame_) + " became " +
                         counted(overdueFrames_, "frame") + " too long, since no picture could start another.");
    overdueFrames_ = 0;
    // A closed stream still gives what it holds. Closing wakes no reader by itself, so each caller
    // has to notify `changed_` afterwards.
    for (auto const& stream : streams_)
        stream->close();
    streams_.clear();
    // Frames from here on belong to the next file, or are lost if no picture starts one.
    firstFrame_ = frameCount_;
}

/// Is the work of the recorder's thread. A file that follows while the disk is slow or full waits in memory for its
/// turn.
void Recorder::writeFiles()
{
    std::unique_lock lock(mutex_);
    for (;;) {
        changed_.wait(lock, [this] { return !files_.empty() || hasStopped_; });
        if (files_.empty())
            return;
        // The entry stays in `files_` until the file is done, since `stop` waits for an empty
        // list. The lock must be free while the file is written, because the readers take it
        // themselves.
        auto const [streams, firstFrame] = files_.front();
        lock.unlock();
        Notes notes;
        std::exception_ptr failure;
        try {
            notes = settings_.wrapStreams({streams.begin(), streams.end()}, firstFrame);
            // If pictures are left over, the writing ended before the stream did, and that counts
            // as a failure.
            if (!streams[0]->endOfStream())
                throw std::runtime_error("The essence has changed its format.");
        } catch (...) {
            failure = std::current_exception();
        }
        lock.lock();
        notes_.append(notes);
        if (failure)
            failures_.push_back(failure);
        // They are still the same when the writing broke off while the recorder was adding.
        // Without this, frames would go on into a file that nobody writes.
        if (streams_ == streams)
            endFile(); // The next picture that can start a file does so.
        // What was not read still counts as waiting. If it stayed, it would take up the memory for
        // good and `add` might wait for ever.
        for (auto const& stream : streams)
            stream->drop(UINT64_MAX);
        files_.pop_front();
        changed_.notify_all();
    }
}

void Recorder::noteLostFrames()
{
    if (frameCount_ > firstFrame_)
        notes_.push_back(counted(frameCount_ - firstFrame_, "frame") + " from number " + std::to_string(firstFrame_) +
                         " on could start no file. That part was left out.");
}

void Recorder::throwFailure()
{
    if (failures_.empty())
        return;
    // Each call throws one failure, the oldest, and removes it. Others wait for the next call.
    std::exception_ptr const failure = failures_.front();
    failures_.pop_front();
    std::rethrow_exception(failure);
}

// The end

Notes Recorder::stop(std::chrono::milliseconds patience)
{
    // The writer's own file would never leave `files_` while it waits here for that list to be
    // empty.
    if (std::this_thread::get_id() == writer_.get_id())
        throw std::logic_error("The recorder cannot be stopped by a function that it waits for.");
    std::unique_lock lock(mutex_);
    isEnding_ = true;
    changed_.notify_all();
    // The patience starts anew whenever the number falls. If 6 frames are missing and one comes in
    // time, the wait for the other 5 gets the full time again.
    while (long long const missing = missingFrames())
        if (!changed_.wait_for(lock, patience, [&] { return missingFrames() < missing; }))
            break;
    // The filling only puts frames into `inputs_`. `recordFrames` has to run behind it to hand
    // them to the file.
    for (std::size_t i = 1; i < inputs_.size() && !hasStopped_; ++i)
        completeWithSilence(i);
    recordFrames();
    // The lost frames are noted before `endRecording` sets `firstFrame_` anew and so forgets where
    // they began.
    if (!hasStopped_ && streams_.empty())
        noteLostFrames();
    if (!hasStopped_ && streams_.empty() && firstFrame_ == 0 && frameCount_ > 0) // There is no file at all.
        failures_.push_back(noStart());
    endRecording();
    changed_.wait(lock, [this] { return files_.empty(); });
    // A failure is thrown before the notes are handed out, so they are still there for another
    // call.
    throwFailure();
    return std::exchange(notes_, {});
}

void Recorder::endRecording()
{
    // The flag also lets the writer's thread end, but only after the files that still wait. A
    // repeated call finds no streams and changes nothing that matters.
    endFile();
    hasStopped_ = true;
    changed_.notify_all();
}

/// Returns how many frames of sound and data are still to come for the pictures that there are.
long long Recorder::missingFrames() const
{
    long long missing = 0;
    // A stream that is ahead counts as 0 and cannot make up for one that is behind. With pictures
    // up to 100, sound up to 97 and data up to 102, 3 are missing.
    for (Input const& input : inputs_)
        missing += std::max(nextFrame(inputs_[0]) - nextFrame(input), 0LL);
    return missing;
}

void Recorder::completeWithSilence(std::size_t stream)
{
    Input const& input = inputs_[stream];
    std::string const name = "Track " + std::to_string(stream + 1);
    long long const frames = nextFrame(inputs_[0]) - nextFrame(input);
    // The surplus simply stays in `inputs_`, since `recordFrames` ends with the last picture.
    if (frames < 0)
        notes_.push_back(
            name + " goes on for " + counted(-frames, "frame") + " behind the last picture. That part was left out.");
    if (frames <= 0)
        return;
    std::size_t const sampleSize = settings_.sampleSizes[stream];
    long long missing = frames;
    // Samples that have begun a frame are taken off. At 25 Hz, with pictures up to frame 100,
    // sound up to 98 and 500 samples begun, 3840 - 500 = 3340 are missing.
    if (sampleSize > 0)
        missing = samplesBefore(nextFrame(inputs_[0])) - samplesBefore(nextFrame(input)) -
                  static_cast<long long>(input.begun.size() / sampleSize);
    notes_.push_back(name + " ends " + counted(missing, sampleSize == 0 ? "frame" : "sample") +
                     " before the last picture does. It was filled up.");
    takeSilence(stream, missing);
}

// Pictures and sound

bool canStartH264(std::string_view picture, bool isSplit)
{
    bool hasSPS = false;
    // The length is given since the string has zeros in it. The low five bits behind a start code
    // are the NAL unit type: 0x67 gives 7, an SPS, and 0x65 gives 5. The first slice decides, so
    // an SPS behind it does not count. When nothing is found, `npos` ends the loop.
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
    if (picture.find(std::string_view("\0\0\1\xB3", 4)) == picture.npos)
        return false;
    // Four bytes of start code and 25 bits of time code come before the flag, so it is the second
    // highest bit of byte 7. A picture without a GOP header counts as open, and can begin a
    // recording but not split one.
    constexpr std::size_t CLOSED_GOP_BYTE = 7;
    std::size_t const gop = picture.find(std::string_view("\0\0\1\xB8", 4));
    bool const isClosed =
        gop != picture.npos && picture.size() - gop > CLOSED_GOP_BYTE && picture[gop + CLOSED_GOP_BYTE] & 0x40;
    return isClosed || !isSplit;
}

namespace {

std::function<bool(std::string_view, bool)> startOf(RecordingOptions const& options)
{
    // A function of the caller goes before the built-in ones, and is the only way for pictures
    // that the caller opens itself.
    std::wstring const& kind = options.pictures;
    if (options.canStartFile)
        return options.canStartFile;
    if (options.openPictures || kind == L"m4v")
        throw std::runtime_error("Only `canStartFile` can tell where these pictures may be split.");
    if (kind == L"h264" || kind == L"avc-intra")
        return canStartH264;
    if (kind == L"m2v")
        return canStartMPEG2;
    return [](std::string_view, bool) { return true; }; // Each picture stands alone.
}

std::uint16_t sampleSizeOf(LiveSound const& sound)
{
    if (sound.channels == 0 || sound.bits <= 8 || sound.bits > 32)
        throw std::runtime_error("The recorder takes sound of 9 to 32 bits.");
    // The bits are rounded up to whole bytes: 20 bits take 3, so 8 channels make a sample of 24
    // bytes.
    return static_cast<std::uint16_t>(sound.channels * ((sound.bits + 7) / 8));
}

Analyzer openSound(LiveSound const& sound, Bytes const& stream)
{
    constexpr std::uint16_t PCM = 1;
    std::uint16_t const sampleSize = sampleSizeOf(sound);
    // The raw samples have no header, so the converter gets their format here and makes a Wave
    // stream for the analyzer.
    Bytes const wave(new Essence::Converters::PCMToWave(
        stream, {sound.bits, sound.channels, sampleSize, SAMPLING_RATE, SAMPLING_RATE * sampleSize, PCM}));
    return Analyzer(new GenericContainer::Wave::WaveEssenceAnalyzer(wave));
}

Analyzer openPictures(RecordingOptions const& options, Bytes const& stream, Rate const& rate)
{
    Analyzer const pictures =
        options.openPictures ? watch(options.openPictures(stream), stream) : analyzerOf(options.pictures, stream, rate);
    preloadPictures(*pictures);
    // The recorder has cut the sound by its own rate. The real one is known only from the stream,
    // so a wrong one shows up as a failure of the file and not in `startRecorder`.
    if (pictures->editRate() != rate)
        throw std::runtime_error("The pictures have another rate than the recorder, so the sound would drift.");
    return pictures;
}

/// Makes the system items, which have the timecodes.
Analyzer openTimecode(
    RecordingOptions const& options, Rate const& rate, Utils::TimeCode const& startTimecode, long long firstFrame)
{
    using GenericContainer::Multiplexer::SystemItemGenerator;
    auto const& label = Metadata::Structural::Wrappings::multipleWrapping();
    if (options.timecodes)
        return Analyzer(new SystemItemGenerator(rate, options.timecodes(firstFrame), label));
    // The first frame's number is added, so the timecode runs on from file to file. At 25 Hz, a
    // file from frame 1500 on begins a minute after the start.
    return Analyzer(new SystemItemGenerator(rate, startTimecode + firstFrame, label));
}

} // namespace

std::unique_ptr<Recorder> startRecorder(std::wstring const& folder, Rate const& rate, long long framesPerFile,
    Utils::TimeCode const& startTimecode, Dictionary const& dictionary, RecordingOptions const& options)
{
    if (startTimecode.frameRate() != timecodeRateOf(rate))
        throw std::runtime_error(
            "The start timecode must have the rate of the pictures, " + std::to_string(timecodeRateOf(rate)) + ".");
    Recorder::Settings settings{.rate = rate, .memory = options.memory};
    // The order here is that of the stream numbers: pictures, sound, then ANC data. `wrapStreams`
    // relies on it when it takes `streams[i + 1]` and `streams.back()`.
    for (LiveSound const& sound : options.sound)
        settings.sampleSizes.push_back(sampleSizeOf(sound));
    if (options.hasANCData)
        settings.sampleSizes.push_back(0);
    // With 1500 frames for a file, the one from frame 0 on is due from frame 1500. It ends at the
    // first picture from there on that can start another. The functions copy what they use, since
    // they outlive this call.
    settings.isFileDue = options.isFileDue ? options.isFileDue : [=](long long firstFrame, long long frame) {
        return frame - firstFrame >= framesPerFile;
    };
    settings.canStartFile = startOf(options);
    settings.wrapStreams = [=](LiveStreams const& streams, long long firstFrame) {
        std::vector<Analyzer> analyzers{openPictures(options, streams[0], rate)};
        for (std::size_t i = 0; i < options.sound.size(); ++i)
            analyzers.push_back(openSound(options.sound[i], streams[i + 1]));
        if (options.hasANCData)
            analyzers.emplace_back(new GenericContainer::S436M::ANCPacketsAnalyzer(streams.back(), rate));
        analyzers.push_back(openTimecode(options, rate, startTimecode, firstFrame));

        WrapOptions wrapping = options.wrapping;
        wrapping.layout = Layout::FRAME_WRAPPED;
        wrapping.file.isLive = true;
        // This refers to the copy of the options that `wrapStreams` holds, which lasts as long as
        // the recorder.
        wrapping.file.triesAgain = [&](auto const& failure) {
            // Without its folder, as when a disk was pulled, the recorder would wait for ever.
            auto const& triesAgain = options.wrapping.file.triesAgain;
            return triesAgain && std::filesystem::exists(Utils::wstringToString(folder)) && triesAgain(failure);
        };
        std::wstring const name = std::to_wstring(firstFrame) + L".mxf";
        Notes notes = wrap(analyzers, (folder + L"/" + name).c_str(), dictionary, wrapping);
        for (std::string& note : notes)
            note.insert(0, Utils::wstringToString(name) + ": ");
        return notes;
    };
    // A folder that exists already gives false here, so files of an earlier recording are not
    // overwritten. This comes behind the checks, so that refused options leave no folder.
    if (!std::filesystem::create_directory(Utils::wstringToString(folder)))
        throw std::runtime_error("A recording needs a new folder.");
    return std::make_unique<Recorder>(std::move(settings));
}

} // namespace Jobs
