/*
 * Checks what the platform layer takes from its surroundings: environment variables, time zone,
 * random values and the network address. The tests change the environment of the whole process
 * through Variable, whose objects restore the earlier values in reverse order when they go out of
 * scope.
 */
#include <Quorvel/Platform/Environment.h>
#include <Quorvel/Platform/File.h>
#include <Quorvel/Platform/Network.h>
#include <Quorvel/Platform/Random.h>
#include <Quorvel/Platform/Time.h>

#include <gtest/gtest.h>

#include <cstdlib>
#include <set>

using namespace Quorvel;

namespace {

/// Sets or, with null, removes an environment variable, and puts it back at the end.
class Variable {
public:
    Variable(char const* name, char const* value) : name_(name)
    {
        // The old value is copied, because a later setenv may invalidate the pointer from getenv.
        // The flag keeps a variable that was empty apart from one that was not set.
        if (char const* const before = std::getenv(name))
            before_ = before, wasSet_ = true;
        set(value);
    }
    ~Variable() { set(wasSet_ ? before_.c_str() : nullptr); }

private:
    void set(char const* value) { value ? ::setenv(name_, value, 1) : ::unsetenv(name_); }

    // Just the pointer is kept, so the name has to outlive the object; the tests pass literals.
    char const* name_;
    std::string before_;
    bool wasSet_ = false;
};

TEST(Environment, TemporaryDirectoryIsTheFirstThatIsNamed)
{
    Variable const tmpdir("TMPDIR", nullptr), temp("TEMP", nullptr), tmp("TMP", nullptr);
    EXPECT_EQ(Platform::tempDir(), L"/tmp");
    Variable const second("TEMP", "/b/\xc3\xa9");
    EXPECT_EQ(Platform::tempDir(), L"/b/\u00e9");
    // TMP wins over TEMP, and even an empty value counts as named.
    Variable const first("TMP", "");
    EXPECT_EQ(Platform::tempDir(), L"");
}

TEST(Environment, PlatformNameCanBeSet)
{
    Variable const unset("QUORVEL_PLATFORM_NAME", nullptr);
    std::wstring value = L"kept";
    EXPECT_FALSE(Platform::getenv(L"QUORVEL_PLATFORM_NAME", value));
    EXPECT_EQ(value, L"kept");
    EXPECT_EQ(Platform::setenv(L"QUORVEL_PLATFORM_NAME", L"win32"), 0);
    EXPECT_EQ(Platform::platformName(), L"win32");
    // An empty value is treated like none, so the real name comes back.
    Platform::setenv(L"QUORVEL_PLATFORM_NAME", L"");
    EXPECT_EQ(Platform::platformName(), Platform::realPlatformName());
    EXPECT_EQ(Platform::setenv(L"", L""), -1);
}

TEST(Time, ZoneIsWestOfGreenwichWithoutDaylightSaving)
{
    // Minutes count westwards, so zones east of Greenwich are negative. The second zone has
    // daylight saving from day 0 to day 364, yet still gives 5 * 60 = 300.
    for (auto const& [zone, minutes] : {std::pair("IST-5:30", -330), {"EST5EDT,0,364", 300}, {"NZST-12", -720}}) {
        Variable const variable("TZ", zone);
        Platform::tzset();
        EXPECT_EQ(Platform::getTimezone(), minutes) << zone;
    }
    // The loop's Variable has restored TZ by now, and this makes the library read it again.
    Platform::tzset();
}

TEST(Time, TellsUTCFromLocalTime)
{
    Variable const variable("TZ", "NZST-12");
    Platform::tzset();
    EXPECT_EQ(Platform::utctime().hour, std::time(nullptr) / 3600 % 24);
    // The zone is 12 hours ahead and has no daylight saving: 15 hours UTC is 27 % 24 = 3 there.
    EXPECT_EQ(Platform::localtime().hour, (Platform::utctime().hour + 12) % 24);
}

TEST(Random, BytesDiffer)
{
    std::set<int> values;
    for (int i = 0; i < 1000; ++i)
        values.insert(Platform::rand());
    // If the values are evenly spread bytes, about 251 of the 256 turn up in 1000 draws, so 200
    // leaves a wide margin.
    EXPECT_GT(values.size(), 200u);
}

TEST(Network, AddressStaysTheSame)
{
    std::vector<std::uint8_t> first = Platform::firstMACAddress();
    // Resizing cuts a longer address and fills a shorter or empty one with zeros, so six bytes are
    // compared in each case.
    first.resize(6);
    EXPECT_EQ(std::vector(Platform::Network::macAddress(), Platform::Network::macAddress() + 6), first);
}

} // namespace
