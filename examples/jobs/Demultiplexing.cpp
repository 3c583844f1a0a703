#include "Demultiplexing.h"

#include "Converting.h"
#include "PacketStreams.h"
#include "PulledSource.h"
#include "TimedEssence.h"
#include "WatchedAnalyzer.h"

#include <Quorvel/Utils/Text.h>

#include <algorithm>
#include <filesystem>
#include <optional>
#include <stdexcept>
#include <system_error>
#include <utility>

namespace Jobs {

using namespace Quorvel;
using Templates::SharedPtr;

namespace {

constexpr char const* NO_PICTURES = "The stream has no pictures with time stamps that can be wrapped.";

class Part;

/// A track of a part, which is made while it is read.
class PartTrack : public PulledSource {
public:
    explicit PartTrack(Part& part) : part_(part) {}

protected:
    Part& part_;

private:
    void makePiece() override;
};

/// The track that also speaks for the part.
class PictureTrack : public PartTrack, public Noting {
public:
    using PartTrack::PartTrack;
    Notes notes(Seconds const& essenceSeconds) const override;
};

/// A frame of MPEG audio in which no bits are allocated.
std::unique_ptr<DataIO::Slice> silenceLike(SoundFrame const& frame)
{
    constexpr int HEADER_SIZE = 4, PROTECTION_BIT = 1; // This bit says that there is no check word.
    auto silence = zeros(frame.bytes.size());
    std::copy_n(frame.bytes.makeSlice(0, HEADER_SIZE)->data(), HEADER_SIZE, silence->data());
    silence->data()[1] |= PROTECTION_BIT;
    return silence;
}

/// The sound of a part. Silence stands for what is missing of MPEG audio.
class SoundTrack {
public:
    /// Sound that is so much too early or too late goes on as it is.
    static Seconds tolerance() { return {40, 1000}; }

    explicit SoundTrack(TimedSound& source) : source_(&source) {}

    std::wstring const& kind() const { return source_->kind(); }
    /// Is null when there was no sound at the start.
    SharedPtr<PartTrack> const& stream() const { return stream_; }
    /// Returns how much is silent or was left out to keep the sound in step.
    Seconds const& correction() const { return correction_; }

    /// Begins at a time. Returns false when the sound comes a little later, and nothing can make up for that.
    bool start(Part& part, int recording, TimeStamp time)
    {
        stream_ = nullptr;
        recording_ = recording;
        auto const delay = source_->moveTo(recording, time);
        if (!delay)
            return true;
        SoundFrame const& first = *source_->next();
        stream_.reset(new PartTrack(part));
        format_ = first.format;
        frame_ = first.duration;
        silence_ = kind() == L"mp2" ? silenceLike(first) : nullptr;
        bool const isInStep = *delay * 2 <= frame_;
        end_ = isInStep ? first.time : time;
        if (isInStep)
            addFrame(); // However short the part is, the track has something.
        else if (silence_)
            addSilence(*delay);
        return isInStep || silence_;
    }

    /// Adds what is heard up to a time. Returns false where the track cannot go on, or where sound begins again.
    bool growTo(TimeStamp time)
    {
        while (stream_ && !stream_->closed() && secondsBetween(end_, time) * 2 > frame_) {
            SoundFrame const* const next = source_->next();
            bool const isOfRecording = next && next->recording == recording_;
            Seconds const missing = secondsBetween(end_, time);
            Seconds const gap = isOfRecording ? secondsBetween(end_, next->time) : missing;
            if (isOfRecording && gap >= -tolerance() && gap <= tolerance()) {
                if (next->format != format_)
                    return false;
                addFrame();
            } else if (silence_ && gap > 0) {
                addSilence(std::min(gap, missing));
            } else if (silence_) {
                correction_ = correction_ + source_->take().duration;
            } else if (gap < missing) {
                return false;
            } else {
                stream_->close();
            }
        }
        if (stream_ && !stream_->closed())
            return true;
        auto const delay = source_->moveTo(recording_, time);
        return !delay || *delay * 2 > source_->next()->duration;
    }

private:
    void addFrame()
    {
        SoundFrame frame = source_->take();
        end_ = later(end_, frame.duration);
        writeAll(frame.bytes, *stream_);
    }

    /// Adds as many frames as come closest to the duration.
    void addSilence(Seconds const& duration)
    {
        for (Seconds left = duration; left * 2 >= frame_; left = left - frame_) {
            end_ = later(end_, frame_);
            correction_ = correction_ + frame_;
            stream_->write(std::make_unique<DataIO::Slice>(*silence_));
        }
    }

