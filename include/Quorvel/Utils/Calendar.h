#pragma once

#include <cstdint>

namespace Quorvel::Utils::Calendar {

/// Returns today's date in UTC as a Modified Julian Date.
std::uint32_t getModifiedJulianDate();

/// Returns the time-zone code (SMPTE ST 309) of the machine's standard time; 0x39 where there is none for it.
std::uint8_t getTimeZone();

} // namespace Quorvel::Utils::Calendar
