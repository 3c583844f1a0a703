#pragma once

// What the headers of a WAVE file tell beyond its format.

#include "Common.h"

#include <Quorvel/DataIO/SliceReader.h>

#include <cstdint>
#include <optional>
#include <string>

namespace Jobs {

/// Returns when the sound of a broadcast WAVE was recorded, in seconds from midnight. Most programs that do not know it
/// write 0, so that counts as unknown. The stream stays at its start.
std::optional<Seconds> timeOfWave(Quorvel::DataIO::SliceReader& stream);

/// Tells where sound was recorded at another time than that at which its file starts. The rate is that of the timecode.
Notes compareStart(std::string const& name, std::optional<Seconds> const& timeOfDay,
    Quorvel::Utils::TimeCode const& start, Rate const& rate);

/// Compares a stream with the length that a WAVE file at its start has by its header.
class WaveLength {
public:
    /// Reads the header, and lets the stream stay at its start.
    explicit WaveLength(Quorvel::DataIO::SliceReader& stream);

    /// Reads the stream to its end. Tells whether the file was cut short, or the stream has more than this file.
    Notes compare(Quorvel::DataIO::SliceReader& stream) const;

private:
    std::uint64_t bytes_ = 0; // This is 0 where the header does not tell.
};

} // namespace Jobs
