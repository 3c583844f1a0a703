#pragma once

#include "Common.h"
#include "EssenceTracks.h"

#include <Quorvel/KLV/Value.h>
#include <Quorvel/MXFIO/EssenceReader.h>

#include <cstdint>
#include <vector>

namespace Jobs {

/// The time of a track with sound or data, which plays from one time to another.
class PlayedTime {
public:
    /// An end below 0 stands for that of the track.
    PlayedTime(Quorvel::Metadata::Structural::TimelineTrack const& track, Seconds const& start, Seconds const& end);

    /// Says to which time the reader was sent. It is no later than the start.
    void seek(Seconds const& time);

    /// A part of a unit, in seconds from its start. Nothing plays when it ends before it begins.
    struct Part {
        Seconds begin, end;
    };
    /// Returns what plays of the next unit, which lasts so long.
    Part next(Seconds const& duration);
    /// Takes a unit of compressed sound, which is decoded whole. Returns false behind the end.
    bool nextCompressed(Quorvel::MXFIO::EssenceReader::ElementEditUnit const& unit);

    /// Returns when the last unit begins to play, in seconds and in edit units from the start.
    Seconds const& time() const { return time_; }
    long long position() const;

private:
    Seconds const editRate_;
    Seconds const sourceEditRate_;
    Seconds const start_;
    Seconds const duration_;
    Seconds sought_;
    Seconds next_;
    Seconds time_;
};

/// Returns the part of these samples that plays.
PlayedBytes playedSamples(
    PlayedBytes const& samples, PCMFormat const& format, PlayedTime::Part const& part, Seconds const& duration);

/// PCM that was stored in another form.
struct DecodedSound {
    PCMFormat format;
    std::vector<std::uint8_t> samples;
};

/// Reads the sound of D-10, which is SMPTE 331M. Returns no samples where the file ends within it.
DecodedSound soundOfD10(Quorvel::KLV::Value& element, Quorvel::Metadata::Structural::FileDescriptor const* descriptor);

/// Takes the sound out of DV pictures, whose track has that descriptor.
class SoundOfDV {
public:
    explicit SoundOfDV(Quorvel::Metadata::Structural::FileDescriptor const* descriptor) : descriptor_(descriptor) {}

    /// Returns the sound of the next picture, or silence if it has none. The clock of many camcorders is not quite that
    /// of their sound, so now and then a sample is left out or repeated. Throws InvalidFormat for other sound than two
    /// channels of 16 bits in each DIF channel.
    DecodedSound next(std::vector<std::uint8_t> const& picture, Seconds const& duration);

private:
    Quorvel::Metadata::Structural::FileDescriptor const* descriptor_;
    Seconds missingSamples_; // This is negative where there are too many.
};

} // namespace Jobs
