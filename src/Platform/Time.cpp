#include <Quorvel/Platform/Time.h>

#include <chrono>
#include <thread>

namespace Quorvel::Platform {

CalendarTime localtime()
{
    std::time_t const now = std::time(nullptr);
    std::tm time{};
    ::localtime_r(&now, &time);
    return timeFromTm(&time, 0);
}

CalendarTime utctime()
{
    std::time_t const now = std::time(nullptr);
    std::tm time{};
    ::gmtime_r(&now, &time);
    return timeFromTm(&time, 0);
}

CalendarTime timeFromTm(std::tm const* time, int milliseconds)
{
    return {milliseconds, time->tm_sec, time->tm_min, time->tm_hour, time->tm_mday, time->tm_mon, time->tm_year,
        time->tm_isdst, time->tm_yday};
}

int getTimezone()
{
    std::time_t const now = std::time(nullptr);
    std::tm utc{};
    ::gmtime_r(&now, &utc);
    utc.tm_isdst = 0;
    std::time_t const utcTakenAsLocal = std::mktime(&utc);
    return static_cast<int>((now - utcTakenAsLocal) / -60);
}

void tzset() { ::tzset(); }

void sleep(unsigned int milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); }

} // namespace Quorvel::Platform
