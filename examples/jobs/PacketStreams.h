#pragma once

// The elementary streams of program and transport streams, with the times that their packets tell.

#include "Common.h"

#include <Quorvel/DataIO/SliceReader.h>
#include <Quorvel/Essence/MPEG/PESParser.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

namespace Jobs {

/// A time in periods of 90 kHz. It has 33 bits, so it begins again every 26 hours.
using TimeStamp = std::uint64_t;

/// Returns how much later `to` is, which may be negative.
Seconds secondsBetween(TimeStamp from, TimeStamp to);
TimeStamp later(TimeStamp start, Seconds const& duration);

/// An elementary stream up to the next loss of packets.
class StreamPiece : public Quorvel::DataIO::SliceSource {
public:
    /// Tells the time of the first picture or frame of sound that begins at this offset or behind it.
    struct Stamp {
        std::uint64_t offset;
        TimeStamp time;
    };

    explicit StreamPiece(Bytes const& packets);

    /// Returns the stamps up to an offset that have not been taken yet.
    std::vector<Stamp> takeStamps(std::uint64_t end);

    std::unique_ptr<Quorvel::DataIO::Slice> read(std::uint64_t size) override;
    std::uint64_t absoluteOffset() const override { return packets_.absoluteOffset(); }
    bool endOfStream() const override { return packets_.endOfStream(); }
    std::uint64_t skip(std::uint64_t size) override { return packets_.skip(size); }

private:
    Quorvel::Essence::MPEG::PESParser packets_;
    std::vector<Stamp> stamps_;
    TimeStamp lastTime_ = 0;
};

/// A stream that can be wrapped.
struct ElementaryStream {
    std::wstring kind; // as `analyzerOf` has it
    /// Returns the next piece, or null when there is none, or none for long.
    std::function<Quorvel::Templates::SharedPtr<StreamPiece>()> nextPiece;
};

/// The streams of a program, with its pictures first.
struct OpenedStreams {
    std::vector<ElementaryStream> streams;
    Notes leftOut;
    /// Lets the input go on behind the last picture of these streams, where others may begin.
    std::function<void()> goOn;
};

/// Each stream reads the input by itself. If `wanted` is not empty, it has the ids of the streams to open.
OpenedStreams openProgramStream(Opener const& open, std::set<int> const& wanted);

/// Opens the streams that the next tables announce. If `wanted` is not empty, it has their PIDs. Otherwise they are
/// those of the first program with pictures.
OpenedStreams openTransportStream(
    Quorvel::Templates::SharedPtr<Quorvel::DataIO::SliceReader> const& input, std::set<int> const& wanted);

} // namespace Jobs
