#pragma once

#include "PacketStreams.h"

#include <set>

namespace Jobs {

/// Returns the recordings in a transport stream (ISO/IEC 13818-1), which may be live. If `wanted` is not empty, it has
/// the PIDs of the streams to open. Otherwise they are those of the first program with pictures.
Recordings recordingsOfTransportStream(Bytes const& source, std::set<int> const& wanted);

} // namespace Jobs
