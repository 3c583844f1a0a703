#pragma once

#include <Quorvel/Types/Timestamp.h>

namespace Quorvel::Types::Factories::TimeStamp {

/// Now in UTC, in whole seconds; 2003-01-01 01:00:00 while the environment variable deterministic_uids is "true".
Timestamp getCurrentDate();

} // namespace Quorvel::Types::Factories::TimeStamp
