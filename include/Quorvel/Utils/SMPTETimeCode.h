#pragma once

#include <Quorvel/Utils/ClassAllocation.h>

#include <array>
#include <cstdint>
#include <string>

namespace Quorvel::Utils {

/// TimeCode is a SMPTE 12M time code: a count of frames and the hours, minutes, seconds and frames that stand for it.
///
/// At 48, 50 and 60 frames per second the frames field counts pairs of frames, and the field phase is set for the
/// second one of a pair. Drop frame exists at 30 and 60 frames per second. Fields that stand for no frame throw
/// InvalidValue and leave the time code as it was.
class TimeCode {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// Makes the undefined time code, which stands where there is none. Its frame rate is 0.
    TimeCode() = default;
    explicit TimeCode(unsigned char frameRate);
    TimeCode(unsigned char frameRate, unsigned char hours, unsigned char minutes, unsigned char seconds,
        unsigned char frames, bool dropFrame, bool fieldPhase);
    /// The count may be negative or exceed one day; the fields then show the time on that other day.
    TimeCode(unsigned char frameRate, long long frameCount, bool dropFrame);
    virtual ~TimeCode();

    bool isDefined() const { return state_.frameRate != 0; }
    unsigned char frameRate() const { return state_.frameRate; }
    unsigned char hours() const { return state_.hours; }
    unsigned char minutes() const { return state_.minutes; }
    unsigned char seconds() const { return state_.seconds; }
    unsigned char frames() const { return state_.frames; }
    bool dropFrame() const { return state_.dropFrame; }
    bool fieldPhase() const { return state_.fieldPhase; }
    bool maintainDayOverflowInFrameCounter() const { return state_.maintainDayOverflow; }

    void hours(unsigned char hours) { change(&State::hours, hours); }
    void minutes(unsigned char minutes) { change(&State::minutes, minutes); }
    void seconds(unsigned char seconds) { change(&State::seconds, seconds); }
    void frames(unsigned char frames) { change(&State::frames, frames); }
    void dropFrame(bool dropFrame) { change(&State::dropFrame, dropFrame); }
    void fieldPhase(bool fieldPhase) { change(&State::fieldPhase, fieldPhase); }
    void maintainDayOverflowInFrameCounter(bool maintain) { state_.maintainDayOverflow = maintain; }

    /// Returns the count of frames; unless the day overflow is maintained, what remains of it after whole days of
    /// 86,400 seconds at the frame rate (with drop frame too), with the sign of the count.
    long long toFrameCounter() const;

    TimeCode& operator++() { return *this += 1; }
    /// Advances this time code, although it is const, and returns what it was.
    TimeCode operator++(int) const;
    TimeCode& operator+=(long long frames);
    TimeCode& operator-=(long long frames);
    TimeCode operator+(long long frames) const;
    TimeCode operator-(long long frames) const;

    /// Returns a text such as "10:00:00:12", then ".0" or ".1" for the field phase where the frame rate has one, then "
    /// (DF)" for drop frame.
    std::wstring toString(bool showDropFrame, bool showFieldPhase) const;
    /// Reads what toString writes, but for the field phase, which becomes false. Sets this time code, although it is
    /// const, and returns true; a text without three colons changes nothing and returns false.
    bool setFromString(std::wstring const& text, unsigned char frameRate, bool dropFrame) const;

private:
    struct State {
        std::uint8_t frameRate = 0;
        std::uint8_t hours = 0;
        std::uint8_t minutes = 0;
        std::uint8_t seconds = 0;
        std::uint8_t frames = 0;
        bool dropFrame = false;
        bool fieldPhase = false;
        bool maintainDayOverflow = false;
        long long frameCount = 0;

        void checkRate() const;
        void checkFields() const;
        void countFromFields();
        void fieldsFromCount();
        void advance(long long frames);
        std::wstring text() const;
    };

    template <typename Field>
    void change(Field State::*field, Field value)
    {
        State changed = state_;
        changed.*field = value;
        changed.countFromFields();
        state_ = changed;
    }

    mutable State state_;
};

/// Compares the fields and the drop-frame flag, not the frame rate, field phase or count.
bool operator==(TimeCode const& a, TimeCode const& b);
/// Compares hours, minutes, seconds and frames.
bool operator<(TimeCode const& a, TimeCode const& b);

/// TimeCodeExtended is a time code with the user bits and the colour-frame flag of SMPTE 12M.
class TimeCodeExtended : public TimeCode {
public:
    /// BinaryGroups holds the binary group flags 0, 1 and 2 (each 0 or 1), then the binary groups 1 to 8 (4 bits each).
    using BinaryGroups = std::array<std::uint8_t, 11>;

    TimeCodeExtended() = default;
    explicit TimeCodeExtended(unsigned char frameRate) : TimeCode(frameRate) {}
    TimeCodeExtended(unsigned char frameRate, unsigned char hours, unsigned char minutes, unsigned char seconds,
        unsigned char frames, bool dropFrame, BinaryGroups const& binaryGroups, bool colorFrame, bool fieldPhase)
        : TimeCode(frameRate, hours, minutes, seconds, frames, dropFrame, fieldPhase),
          binaryGroups_(binaryGroups),
          colorFrame_(colorFrame)
    {
    }
    /// The field phase follows from the count.
    TimeCodeExtended(unsigned char frameRate, long long frameCount, bool dropFrame, BinaryGroups const& binaryGroups,
        bool colorFrame, bool /*fieldPhase*/)
        : TimeCode(frameRate, frameCount, dropFrame),
          binaryGroups_(binaryGroups),
          colorFrame_(colorFrame)
    {
    }

    BinaryGroups const& binaryGroups() const { return binaryGroups_; }
    void binaryGroups(BinaryGroups const& binaryGroups) { binaryGroups_ = binaryGroups; }
    bool colorFrame() const { return colorFrame_; }
    void colorFrame(bool colorFrame) { colorFrame_ = colorFrame; }

private:
    BinaryGroups binaryGroups_{};
    bool colorFrame_ = false;
};

/// Compares the field phase, the binary groups and the colour frame too.
bool operator==(TimeCodeExtended const& a, TimeCodeExtended const& b);

} // namespace Quorvel::Utils
