#pragma once

#include <Quorvel/Platform/Time.h>

namespace Quorvel::DataIO {

/// Gives a source that grows the time to do so, between two attempts to read it.
inline void waitForBytes() { Platform::sleep(10); }

} // namespace Quorvel::DataIO
