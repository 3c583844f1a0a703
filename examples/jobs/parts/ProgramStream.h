#pragma once

#include "PacketStreams.h"

#include <set>

namespace Jobs {

/// Returns the recordings in a program stream (ISO/IEC 13818-1 or 11172-1), which is read once for each of its streams.
/// If `wanted` is not empty, it has the ids of the streams to open.
Recordings recordingsOfProgramStream(Opener const& open, std::set<int> const& wanted);

} // namespace Jobs
