#pragma once

#include <cstdint>
#include <ctime>

namespace Quorvel::Platform {

/// CalendarTime is a moment in calendar terms, with the months counted from 0 and the years from 1900.
struct CalendarTime {
    std::int32_t millisecond;
    std::int32_t second;
    std::int32_t minute;
    std::int32_t hour;
    std::int32_t day;
    std::int32_t month;
    std::int32_t year;
    std::int32_t daylightSaving;
    std::int32_t dayOfYear;
};

/// Both return the present moment, in whole seconds.
CalendarTime localtime();
CalendarTime utctime();
CalendarTime timeFromTm(std::tm const* time, int milliseconds);

/// Returns how many minutes local standard time is behind UTC: positive west of Greenwich.
int getTimezone();
/// Reads the time zone from the environment again.
void tzset();

void sleep(unsigned int milliseconds);

} // namespace Quorvel::Platform
