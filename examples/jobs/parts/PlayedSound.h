#pragma once

#include "Common.h"
#include "EssenceTracks.h"

#include <Quorvel/KLV/Value.h>
#include <Quorvel/MXFIO/EssenceReader.h>

#include <cstdint>
#include <optional>
#include <vector>

namespace Jobs {

/// The time of a track with sound or data, which plays from one time to another.
class PlayedTime {
public:
    /// An end below 0 stands for that of the track.
    PlayedTime(Quorvel::Metadata::Structural::TimelineTrack const& track,
        Quorvel::Metadata::Structural::FileDescriptor const* descriptor, Seconds const& start, Seconds const& end);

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
    /// All units before the end have come. A frame of compressed sound may be stored behind the edit unit in which it
    /// begins.
    bool isComplete() const { return isComplete_; }

    /// Returns when the last unit begins to play, in seconds and in edit units from the start.
    Seconds const& time() const { return time_; }
    long long position() const;

private:
    Seconds const editRate_;
    Seconds const sourceEditRate_;
    bool const isClip_;
    Seconds const start_;
    Seconds const duration_;
    Seconds sought_;
    Seconds next_;
    Seconds time_;
    bool isComplete_ = true;
};

/// Returns the part of these samples that plays.
PlayedBytes playedSamples(
    PlayedBytes const& samples, PCMFormat const& format, PlayedTime::Part const& part, Seconds const& duration);

/// PCM that was stored in another form.
struct DecodedSound {
    PCMFormat format;
    std::vector<std::uint8_t> samples;

    Seconds duration() const;
};

/// Reads the sound of D-10, which is SMPTE 331M. Returns no samples where the file ends within it, and null for another
/// number of channels than 1, 2, 4 and 8.
std::optional<DecodedSound> soundOfD10(
    Quorvel::KLV::Value& element, Quorvel::Metadata::Structural::FileDescriptor const* descriptor);

/// Takes the sound out of DV pictures. It stays in step with them: there is silence where they have none, and where a
/// camcorder did not lock it to the pictures, some samples are repeated or left out.
class SoundOfDV {
public:
    /// The descriptor is that of the sound.
    explicit SoundOfDV(Quorvel::Metadata::Structural::FileDescriptor const* descriptor) : descriptor_(descriptor) {}

    /// Takes a whole picture, which lasts so long. Returns null for other sound than two channels of 16 bits in each
    /// DIF channel, and for that of 720p, which two pictures share.
    std::optional<DecodedSound> next(std::vector<std::uint8_t> const& picture, Seconds const& duration);

private:
    void correct(std::vector<std::uint8_t>& samples, std::size_t sampleSize);

    Quorvel::Metadata::Structural::FileDescriptor const* descriptor_;
    Seconds missingSamples_; // This is negative where there are too many.
};

} // namespace Jobs
