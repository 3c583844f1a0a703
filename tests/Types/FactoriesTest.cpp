/*
 * Checks the factories for UUIDs, UMIDs and time stamps, both in the deterministic mode, where
 * results are fixed, and in the normal one, where they depend on clock and network address. Normal
 * results cannot be compared whole, so the tests take single fields out of the bytes and compare
 * them with the clock or the address, allowing for time that passes meanwhile. A
 * DeterministicScope sets the mode for the block it lives in.
 */
#include <Quorvel/ByteCoders/BCDCoder.h>
#include <Quorvel/ByteCoders/Endian.h>
#include <Quorvel/Platform/Environment.h>
#include <Quorvel/Platform/Network.h>
#include <Quorvel/Types/Factories/TimeStamp.h>
#include <Quorvel/Types/Factories/UID.h>
#include <Quorvel/Utils/Calendar.h>
#include <Quorvel/Utils/Dotted.h>
#include <Quorvel/Utils/Test/DeterministicScope.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

#include <chrono>
#include <set>
#include <thread>

using namespace Quorvel;
using namespace Quorvel::Types;
using namespace Quorvel::Types::Factories::UID;
using Factories::TimeStamp::getCurrentDate;
using Tests::failureOf;

namespace {

// Takes plain numbers and casts them, so that cases can also pass values the factories refuse.
UMID32 umid(int materialNumberType, int instanceNumberType = 2, int version = 1, std::uint32_t value = 0)
{
    return generateBasicUMID(MATERIAL_MIXED, static_cast<MaterialNumberType>(materialNumberType),
        static_cast<InstanceNumberType>(instanceNumberType), static_cast<TimeSnapVersion>(version), value);
}

using Utils::dotted;

TEST(UIDFactories, NumberIdentifiersInTheDeterministicMode)
{
    Utils::Test::DeterministicScope const scope;
    // The first byte runs 0, 1, 2 over the three calls, so UUIDs and UMIDs share one counter.
    // Version 2 and material type 0x30, refused in the normal mode, work here.
    EXPECT_EQ(dotted(generateUUID(TIME_SNAP_VERSION_1)), L"00.00.00.00.01.01.01.01.01.01.01.01.01.01.01.01");
    EXPECT_EQ(dotted(umid(0x30)).substr(0, 15), L"01.00.00.00.01.");
    EXPECT_EQ(generateUUID(TIME_SNAP_VERSION_2)[0], 2);
}

TEST(UIDFactories, NeverRepeatATimeBasedUUID)
{
    std::set<std::wstring> times;
    // Sized before the threads start, so the references they hold stay valid, and each thread
    // fills its own vector without a lock.
    std::vector<std::vector<UUID>> made(4);
    std::vector<std::jthread> threads;
    for (auto& uuids : made) {
        threads.emplace_back([&uuids] {
            for (int i = 0; i < 5000; ++i)
                uuids.push_back(generateUUID(TIME_SNAP_VERSION_1));
        });
    }
    // Destroying a jthread joins it; made must not be read before that.
    threads.clear();
    for (auto const& uuids : made) {
        for (UUID const& uuid : uuids)
            times.insert(dotted(uuid).substr(0, 23)); // without the random bytes
    }
    EXPECT_EQ(times.size(), 20'000u);
}

TEST(UIDFactories, LayUUIDsOutAsTheStandardDemands)
{
    using namespace std::chrono;
    UUID const timed = generateUUID(TIME_SNAP_VERSION_1);
    EXPECT_EQ(timed[6] >> 4, 1);
    EXPECT_EQ(timed[8] >> 6, 2);
    EXPECT_TRUE(std::equal(timed.rawBuffer() + 10, timed.rawBuffer() + 16, Platform::Network::macAddress()));
    // The time is a 60-bit count of 100 ns steps since 15 October 1582, stored with its lowest 32
    // bits first, then the middle 16 and the top 12. The upper half of byte 6 is the version and
    // is masked out.
    std::uint64_t const steps = ByteCoders::loadBigEndian<std::uint32_t>(timed.rawBuffer()) |
                                std::uint64_t{ByteCoders::loadBigEndian<std::uint16_t>(timed.rawBuffer() + 4)} << 32 |
                                std::uint64_t{timed[6] & 0x0Fu} << 56 | std::uint64_t{timed[7]} << 48;
    auto const since1582 = sys_days(1970y / 1 / 1) - sys_days(1582y / 10 / 15);
    // 1e7 steps make a second; subtracting the days from 1582 to 1970 gives Unix time.
    auto const made = duration<double>(steps / 1e7) - since1582;
    EXPECT_NEAR(made.count(), duration<double>(system_clock::now().time_since_epoch()).count(), 60);

    EXPECT_EQ(generateUUID(TIME_SNAP_VERSION_4)[6] >> 4, 4);
}

TEST(UIDFactories, LayUMIDsOutAsTheStandardDemands)
{
    UMID32 const made = umid(0x10);
    EXPECT_EQ(dotted(made).substr(0, 38), L"06.0a.2b.34.01.01.01.05.01.01.0d.12.13");
    std::int32_t date = 0;
    // Bytes 20 to 22 hold the day as six BCD digits. A difference of 1 is allowed because midnight
    // may pass between the two calls.
    ByteCoders::decodeBCD(made.rawBuffer() + 20, 6, date);
    EXPECT_NEAR(date, Utils::Calendar::getModifiedJulianDate(), 1);
    EXPECT_EQ(made[23], 0x80 | (Utils::Calendar::getTimeZone() & 0x3F));
    // Bytes 16 to 19 are below 24 * 3600 * 1000, the milliseconds of a day.
    EXPECT_LT(ByteCoders::loadLittleEndian<std::uint32_t>(made.rawBuffer() + 16), 86'400'000u);

    // Instance type 1 drops the lowest byte, 0x78, and stores the other three from low to high in
    // bytes 13 to 15. Type 3 starts with that lowest byte instead.
    EXPECT_EQ(dotted(umid(0x10, 1, 1, 0x12345678)).substr(39, 8), L"56.34.12");
    EXPECT_EQ(umid(0x10, 3, 1, 0x12345678)[13], 0x78);
    // The material number begins at byte 16, so the version in byte 6 of its UUID lands in byte
    // 22.
    EXPECT_EQ(umid(0x20, 2, 4)[22] >> 4, 4);
    EXPECT_EQ(dotted(umid(0x40)).substr(27 * 3, 5), L"ff.ff");
}

TEST(UIDFactories, RefuseWhatTheyCannotMake)
{
    // The calls run while the table is built. An empty text means no failure: type 0x10 contains
    // no UUID, so version 3 does no harm. In the last case both types are wrong, and the instance
    // number is reported first.
    struct {
        std::wstring failure;
        std::wstring expected;
    } const cases[] = {
        {failureOf([] { generateUUID(TIME_SNAP_VERSION_2); }),
            L"NotImplemented: setUUIDTimeSnap:: TIME_SNAP_VERSION_2 not implemented: use TIME_SNAP_VERSION_1"},
        {failureOf([] { umid(0x20, 2, 3); }),
            L"NotImplemented: setUUIDTimeSnap:: TIME_SNAP_VERSION_3 not implemented: use TIME_SNAP_VERSION_1"},
        {failureOf([] { generateUUID(static_cast<TimeSnapVersion>(5)); }),
            L"Assertion: setUUIDTimeSnap:: TIME_SNAP_VERSION_ other not implemented: use TIME_SNAP_VERSION_1"},
        {failureOf([] { umid(0x10, 2, 3); }), L""},
        {failureOf([] { umid(0x30); }),
            L"NotImplemented: setMaterialNumber:: MNMI_MASKED not implemented: use other type"},
        {failureOf([] { umid(0x11); }), L"Assertion: setMaterialNumber:: default not implemented: use other type"},
        {failureOf([] { umid(0x11, 4); }),
            L"Assertion: Not defined. Please use other method for InstanceNumber generation."},
    };
    for (auto const& [failure, expected] : cases)
        EXPECT_EQ(failure, expected);
}

TEST(TimestampFactories, GiveTheDateThatTheModeDemands)
{
    {
        Utils::Test::DeterministicScope const scope;
        EXPECT_TRUE(getCurrentDate() == Timestamp(2003, 1, 1, 1, 0, 0, std::uint16_t{0}));
    }
    // This value does not turn the mode on: the date below has to be the real one.
    Platform::setenv(L"deterministic_uids", L"TRUE");
    std::time_t const now = std::time(nullptr);
    std::tm utc{};
    ::gmtime_r(&now, &utc);
    // tm_year counts from 1900, and a new year may begin between the two readings of the clock.
    EXPECT_NEAR(getCurrentDate().year(), utc.tm_year + 1900, 1);
    EXPECT_EQ(getCurrentDate().milliSecond(), 0);
}

} // namespace
