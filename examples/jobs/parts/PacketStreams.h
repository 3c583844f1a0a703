#pragma once

// What program and transport streams have in common: elementary streams, the times that their packets tell, and
// recordings that follow each other.

#include "Common.h"
#include "PulledSource.h"

#include <cstdint>
#include <deque>
#include <functional>
#include <string>
#include <vector>

namespace Jobs {

/// A time in periods of 90 kHz. It has 33 bits, so it begins again every 26 hours.
using TimeStamp = std::uint64_t;

/// Returns how much later `to` is, which may be negative.
Seconds secondsBetween(TimeStamp from, TimeStamp to);
TimeStamp later(TimeStamp start, Seconds const& duration);

/// Finds where another recording begins, since the clock that all streams of a program share goes back there. A clock
/// that jumps forwards only tells of a gap.
class RecordingClock {
public:
    /// Takes the next reading. Returns true when the one before it was the first of another recording. A single one
    /// that is damaged tells nothing.
    bool hasGoneBack(TimeStamp time);
    /// Tells whether the last reading is out of step with the one before it.
    bool hasJumped() const;

private:
    std::deque<TimeStamp> readings_; // the last ones
};

/// An elementary stream up to the next loss of packets.
class StreamPiece : public PulledSource {
public:
    /// Tells the time of the first picture or frame of sound that begins at this offset or behind it.
    struct Stamp {
        std::uint64_t offset;
        TimeStamp time;
    };

    /// Returns the stamps up to an offset that have not been taken yet.
    std::vector<Stamp> takeStamps(std::uint64_t end);

protected:
    /// Adds a stamp to what is written next.
    void stamp(TimeStamp time) { stamps_.push_back({absoluteOffset() + accessible(), time}); }

private:
    std::vector<Stamp> stamps_;
};

/// A stream that can be wrapped.
struct ElementaryStream {
    int id;            // its PID or stream_id
    std::wstring kind; // as `analyzerOf` has it
    /// Returns the next piece, or null when there is none, or none for long.
    std::function<Quorvel::Templates::SharedPtr<StreamPiece>()> nextPiece = nullptr;
};

/// The streams of a recording that can be wrapped, with its pictures first. There are none without pictures. While a
/// transport stream is read, sound that begins later comes behind them.
struct OpenedStreams {
    std::vector<ElementaryStream> streams;
    Notes leftOut;
    bool hasChanged = false; // Other sound has been announced since the start.
};

/// Opens the next recording, or returns null at the end. The one before must have been read, and may be gone.
using Recordings = std::function<OpenedStreams const*()>;

bool isPicture(std::wstring const& kind);

/// Puts the pictures first. Of several, only the first ones are kept. Without any, nothing is.
void keepOnePicture(OpenedStreams& opened);

} // namespace Jobs