    TimedSound* source_;
    SharedPtr<PartTrack> stream_;
    int recording_ = 0;
    std::string format_;
    Seconds frame_; // the duration of a frame
    TimeStamp end_ = 0;
    std::unique_ptr<DataIO::Slice> silence_; // of a frame
    Seconds correction_;
};

/// The pictures and the sound of one MXF file.
class Part {
public:
    /// Begins with the next GOP. With `isWhole` it throws unless all essence belongs to it.
    Part(TimedPictures& pictures, std::vector<TimedSound>& sounds, bool isWhole)
        : pictures_(pictures),
          pictureTrack_(new PictureTrack(*this)),
          sounds_(sounds.begin(), sounds.end()),
          isWhole_(isWhole)
    {
        while (GOP const* const gop = pictures_.next()) {
            if (gop->start && startSound(gop->recording, *gop->start)) {
                start_ = *gop->start;
                recording_ = gop->recording;
                format_ = gop->format;
                addGOP();
                return;
            }
            skipped_ = skipped_ + pictures_.take().duration;
        }
    }

    bool isEmpty() const { return length_ == 0; }
    TimeStamp start() const { return start_; }
    TimeStamp end() const { return later(start_, length_); }
    /// Tells why the part has ended.
    std::string const& reason() const { return reason_; }
    /// The time stamps already did not fit the pictures at the second GOP.
    bool isOutOfTime() const { return isOutOfTime_; }

    std::vector<Analyzer> analyzers() const
    {
        std::vector<Analyzer> analyzers{analyzerOf(pictures_.kind(), pictureTrack_, 0)};
        for (SoundTrack const& sound : sounds_)
            if (sound.stream())
                analyzers.push_back(analyzerOf(sound.kind(), sound.stream(), 0));
        return analyzers;
    }

    /// Adds the next GOP, and the sound of those before it.
    void grow()
    {
        GOP const* const next = pictures_.next();
        bool soundGoesOn = true;
        for (SoundTrack& sound : sounds_)
            soundGoesOn &= sound.growTo(end());
        reason_ = next ? reasonToEndBefore(*next, soundGoesOn) : "the stream ends";
        if (reason_.empty())
            return addGOP();
        hasEnded_ = !next;
        pictureTrack_->close();
        for (SoundTrack const& sound : sounds_)
            if (sound.stream())
                sound.stream()->close();
    }

    Notes notes() const
    {
        if (isWhole_ && !hasEnded_)
            throw std::runtime_error("The stream takes several MXF files, since after " + inSeconds(length_) + " " +
                                     reason_ + ". `splitProgramStream` writes them.");
        Notes notes;
        if (skipped_ > 0)
            notes.push_back(inSeconds(skipped_) + " of pictures before the first sound were left out.");
        if (std::uint64_t const bytes = pictures_.takeUnreadBytes(); bytes > 0)
            notes.push_back(
                std::to_string(bytes) + " bytes of pictures were left out, since they belong to no whole group.");
        for (std::size_t i = 0; i < sounds_.size(); ++i) {
            std::string const name = "Sound " + std::to_string(i + 1);
            if (!sounds_[i].stream())
                notes.push_back(name + " is silent at the start, and has no track.");
            else if (sounds_[i].correction() > SoundTrack::tolerance())
                notes.push_back(name + " was filled up with silence, or cut, where it was out of step: " +
                                inSeconds(sounds_[i].correction()) + " in all.");
        }
        return notes;
    }

private:
    bool startSound(int recording, TimeStamp time)
    {
        bool isInStep = true;
        for (SoundTrack& sound : sounds_)
            isInStep &= sound.start(*this, recording, time);
        return isInStep;
    }

    void addGOP()
    {
        GOP gop = pictures_.take();
        isFirstGOP_ = length_ == 0;
        length_ = length_ + gop.duration;
        writeAll(gop.bytes, *pictureTrack_);
    }

    /// Returns an empty text when the GOP belongs to the part.
    std::string reasonToEndBefore(GOP const& next, bool soundGoesOn)
    {
        Seconds const gap = next.start ? secondsBetween(end(), *next.start) : 0;
        // Film at 29.97 Hz has pictures that last half a frame longer than others.
        Seconds const tolerance = next.frame * Seconds(3, 4);
        if (next.recording != recording_)
            return "another recording begins";
        if (next.format != format_)
            return "the pictures change their format";
        if (next.isBehindLoss)
            return "packets were lost";
        if (gap > tolerance || gap < -tolerance) {
            isOutOfTime_ = isFirstGOP_;
            return "pictures are missing";
        }
        return soundGoesOn ? "" : "the sound changes or begins anew";
    }

