#include "Demultiplexing.h"

#include "parts/ProgramStream.h"
#include "parts/PulledSource.h"
#include "parts/Slices.h"
#include "parts/TimedEssence.h"
#include "parts/TransportStream.h"
#include "parts/WatchedAnalyzer.h"

#include <Quorvel/Utils/Text.h>

#include <algorithm>
#include <deque>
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
constexpr char const* PICTURES_ARE_MISSING = "pictures are missing";

class Part;

/// The essence of a recording.
struct Recording {
    explicit Recording(OpenedStreams const& opened) : opened(opened), pictures(opened.streams[0]) {}

    OpenedStreams const& opened;
    TimedPictures pictures;
    std::deque<TimedSound> sounds; // as far as parts have asked for them
};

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
    auto silence = filled(frame.bytes.size(), 0);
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
    TimedSound& source() const { return *source_; }

    /// Begins at a time. Returns false when the sound comes a little later, and nothing can make up for that.
    bool start(Part& part, TimeStamp time)
    {
        stream_ = nullptr;
        auto const delay = source_->moveTo(time);
        if (!delay)
            return true;
        SoundFrame const& first = *source_->next();
        frame_ = first.duration;
        silence_ = kind() == L"mp2" ? silenceLike(first) : nullptr;
        bool const isInStep = *delay * 2 <= frame_;
        if (!isInStep && !silence_)
            return false;
        stream_.reset(new PartTrack(part));
        format_ = first.format;
        end_ = isInStep ? first.time : time;
        if (isInStep)
            addFrame(); // However short the part is, the track has something.
        else
            addSilence(*delay);
        return true;
    }

    /// Adds what is heard up to a time. Returns false where the track cannot go on, or where sound begins again.
    bool growTo(TimeStamp time)
    {
        while (stream_ && !stream_->closed() && secondsBetween(end_, time) * 2 > frame_) {
            SoundFrame const* const next = source_->next();
            Seconds const missing = secondsBetween(end_, time);
            Seconds const gap = next ? secondsBetween(end_, next->time) : missing;
            if (next && gap >= -tolerance() && gap <= tolerance()) {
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
        auto const delay = source_->moveTo(time);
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
    Part(Recording& recording, bool isWhole)
        : recording_(recording),
          pictures_(recording.pictures),
          pictureTrack_(new PictureTrack(*this)),
          sounds_(recording.sounds.begin(), recording.sounds.end()),
          isWhole_(isWhole)
    {
        while (GOP const* const gop = pictures_.next()) {
            addNewSounds();
            // The last GOP is kept in any case, if only without sound, and so are all where sounds come and go.
            if (gop->start && (startSound(*gop->start) || recording.opened.hasChanged || !pictures_.next(1))) {
                start_ = *gop->start;
                format_ = gop->format;
                addGOP();
                return;
            }
            skipped_ = skipped_ + pictures_.take().duration;
        }
    }

    bool isEmpty() const { return gopCount_ == 0; }
    TimeStamp start() const { return start_; }
    TimeStamp end() const { return later(start_, length_); }
    /// Tells why the part has ended.
    std::string const& reason() const { return reason_; }
    /// Tells whether the time stamps already did not fit the pictures at the second GOP.
    bool isOutOfTime() const { return gopCount_ == 1 && reason_ == PICTURES_ARE_MISSING; }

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
        addNewSounds();
        bool soundGoesOn = true;
        for (SoundTrack& sound : sounds_)
            soundGoesOn &= sound.growTo(end());
        reason_ = next ? reasonToEndBefore(*next, soundGoesOn) : PICTURES_ARE_MISSING;
        if (reason_.empty())
            return addGOP();
        pictureTrack_->close();
        for (SoundTrack const& sound : sounds_)
            if (sound.stream())
                sound.stream()->close();
    }

    /// Tells which pictures are missing, also when the part is empty.
    Notes leftOut() const
    {
        Notes notes;
        if (skipped_ > 0)
            notes.push_back(inSeconds(skipped_) + " of pictures before the first sound were left out.");
        if (std::uint64_t const bytes = pictures_.takeUnreadBytes(); bytes > 0)
            notes.push_back(
                std::to_string(bytes) + " bytes of pictures were left out, since they belong to no whole group.");
        return notes;
    }

    Notes notes() const
    {
        if (isWhole_ && pictures_.next())
            throw std::runtime_error("The stream takes several MXF files, since after " + inSeconds(length_) + " " +
                                     reason_ + ". `splitProgramStream` writes them.");
        Notes notes = leftOut();
        for (std::size_t i = 0; i < sounds_.size(); ++i) {
            std::string const name = "Sound " + std::to_string(i + 1);
            if (!sounds_[i].stream())
                notes.push_back(name + " is silent at the start, and has no track.");
            else if (sounds_[i].correction() > SoundTrack::tolerance())
                notes.push_back(name + " was filled up with silence, or cut, where it was out of step: " +
                                inSeconds(sounds_[i].correction()) + " in all.");
            if (Seconds const rest = passRest(sounds_[i].source()); rest > SoundTrack::tolerance())
                notes.push_back(name + " goes on for " + inSeconds(rest) + " behind the pictures. That was left out.");
        }
        return notes;
    }

private:
    /// Reads a sound as long as no pictures follow the last ones, and returns how long that is.
    Seconds passRest(TimedSound& sound) const
    {
        Seconds rest;
        while (!pictures_.next() && sound.next())
            rest = rest + sound.take().duration;
        return rest;
    }

    /// Adds the sounds that have been announced since the last call.
    void addNewSounds()
    {
        std::vector<ElementaryStream> const& streams = recording_.opened.streams;
        while (sounds_.size() + 1 < streams.size())
            sounds_.emplace_back(recording_.sounds.emplace_back(streams[sounds_.size() + 1]));
    }

    bool startSound(TimeStamp time)
    {
        bool isInStep = true;
        for (SoundTrack& sound : sounds_)
            isInStep &= sound.start(*this, time);
        return isInStep;
    }

    void addGOP()
    {
        GOP gop = pictures_.take();
        ++gopCount_;
        length_ = length_ + gop.duration;
        writeAll(gop.bytes, *pictureTrack_);
    }

    /// Returns an empty text when the GOP belongs to the part.
    std::string reasonToEndBefore(GOP const& next, bool soundGoesOn) const
    {
        Seconds const gap = next.start ? secondsBetween(end(), *next.start) : 0;
        // Film at 29.97 Hz has pictures that last half a frame longer than others.
        Seconds const tolerance = next.frame * Seconds(3, 4);
        if (next.format != format_)
            return "the pictures change their format";
        if (next.isBehindLoss)
            return "packets were lost";
        if (gap > tolerance || gap < -tolerance)
            return PICTURES_ARE_MISSING;
        return soundGoesOn ? "" : "the sound changes or begins anew";
    }

    Recording& recording_;
    TimedPictures& pictures_;
    SharedPtr<PictureTrack> const pictureTrack_;
    std::vector<SoundTrack> sounds_;
    bool const isWhole_;
    std::string format_;
    TimeStamp start_ = 0;
    Seconds length_;
    Seconds skipped_;
    std::string reason_;
    int gopCount_ = 0;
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
        // There is nothing to replace in a new folder, and a live stream cannot be read again.
        options_.file.isLive = true;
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
        std::string reason = NO_PICTURES;
        for (std::string const& note : notes_)
            reason += " " + note;
        if (count_ == 0)
            throw std::runtime_error(reason);
        return notes_;
    }

    /// Writes a recording.
    void write(OpenedStreams const& opened)
    {
        for (std::string const& note : opened.leftOut)
            noteOnce(note);
        int const countBefore = count_;
        Notes leftOut = opened.streams.empty() ? Notes() : writeParts(opened);
        for (std::string const& note : opened.leftOut) // Other streams may have begun meanwhile.
            noteOnce(note);
        if (leftOut.empty() && count_ == countBefore)
            leftOut.push_back("A recording without pictures that can be wrapped was left out.");
        for (std::string const& note : leftOut)
            noteOnce((count_ == 0 ? "At the start: " : "Behind " + nameOf(count_ - 1) + ": ") + note);
        reason_ = "another recording begins";
        end_.reset();
    }

private:
    static std::string nameOf(int number) { return std::to_string(number) + ".mxf"; }

    void noteOnce(std::string const& note)
    {
        if (std::find(notes_.begin(), notes_.end(), note) == notes_.end())
            notes_.push_back(note);
    }

    /// Returns what is left out behind the last file.
    Notes writeParts(OpenedStreams const& opened)
    {
        Recording recording(opened);
        for (int partsOutOfTime = 0;;) {
            Part part(recording, /*isWhole*/ false);
            if (part.isEmpty())
                return part.leftOut();
            write(part);
            partsOutOfTime = part.isOutOfTime() ? partsOutOfTime + 1 : 0;
            if (partsOutOfTime == 5)
                throw std::runtime_error("The time stamps of the pictures do not fit their frame rate.");
        }
    }

    void write(Part const& part)
    {
        std::string const name = nameOf(count_);
        std::wstring const path = pathOf(path_ / name);
        Notes const notes = wrap(part.analyzers(), path.c_str(), dictionary_, options_);
        if (count_ > 0) {
            Seconds const gap = end_ ? secondsBetween(*end_, part.start()) : 0;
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
    WrapOptions options_;
    int count_ = 0;
    std::optional<TimeStamp> end_; // of the last file in the recording
    std::string reason_;
    Notes notes_;
};

void noteMissing(Notes& notes, std::set<int> const& streams)
{
    for (int const id : streams)
        notes.push_back("Stream " + std::to_string(id) + " was not found, or cannot be wrapped.");
}

Notes writeFiles(Recordings const& next, std::wstring const& folder, Dictionary const& dictionary,
    DemultiplexingOptions const& options)
{
    Folder files(folder, dictionary, options.wrapping);
    std::set<int> missing = options.streams;
    while (OpenedStreams const* const opened = next()) {
        files.write(*opened);
        for (ElementaryStream const& stream : opened->streams)
            missing.erase(stream.id);
    }
    Notes notes = files.notes();
    noteMissing(notes, missing);
    return notes;
}

} // namespace

Notes wrapTransportStream(
    Bytes const& source, std::wstring const& folder, Dictionary const& dictionary, DemultiplexingOptions const& options)
{
    return writeFiles(recordingsOfTransportStream(source, options.streams), folder, dictionary, options);
}

Notes splitProgramStream(
    Opener const& open, std::wstring const& folder, Dictionary const& dictionary, DemultiplexingOptions const& options)
{
    return writeFiles(recordingsOfProgramStream(open, options.streams), folder, dictionary, options);
}

Notes wrapProgramStream(
    wchar_t const* path, wchar_t const* output, Dictionary const& dictionary, DemultiplexingOptions const& options)
{
    Recordings const next = recordingsOfProgramStream(openerOf(path), options.streams);
    OpenedStreams const* const opened = next();
    if (next())
        throw std::runtime_error("The stream has several recordings. `splitProgramStream` writes a file of each.");
    if (opened->streams.empty())
        throw std::runtime_error(NO_PICTURES);
    Recording recording(*opened);
    Part part(recording, /*isWhole*/ true);
    if (part.isEmpty())
        throw std::runtime_error(NO_PICTURES);
    Notes notes = opened->leftOut;
    notes.append(wrap(part.analyzers(), output, dictionary, options.wrapping));
    std::set<int> missing = options.streams;
    for (ElementaryStream const& stream : opened->streams)
        missing.erase(stream.id);
    noteMissing(notes, missing);
    return notes;
}

} // namespace Jobs
