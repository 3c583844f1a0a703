#pragma once

#include <cstdint>

namespace Quorvel::DataIO {
class SliceReader;
class SyncWordFinder;
} // namespace Quorvel::DataIO

namespace Quorvel::GenericContainer::MPEG::ESAudio {

struct AudioHeader;

/// Returns the distance from the syncword on which the reader stands to the first true frame, and consumes nothing.
///
/// A stream that was cut begins within a frame, whose samples often look like a syncword. A true frame is followed by
/// another of its kind. The result is 0 when none begins within `limit` bytes and within the longest frame.
std::uint64_t distanceToFirstFrame(DataIO::SliceReader& reader, std::uint64_t limit);

/// Returns the distance from the syncword on which the reader stands to the next true frame, and consumes nothing.
///
/// Behind lost bytes the stream goes on within a frame. One that has lost bytes itself is passed over, as the next one
/// begins within it. Where none does, the result is 0, and the frame is taken as it is.
///
/// Where the syncword begins no header of the previous frame's kind, and no frame begins within `limit` bytes and
/// within the longest frame, the result is the smaller of these two. The search goes on from there.
std::uint64_t distanceToNextFrame(DataIO::SliceReader& reader, std::uint64_t limit, AudioHeader const& previous);

/// Tells whether a frame begins anywhere in the rest of the stream, which is dropped up to there.
bool findLaterFrame(DataIO::SliceReader& reader, DataIO::SyncWordFinder& syncword);

} // namespace Quorvel::GenericContainer::MPEG::ESAudio
