/*
 * Converts between a running frame count and a time of day in hours, minutes, seconds and frames,
 * with support for drop frame. The state holds both forms: construction from fields derives the
 * count, and construction from a count derives the fields. Arithmetic moves the count and then
 * recomputes the fields. The count may run past a day or below zero, while the fields wrap around
 * at midnight.
 */
#include <Quorvel/Utils/SMPTETimeCode.h>

#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Templates/SafeCast.h>
#include <Quorvel/Utils/TwoDigits.h>

#include <cwchar>
#include <tuple>

namespace Quorvel::Utils {

namespace {

constexpr int SECONDS_IN_A_DAY = 86'400;

/// How many frames one value of the frames field stands for.
int multiplexFactor(int frameRate) { return frameRate == 48 || frameRate == 50 || frameRate == 60 ? 2 : 1; }

/// The frames that drop frame leaves out at the start of every minute but each tenth.
int droppedInAMinute(int frameRate) { return 2 * multiplexFactor(frameRate); }

// The order of the tuple, from hours down to frames, is what makes its comparison chronological.
auto timeOf(TimeCode const& timeCode)
{
    return std::tuple(timeCode.hours(), timeCode.minutes(), timeCode.seconds(), timeCode.frames());
}

} // namespace

// Must come before the conversions, which divide by values derived from the frame rate.
void TimeCode::State::checkRate() const
{
    QUORVEL_ENFORCE(InvalidValue, frameRate > 0, "frameRate_ > 0", "Invalid frameRate.");
    if (dropFrame && frameRate != 30 && frameRate != 60)
        QUORVEL_THROW(InvalidValue, L"Drop frame only allowed in 30 or 60 fps timecode and not for " +
                                        std::to_wstring(frameRate) + L" fps timecode.");
}

void TimeCode::State::checkFields() const
{
    int const factor = multiplexFactor(frameRate);
    QUORVEL_ENFORCE(InvalidValue, !fieldPhase || factor != 1, "this -> multiplexFactor () != 1",
        "Field Phase value is only supported for frame rate of 48, 50 or 60.");
    // At 48, 50 and 60 fps the frames field counts pairs, so at 60 fps it runs from 0 to 29 and
    // the field phase tells the two frames of a pair apart.
    if (hours >= 24 || minutes >= 60 || seconds >= 60 || frames >= frameRate / factor)
        QUORVEL_THROW(
            InvalidValue, L"Invalid value of " + text() + L" for " + std::to_wstring(frameRate) + L" fps timecode");
    // Drop frame skips the labels 00 and 01 at the start of a minute, except in minutes 0, 10, 20
    // and so on. The limit is 2 at 60 fps too, as the field counts pairs.
    if (dropFrame && seconds == 0 && minutes % 10 != 0 && frames < 2)
        QUORVEL_THROW(InvalidValue,
            L"Invalid value of " + text() + L" for " + std::to_wstring(frameRate) + L" fps drop frame timecode");
}

void TimeCode::State::countFromFields()
{
    checkRate();
    checkFields();
    int const minutesOfDay = hours * 60 + minutes;
    // At 50 fps, frames 1 with the field phase set adds 2 * 1 + 1 = 3.
    frameCount = frameRate * (minutesOfDay * 60 + seconds) + multiplexFactor(frameRate) * frames + fieldPhase;
    // Takes off the skipped labels of the minutes passed so far, without the tenth ones.
    // 00:01:00:02 at 30 fps is label number 1802 and becomes count 1800.
    if (dropFrame)
        frameCount -= droppedInAMinute(frameRate) * (minutesOfDay - minutesOfDay / 10);
}

// The reverse of countFromFields(). For drop frame it adds the skipped labels back, and then
// splits the number as if none were missing. frameCount itself stays as it is.
void TimeCode::State::fieldsFromCount()
{
    int const dropped = dropFrame ? droppedInAMinute(frameRate) : 0;
    // Nine of ten minutes drop labels: at 30 fps, 18000 - 18 = 17982 frames.
    int const framesInTenMinutes = frameRate * 600 - 9 * dropped;
    int const framesInADay = framesInTenMinutes * 144;
    auto frame = static_cast<int>(frameCount % framesInADay);
    // The remainder of a negative count is negative. Adding a day turns count -1 into the last
    // frame before midnight.
    if (frame < 0)
        frame += framesInADay;
    if (dropFrame) {
        int const inTenMinutes = frame % framesInTenMinutes;
        // The first minute of the ten is complete, and subtracting dropped makes up for its extra
        // length. At 30 fps, count 1799 gives 1797 / 1798 = 0 and stays 00:00:59:29, while count
        // 1800 gives 1 and becomes 00:01:00:02.
        int const minutesWithDrop = inTenMinutes < dropped ? 0 : (inTenMinutes - dropped) / (frameRate * 60 - dropped);
        frame += dropped * (frame / framesInTenMinutes * 9 + minutesWithDrop);
    }

    int const second = frame / frameRate;
    int const frameOfSecond = frame % frameRate;
    hours = static_cast<std::uint8_t>(second / 3600);
    minutes = static_cast<std::uint8_t>(second / 60 % 60);
    seconds = static_cast<std::uint8_t>(second % 60);
    frames = static_cast<std::uint8_t>(frameOfSecond / multiplexFactor(frameRate));
    fieldPhase = frameOfSecond % multiplexFactor(frameRate) != 0;
}

void TimeCode::State::advance(long long frames)
{
    // Counts may come from a file, so they wrap.
    frameCount = static_cast<long long>(static_cast<unsigned long long>(frameCount) + frames);
    // Without a frame rate there is nothing to divide by, so the count alone moves.
    if (frameRate != 0)
        fieldsFromCount();
}

std::wstring TimeCode::State::text() const
{
    return twoDigits(hours) + L':' + twoDigits(minutes) + L':' + twoDigits(seconds) + L':' + twoDigits(frames);
}

TimeCode::TimeCode(unsigned char frameRate) : TimeCode(frameRate, 0, false) {}

TimeCode::TimeCode(unsigned char frameRate, unsigned char hours, unsigned char minutes, unsigned char seconds,
    unsigned char frames, bool dropFrame, bool fieldPhase)
    : state_{frameRate, hours, minutes, seconds, frames, dropFrame, fieldPhase}
{
    // Throws on an invalid rate or field, so no time code is constructed from such values.
    state_.countFromFields();
}

TimeCode::TimeCode(unsigned char frameRate, long long frameCount, bool dropFrame)
    : state_{.frameRate = frameRate, .dropFrame = dropFrame, .frameCount = frameCount}
{
    // Has to run first, because fieldsFromCount() divides by the frame rate.
    state_.checkRate();
    state_.fieldsFromCount();
}

TimeCode::~TimeCode() = default;

long long TimeCode::toFrameCounter() const
{
    if (state_.maintainDayOverflow || !isDefined())
        return state_.frameCount;
    return state_.frameCount % (frameRate() * SECONDS_IN_A_DAY);
}

// Changes state_ even though the object is const, so a const reference does not guarantee a
// constant value.
TimeCode TimeCode::operator++(int) const
{
    TimeCode const previous = *this;
    state_.advance(1);
    return previous;
}

TimeCode& TimeCode::operator+=(long long frames)
{
    state_.advance(frames);
    return *this;
}

TimeCode& TimeCode::operator-=(long long frames)
{
    // Negated as unsigned, because the smallest long long has no positive counterpart.
    return *this += static_cast<long long>(0 - static_cast<unsigned long long>(frames));
}

TimeCode TimeCode::operator+(long long frames) const { return TimeCode(*this) += frames; }
TimeCode TimeCode::operator-(long long frames) const { return TimeCode(*this) -= frames; }

std::wstring TimeCode::toString(bool showDropFrame, bool showFieldPhase) const
{
    if (!isDefined())
        return L"--:--:--:--";
    std::wstring text = state_.text();
    // The phase goes in front of the drop frame mark, and setFromString() looks for the mark in
    // that order.
    if (showFieldPhase && multiplexFactor(frameRate()) == 2)
        text += fieldPhase() ? L".1" : L".0";
    if (showDropFrame && dropFrame())
        text += L" (DF)";
    return text;
}

// Returns false when there are fewer than three colons, but throws when a number or the frame rate
// is invalid. In both cases the old state stays.
bool TimeCode::setFromString(std::wstring const& text, unsigned char frameRate, bool dropFrame) const
{
    long numbers[4];
    std::size_t position = 0;
    for (int i = 0; i < 4; ++i) {
        // find() returns npos when there is no colon, and npos + 1 wraps around to 0.
        if (i > 0 && (position = text.find(L':', position) + 1) == 0)
            return false;
        numbers[i] = std::wcstol(text.c_str() + position, nullptr, 10);
    }
    std::size_t const point = text.find(L'.', position);
    // The mark in the text can switch drop frame on, but its absence does not overrule the
    // argument.
    bool const marked = text.find(L" (DF)", point == std::wstring::npos ? position : point) != std::wstring::npos;

    // Negative numbers and those above 255 throw here instead of being cut down to a valid field.
    auto const field = [&](int i) { return Templates::safeCast<std::uint8_t, Exceptions::InvalidValue>(numbers[i]); };
    // Builds a complete time code first, so its checks are done before state_ is replaced.
    state_ = TimeCode(frameRate, field(0), field(1), field(2), field(3), dropFrame || marked, false).state_;
    return true;
}

bool operator==(TimeCode const& a, TimeCode const& b)
{
    // Compares the displayed time and not the count, so 01:00:00:00 at 25 fps equals 01:00:00:00
    // at 30 fps.
    return a.isDefined() == b.isDefined() && timeOf(a) == timeOf(b) && a.dropFrame() == b.dropFrame();
}

bool operator<(TimeCode const& a, TimeCode const& b) { return timeOf(a) < timeOf(b); }

bool operator==(TimeCodeExtended const& a, TimeCodeExtended const& b)
{
    // The casts select the comparison for the base class; without them this operator would call
    // itself.
    return static_cast<TimeCode const&>(a) == static_cast<TimeCode const&>(b) && a.fieldPhase() == b.fieldPhase() &&
           a.binaryGroups() == b.binaryGroups() && a.colorFrame() == b.colorFrame();
}

} // namespace Quorvel::Utils
