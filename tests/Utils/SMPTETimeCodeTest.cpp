/*
 * Tests time codes as a frame count, as clock fields and as text, and the ways between them. The
 * tables cover drop frame, the field phase of high frame rates and counts outside a day. Other
 * tests change fields, compare codes and check that refused input raises an exception with a
 * telling text or leaves the object as it was.
 */
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/Utils/SMPTETimeCode.h>
#include <Support/Failure.h>

#include <gtest/gtest.h>

#include <limits>

using namespace Quorvel;
using Tests::failureOf;
using Utils::TimeCode;
using Utils::TimeCodeExtended;

namespace {

// Has no positive counterpart in long long, so code that merely negates a count would overflow.
constexpr long long MIN = std::numeric_limits<long long>::min();

TEST(TimeCode, ShowsTheTimeOfACount)
{
    // Drop frame skips the numbers 00 and 01 in each minute but every tenth, so ten minutes have
    // 18'000 - 9 * 2 = 17'982 frames and a day has 144 times that, 2'589'408. At 50 and 60 two
    // counts share one frame number, and the digit behind the point tells them apart.
    struct {
        unsigned char rate;
        long long count;
        bool dropFrame;
        wchar_t const* text;
    } const cases[] = {
        {25, -1, false, L"23:59:59:24"},
        {25, 2'160'000, false, L"00:00:00:00"},
        {25, MIN, false, L"23:22:47:17"},
        {30, 1'799, true, L"00:00:59:29 (DF)"},
        {30, 1'800, true, L"00:01:00:02 (DF)"},
        {30, 17'981, true, L"00:09:59:29 (DF)"},
        {30, 17'982, true, L"00:10:00:00 (DF)"},
        {30, 107'892, true, L"01:00:00:00 (DF)"},
        {30, 2'589'408, true, L"00:00:00:00 (DF)"},
        {50, 1, false, L"00:00:00:00.1"},
        {60, 3'599, true, L"00:00:59:29.1 (DF)"},
        {60, 3'600, true, L"00:01:00:02.0 (DF)"},
        {60, -1, true, L"23:59:59:29.1 (DF)"},
    };
    for (auto const& [rate, count, dropFrame, text] : cases)
        EXPECT_EQ(TimeCode(rate, count, dropFrame).toString(true, true), text) << count;
}

TEST(TimeCode, FieldsAndCountStandForEachOther)
{
    for (unsigned char const rate : {30, 60})
        for (long long count = 0; count < 3600 * rate; ++count) {
            TimeCode const shown(rate, count, true);
            TimeCode const built(
                rate, shown.hours(), shown.minutes(), shown.seconds(), shown.frames(), true, shown.fieldPhase());
            ASSERT_EQ(built.toFrameCounter(), count);
        }
}

TEST(TimeCode, FoldsTheCounterIntoANominalDay)
{
    EXPECT_EQ((TimeCode(25, 0, false) - 1).toFrameCounter(), -1);
    // A whole drop frame day, but still below the nominal 30 * 86'400 = 2'592'000 at which the
    // counter folds.
    EXPECT_EQ(TimeCode(30, 2'589'408, true).toFrameCounter(), 2'589'408);
    TimeCode nextDay(25, 2'160'000, false);
    EXPECT_EQ(nextDay.toFrameCounter(), 0);
    // The full count is still known after folding, so the switch works on an existing object.
    nextDay.maintainDayOverflowInFrameCounter(true);
    EXPECT_EQ(nextDay.toFrameCounter(), 2'160'000);
    EXPECT_EQ((TimeCode() + 7).toFrameCounter(), 7);
}

TEST(TimeCode, CountsOnFromChangedFields)
{
    TimeCode timeCode(30, 0, 1, 0, 5, false, false);
    timeCode.hours(10);
    EXPECT_EQ(timeCode++.toString(false, false), L"10:01:00:05");
    EXPECT_EQ(timeCode.toString(false, false), L"10:01:00:06");
    timeCode.dropFrame(true);
    // Number 01 does not exist at the start of minute 1. The refused change leaves frame 06 in
    // place, from which the next line counts on.
    EXPECT_THROW(timeCode.frames(1), Exceptions::InvalidValue);
    EXPECT_EQ((++timeCode).toString(true, false), L"10:01:00:07 (DF)");
    EXPECT_EQ((timeCode -= MIN) += MIN, TimeCode(30, 10, 1, 0, 7, true, false));
}

TEST(TimeCode, RefusesFieldsThatStandForNoFrame)
{
    // Each message names the value in question, and the text in front of the first colon is the
    // exception class.
    EXPECT_EQ(failureOf([] { TimeCode(0); }), L"InvalidValue: frameRate_ > 0: Invalid frameRate.");
    EXPECT_EQ(failureOf([] { TimeCode(25, 0, 0, 0, 25, false, false); }),
        L"InvalidValue: Invalid value of 00:00:00:25 for 25 fps timecode");
    EXPECT_EQ(failureOf([] { TimeCode(50, 24, 0, 0, 0, false, false); }),
        L"InvalidValue: Invalid value of 24:00:00:00 for 50 fps timecode");
    EXPECT_EQ(failureOf([] { TimeCode(30, 0, 1, 0, 0, true, false); }),
        L"InvalidValue: Invalid value of 00:01:00:00 for 30 fps drop frame timecode");
    EXPECT_EQ(failureOf([] { TimeCode(25, 0, 0, 0, 0, true, false); }),
        L"InvalidValue: Drop frame only allowed in 30 or 60 fps timecode and not for 25 fps timecode.");
    EXPECT_EQ(failureOf([] { TimeCode(30, 1, 0, 0, 0, false, true); }),
        L"InvalidValue: this -> multiplexFactor () != 1: Field Phase value is only supported for frame rate of 48, 50 "
        L"or 60.");
}

TEST(TimeCode, ReadsText)
{
    TimeCode timeCode;
    // Text with too few parts returns false, while complete text with impossible values throws.
    EXPECT_FALSE(timeCode.setFromString(L"12:34:56", 25, false));
    EXPECT_FALSE(timeCode.isDefined());
    EXPECT_TRUE(timeCode.setFromString(L"1: 2:3x:4", 25, false));
    EXPECT_EQ(timeCode, TimeCode(25, 1, 2, 3, 4, false, false));
    EXPECT_TRUE(timeCode.setFromString(L"10:00:00:12.1 (DF)", 60, false));
    // The phase in the text is not taken over, so .1 comes back as .0.
    EXPECT_EQ(timeCode.toString(true, true), L"10:00:00:12.0 (DF)");

    for (auto const text : {L"10:00:00:00 (DF)", L"256:00:00:00", L"-1:00:00:00", L"99999999999999999999:0:0:0"})
        EXPECT_THROW(timeCode.setFromString(text, 25, false), Exceptions::InvalidValue);
    // Still the rate of the last success, as the refused texts changed nothing.
    EXPECT_EQ(timeCode.frameRate(), 60);
}

TEST(TimeCode, Compares)
{
    EXPECT_EQ(TimeCode(), TimeCode());
    EXPECT_NE(TimeCode(), TimeCode(25));
    // Equality goes by the clock time, since the counts differ: 900'000 at 25 and 1'080'000 at 30.
    EXPECT_EQ(TimeCode(25, 10, 0, 0, 0, false, false), TimeCode(30, 10, 0, 0, 0, false, false));
    EXPECT_LT(TimeCode(25, 9, 59, 0, 0, false, false), TimeCode(30, 10, 0, 0, 0, false, false));

    TimeCodeExtended const extended(50, 1, false, {0, 1}, true, false);
    // The phase follows from the count: at 50 the count 1 is the second half of frame 0.
    EXPECT_TRUE(extended.fieldPhase());
    EXPECT_NE(extended, TimeCodeExtended(50, 1, false, {0, 1}, false, false));
    EXPECT_NE(extended, TimeCodeExtended(50, 1, false, {1, 1}, true, false));
    EXPECT_NE(extended, TimeCodeExtended(50, 0, false, {0, 1}, true, false));
}

} // namespace
