/*
 * Checks the day number against the system clock and the time zone code against a table of TZ
 * texts.
 */
#include <Quorvel/Platform/Time.h>
#include <Quorvel/Utils/Calendar.h>

#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>

using namespace Quorvel;

namespace {

TEST(Calendar, CountsTheDays)
{
    // The Modified Julian Date of the day on which time_t starts.
    constexpr int FIRST_OF_JANUARY_1970 = 40587;
    auto const today = [] { return FIRST_OF_JANUARY_1970 + static_cast<std::uint32_t>(std::time(nullptr) / 86'400); };
    // Taken before and after the call, so that midnight in between does no harm.
    auto const before = today();
    auto const date = Utils::Calendar::getModifiedJulianDate();
    EXPECT_TRUE(date == before || date == today());
}

TEST(Calendar, CodesTheTimeZone)
{
    // The texts count positive west of Greenwich.
    std::pair<char const*, int> const zones[] = {{"UTC0", 0x00}, {"UTC5", 0x05}, {"UTC3:30", 0x0D}, {"UTC12", 0x12},
        {"UTC-13", 0x13}, {"UTC-7", 0x19}, {"UTC-1", 0x25}, {"UTC-5:30", 0x3A}, {"UTC-0:30", 0x3F}, {"UTC-12:45", 0x32},
        {"UTC-5:45", 0x39}, {"UTC13", 0x39}};
    for (auto const& [zone, code] : zones) {
        ::setenv("TZ", zone, 1);
        // The C library takes over a changed TZ only here.
        Platform::tzset();
        EXPECT_EQ(Utils::Calendar::getTimeZone(), code) << zone;
    }
    ::unsetenv("TZ");
    Platform::tzset();
}

} // namespace
