/*
 * Computes the modified Julian date of the current UTC day and the code of the local time zone.
 */
#include <Quorvel/Utils/Calendar.h>

#include <Quorvel/Platform/Time.h>

namespace Quorvel::Utils::Calendar {

namespace {

/// Consecutive codes, each one hour further west than the one before.
struct TimeZones {
    std::uint8_t firstCode;
    int minutesWest;
    int count;
};

// The rows are searched in order, and the count limits how many whole hours past minutesWest a row
// covers.
constexpr TimeZones TIME_ZONES[] = {
    {0x00, 0, 10},
    {0x0A, 30, 6},
    {0x10, 10 * 60, 3},
    {0x13, -13 * 60, 7},
    {0x1A, 6 * 60 + 30, 6},
    {0x20, -6 * 60, 6},
    {0x2A, -11 * 60 - 30, 6},
    {0x32, -12 * 60 - 45, 1},
    {0x3A, -5 * 60 - 30, 6},
};
constexpr std::uint8_t OTHER_TIME_ZONE = 0x39;

} // namespace

std::uint32_t getModifiedJulianDate()
{
    constexpr int FIRST_OF_JANUARY_1901 = 15385;
    auto const now = Platform::utctime();
    int const years = now.year - 1;
    // Takes now.year as years since 1900 and dayOfYear as starting at 0. Each four years from 1901
    // have 1461 days. For 1 January 2000, years is 99: 15385 + 24 * 1461 + 3 * 365 = 51544.
    return static_cast<std::uint32_t>(FIRST_OF_JANUARY_1901 + 1461 * (years / 4) + 365 * (years % 4) + now.dayOfYear);
}

std::uint8_t getTimeZone()
{
    int const minutesWest = Platform::getTimezone();
    for (auto const& zones : TIME_ZONES) {
        // One hour east is -60: the row starting at -360 gives distance 300 and code 0x20 + 5 =
        // 0x25.
        int const distance = minutesWest - zones.minutesWest;
        if (distance >= 0 && distance % 60 == 0 && distance / 60 < zones.count)
            return static_cast<std::uint8_t>(zones.firstCode + distance / 60);
    }
    return OTHER_TIME_ZONE;
}

} // namespace Quorvel::Utils::Calendar
