#pragma once

// Records what cards, encoders and connections deliver. A recording stops at any moment, and is split into files
// without losing a picture or a sample.

#include "Wrapping.h"

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/GenericContainer/TimeCodeProvider.h>

#include <chrono>
#include <condition_variable>
#include <deque>
#include <exception>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

namespace Jobs {

/// The streams of a file that is being recorded, in the order of Recorder::Settings::sampleSizes. Each waits for more
/// until the file ends.
using LiveStreams = std::vector<Bytes>;

/// Records live streams into one file after the other. Any thread may call its functions.
class Recorder {
public:
    /// The recorder calls `isFileDue` and `canStartFile` while it keeps all other threads waiting.
    struct Settings {
        Rate rate = 25;
        /// The first stream is the pictures. Sound has the size of a sample with all its channels here, at 48 kHz, and
        /// all else 0.
        std::vector<std::size_t> sampleSizes = {0};
        /// Tells whether the file that began with `firstFrame` is long enough to end before `frame`.
        std::function<bool(long long firstFrame, long long frame)> isFileDue = [](long long, long long) {
            return false;
        };
        /// Tells whether a file may begin with this picture. `isSplit` is false when none is being written.
        std::function<bool(std::string_view picture, bool isSplit)> canStartFile = [](std::string_view, bool) {
            return true;
        };
        /// Writes the streams into a file. A thread of the recorder calls it for one file after the other.
        std::function<Notes(LiveStreams const& streams, long long firstFrame)> wrapStreams = nullptr;
        /// So many bytes may wait for the disk. When there are more, `add` waits too.
        std::uint64_t memory = 1 << 30;
    };

    explicit Recorder(Settings settings);
    /// Stops as well, but waits for no sound, and tells of no failure.
    ~Recorder();

    /// Takes a whole frame of pictures or data, or sound in pieces of any size. Throws what has ended a file too early,
    /// but has taken the bytes then too, and the recording goes on in a new file. Pictures that come after `stop` was
    /// called are not taken, and throw.
    void add(std::size_t stream, std::string_view bytes);

    /// Adds samples of silence, or frames without data, where a source has lost some or has died. If the sound broke
    /// off within a sample, that is filled up first. So call this also with 0 before a source starts anew.
    void addSilence(std::size_t stream, std::size_t count);

    /// Ends the recording with the last picture, and returns when all files are closed. Sound and data that are late
    /// may still be added: this goes on waiting as long as some come within `patience`. What is missing then is filled
    /// up, and the notes tell of it; they call stream 0 track 1. Throws what has kept a file from being whole; call it
    /// again then for the notes. Functions that the recorder calls while it writes, such as `triesAgain`, cannot stop
    /// it: this throws there.
    Notes stop(std::chrono::milliseconds patience = std::chrono::seconds(2));

private:
    class LiveSource;
    using LiveSources = std::vector<Quorvel::Templates::SharedPtr<LiveSource>>;

    struct File {
        LiveSources streams;
        long long firstFrame;
    };

    struct Input {
        Quorvel::DataIO::Chain begun;              // These bytes do not make a frame yet.
        std::deque<Quorvel::DataIO::Chain> frames; // These wait for the other streams.
    };

    long long samplesBefore(long long frame) const;
    long long nextFrame(Input const& input) const;
    void take(std::size_t stream, std::unique_ptr<Quorvel::DataIO::Slice> bytes);
    void takeSilence(std::size_t stream, std::size_t count);
    void recordFrames();
    void waitForOthers(std::unique_lock<std::mutex>& lock, std::size_t stream);
    bool startsFile(Quorvel::DataIO::Chain const& picture);
    void startFile();
    void endFile();
    void writeFiles();
    void endRecording();
    void noteLostFrames();
    void throwFailure();
    long long missingFrames() const;
    void completeWithSilence(std::size_t stream);

    Settings const settings_;
    std::mutex mutex_; // guards all that follows, and the streams
    std::condition_variable changed_;
    std::vector<Input> inputs_;
    LiveSources streams_; // of the present file
    std::uint64_t waitingBytes_ = 0;
    int waitingReaders_ = 0;
    long long frameCount_ = 0; // of those that have arrived in all streams
    long long firstFrame_ = 0; // of the present file, or of those that are in none
    long long overdueFrames_ = 0;
    bool isEnding_ = false; // No more pictures are taken.
    bool hasStopped_ = false;
    Notes notes_;
    std::deque<std::exception_ptr> failures_;
    std::deque<File> files_; // The first is being written, and the last is the present one if there are `streams_`.
    std::thread writer_;
};

/// A track of PCM at 48 kHz.
struct LiveSound {
    std::uint16_t channels = 8;
    /// A sample takes as many whole bytes as these bits need, the lowest first.
    std::uint16_t bits = 24;
};

struct RecordingOptions {
    /// The kind of the pictures, as `analyzerOf` has it.
    std::wstring pictures = L"h264";
    /// Each track is a stream of its own, from number 1 on.
    std::vector<LiveSound> sound = {LiveSound()};
    /// With true another stream follows, which has an element of ANC data for each frame. S436MBaseAnalyzer.h tells how
    /// to make one.
    bool hasANCData = false;
    /// Tells in place of `framesPerFile` when a file is long enough: see Recorder::Settings.
    std::function<bool(long long firstFrame, long long frame)> isFileDue = nullptr;
    /// Returns what supplies the card's own timecodes for a file. They begin with that of its first frame, and follow
    /// the order in which the frames are shown.
    std::function<Quorvel::Templates::SharedPtr<Quorvel::GenericContainer::TimeCodeProvider>(long long firstFrame)>
        timecodes = nullptr;
    /// Makes the analyzer of pictures that `analyzerOf` does not know. This needs `canStartFile`.
    std::function<Analyzer(Bytes const& stream)> openPictures = nullptr;
    /// Tells with which pictures a file may begin: see Recorder::Settings. The recorder does not know it of MPEG-4.
    std::function<bool(std::string_view picture, bool isSplit)> canStartFile = nullptr;
    /// So many bytes may wait for the disk. When there are more, `add` waits too.
    std::uint64_t memory = 1 << 30;
    /// How the files are written. The thread that does so calls its functions. The files are always live and
    /// frame-wrapped, and the rate and the start are those of the recorder.
    WrapOptions wrapping = {};
};

/// Records pictures and sound into a new folder. Each file has the number of its first frame as its name. The timecode
/// must have the rate of the pictures, such as 30 at 29.97 Hz.
std::unique_ptr<Recorder> startRecorder(std::wstring const& folder, Rate const& rate, long long framesPerFile,
    Quorvel::Utils::TimeCode const& startTimecode, Dictionary const& dictionary, RecordingOptions const& options = {});

/// These tell for Recorder::Settings whether a file may begin with a picture. It must have the parameter sets, and
/// where a recording is split, no later picture may need an earlier one.
bool canStartH264(std::string_view picture, bool isSplit);
bool canStartMPEG2(std::string_view picture, bool isSplit);

} // namespace Jobs
