#pragma once

// Groups of pictures and frames of sound, with the times at which they are shown and heard.

#include "PacketStreams.h"
#include "PictureHeaders.h"

#include <Quorvel/DataIO/Chain.h>
#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/GenericContainer/EditUnit.h>

#include <cstddef>
#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <vector>

namespace Jobs {

/// A group of pictures that can be decoded without those before it, but for B pictures at its start.
struct GOP {
    Quorvel::DataIO::Chain bytes = {};
    std::string format = {};             // This must stay the same in an MXF file.
    std::optional<TimeStamp> start = {}; // when its first picture is shown
    Seconds duration = 0;
    Seconds frame = 0; // the duration of a frame
    bool isBehindLoss = false;
};

/// Cuts a stream of MPEG video or H.264 into its groups of pictures.
class TimedPictures {
public:
    explicit TimedPictures(ElementaryStream const& stream);

    std::wstring const& kind() const { return stream_.kind; }
    /// Returns the next one, or the one behind so many others, without taking it. Returns null at the end.
    GOP const* next(std::size_t others = 0);
    GOP take();
    /// Returns how many bytes were in no GOP since the last call, in front of the first one or behind the last one.
    std::uint64_t takeUnreadBytes();

private:
    struct Picture {
        std::uint64_t offset; // in the GOP
        int temporalReference;
        Seconds duration;
        std::optional<TimeStamp> time = {}; // when it is shown, if a time stamp tells
    };

    std::optional<GOP> readGOP();
    bool openPiece();
    std::optional<std::string> moveToGOP(Quorvel::DataIO::Chain& passed);
    void putBackStart(Quorvel::DataIO::Chain& passed);
    std::optional<std::string> formatOfGOP();
    bool measure(GOP& gop, std::uint64_t offset);
    void readTimes(GOP& gop, std::uint64_t offset, std::vector<Picture>& pictures);
    static std::uint64_t findGap(GOP const& gop, std::vector<Picture> const& pictures);

    ElementaryStream const stream_;
    bool const isH264_;
    PictureHeaders headers_;
    Quorvel::Templates::SharedPtr<StreamPiece> piece_;
    std::optional<Quorvel::DataIO::SliceReader> reader_;
    std::deque<GOP> next_;
    std::uint64_t unreadBytes_ = 0;
    bool isBehindLoss_ = false;
};

/// A frame of MPEG audio or AAC.
struct SoundFrame {
    Quorvel::DataIO::Chain bytes;
    std::string format; // This must stay the same in an MXF file.
    TimeStamp time;     // when it is heard
    Seconds duration;
};

/// Cuts a sound stream into its frames.
class TimedSound {
public:
    explicit TimedSound(ElementaryStream const& stream) : stream_(stream) {}

    std::wstring const& kind() const { return stream_.kind; }
    /// Returns the next one without taking it, or null when there is none, or none for long.
    SoundFrame const* next();
    SoundFrame take();
    /// Drops the frames before a time. Returns how long after it the next one begins, which may be half a frame too
    /// early, or nothing when there is none soon.
    std::optional<Seconds> moveTo(TimeStamp time);

private:
    bool readFrame();
    bool openAnalyzer();
    bool openPiece();
    bool moveToSyncWord();
    bool addFrame(Quorvel::GenericContainer::EditUnit& unit);
    std::string formatOf(Quorvel::DataIO::Chain const& frame) const;

    ElementaryStream const stream_;
    Quorvel::Templates::SharedPtr<StreamPiece> piece_;
    Quorvel::Templates::SharedPtr<Quorvel::DataIO::SliceReader> reader_;
    Analyzer analyzer_;
    std::uint64_t offset_ = 0;      // of the next frame in the piece
    std::optional<TimeStamp> time_; // of the next frame
    std::optional<SoundFrame> next_;
};

} // namespace Jobs