    TimedPictures& pictures_;
    SharedPtr<PictureTrack> const pictureTrack_;
    std::vector<SoundTrack> sounds_;
    bool const isWhole_;
    int recording_ = 0;
    std::string format_;
    TimeStamp start_ = 0;
    Seconds length_;
    Seconds skipped_;
    std::string reason_;
    bool isFirstGOP_ = true;
    bool hasEnded_ = false;
    bool isOutOfTime_ = false;
};

void PartTrack::makePiece() { part_.grow(); }

Notes PictureTrack::notes(Seconds const& /*essenceSeconds*/) const { return part_.notes(); }

/// Writes one file after the other into a new folder, which does not stay when there are none.
class Folder {
public:
    Folder(std::wstring const& path, Dictionary const& dictionary, WrapOptions const& options)
        : path_(Utils::wstringToString(path)),
          dictionary_(dictionary),
          options_(options)
    {
        if (!std::filesystem::create_directories(path_))
            throw std::runtime_error("The files of a stream need a new folder.");
    }
    Folder(Folder const&) = delete;
    Folder& operator=(Folder const&) = delete;
    ~Folder()
    {
        std::error_code ignored;
        if (count_ == 0)
            std::filesystem::remove(path_, ignored);
    }

    /// Throws when there are no files.
    Notes const& notes() const
    {
        if (count_ == 0)
            throw std::runtime_error(NO_PICTURES);
        return notes_;
    }

    void write(OpenedStreams const& opened)
    {
        for (std::string const& note : opened.leftOut)
            if (std::find(notes_.begin(), notes_.end(), note) == notes_.end())
                notes_.push_back(note);
        if (opened.streams.empty())
            return;
        TimedPictures pictures(opened.streams[0]);
        std::vector<TimedSound> sounds(opened.streams.begin() + 1, opened.streams.end());
        for (int partsOutOfTime = 0;;) {
            Part part(pictures, sounds, /*isWhole*/ false);
            if (part.isEmpty())
                break;
            write(part);
            partsOutOfTime = part.isOutOfTime() ? partsOutOfTime + 1 : 0;
            if (partsOutOfTime == 5)
                throw std::runtime_error("The time stamps of the pictures do not fit their frame rate.");
        }
        reason_ = "other streams begin";
    }

private:
    void write(Part const& part)
    {
        std::string const name = std::to_string(count_) + ".mxf";
        std::wstring const path = Utils::stringToWstring((path_ / name).string());
        Notes const notes = wrap(part.analyzers(), path.c_str(), dictionary_, options_);
        if (count_ > 0) {
            Seconds const gap = secondsBetween(end_, part.start());
            notes_.push_back(name + " begins where " + reason_ +
                             (gap > 0 ? ", " + inSeconds(gap) + " behind the end of the file before it." : "."));
        }
        for (std::string const& note : notes)
            notes_.push_back(name + ": " + note);
        ++count_;
        end_ = part.end();
        reason_ = part.reason();
    }

    std::filesystem::path const path_;
    Dictionary const dictionary_;
    WrapOptions const options_;
    int count_ = 0;
    TimeStamp end_ = 0; // of the last file
    std::string reason_;
    Notes notes_;
};

/// Returns the streams of the next tables that can be read, or nothing at the end.
std::optional<OpenedStreams> openNext(SharedPtr<DataIO::SliceReader> const& input, std::set<int> const& wanted)
{
    while (input->hasData()) {
        try {
            return openTransportStream(input, wanted);
        } catch (Exceptions::NotEnoughData const&) {
            break;
        } catch (Exceptions::InvalidFormat const&) { // The search goes on behind what is damaged.
        }
    }
    return std::nullopt;
}

} // namespace

Notes wrapTransportStream(
    Bytes const& source, std::wstring const& folder, Dictionary const& dictionary, DemultiplexingOptions const& options)
{
    Folder files(folder, dictionary, options.wrapping);
    SharedPtr<DataIO::SliceReader> const input(new DataIO::SliceReader(source));
    while (auto const opened = openNext(input, options.streams)) {
        files.write(*opened);
        opened->goOn();
    }
    return files.notes();
}

Notes splitProgramStream(
    Opener const& open, std::wstring const& folder, Dictionary const& dictionary, DemultiplexingOptions const& options)
{
    Folder files(folder, dictionary, options.wrapping);
    files.write(openProgramStream(open, options.streams));
    return files.notes();
}

Notes wrapProgramStream(
    wchar_t const* path, wchar_t const* output, Dictionary const& dictionary, DemultiplexingOptions const& options)
{
    OpenedStreams const opened = openProgramStream(openerOf(path), options.streams);
    if (opened.streams.empty())
        throw std::runtime_error(NO_PICTURES);
    TimedPictures pictures(opened.streams[0]);
    std::vector<TimedSound> sounds(opened.streams.begin() + 1, opened.streams.end());
    Part part(pictures, sounds, /*isWhole*/ true);
    if (part.isEmpty())
        throw std::runtime_error(NO_PICTURES);
    Notes notes = opened.leftOut;
    notes.append(wrap(part.analyzers(), output, dictionary, options.wrapping));
    return notes;
}

} // namespace Jobs
