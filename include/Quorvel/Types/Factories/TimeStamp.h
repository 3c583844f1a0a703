#pragma once

#include <Quorvel/Types/Timestamp.h>

namespace Quorvel::Types::Factories::TimeStamp {

/// Returns the present time in UTC, in whole seconds. While the environment variable deterministic_uids is "true", it
/// returns 2003-01-01 01:00:00.
Timestamp getCurrentDate();

} // namespace Quorvel::Types::Factories::TimeStamp
