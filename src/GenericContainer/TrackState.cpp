#include "TrackState.h"

#include <Quorvel/GenericContainer/NullEssenceProvider.h>
#include <Quorvel/GenericContainer/SystemGenerator.h>
#include <Quorvel/Templates/Fractions.h>

#include <algorithm>
#include <limits>
#include <utility>

namespace Quorvel::GenericContainer {

namespace {

// A unit that misses a boundary by a hundredth of a package counts as on it, as sound at 29.97 Hz needs.
constexpr TrackState::Time TOLERANCE(1, 100);
constexpr TrackState::Time PACKAGE_END(1);
constexpr TrackState::Time JUST_BEFORE_END = PACKAGE_END - TOLERANCE;
constexpr TrackState::Time JUST_BEHIND_END = PACKAGE_END + TOLERANCE;

} // namespace

TrackState::TrackState(
    AnalyzerEntry const& entry, Templates::Rational<int> const& packageRate, long long origin, std::uint64_t place)
    : entry_(entry),
      nullEssence_(dynamic_cast<NullEssenceProvider*>(entry.analyzer.get())),
      isGenerated_(dynamic_cast<SystemGenerator*>(entry.analyzer.get()) != nullptr),
      packageRate_(packageRate),
      origin_(origin),
      place_(place),
      fillersToCome_(origin),
      position_(entry.temporalOffset * widened(packageRate))
{
}

void TrackState::startPackage(long long package)
{
    unit_ = {};
    unitStart_ = position_;
    if (endPackage_)
        return;
    while (position_ < PACKAGE_END && tryReadAheadIfNotYet() && (!started_ || isDue(position_)) && !isRestWithoutRoom())
        popReadAhead();
    if (!unit_.valid && !readAhead_.valid && position_ <= TOLERANCE)
        endPackage_ = package;
}

/// Tells whether the unit that was read ahead belongs to the package, if it begins at that time within it. A unit that
/// begins late in the package and ends behind it waits for the next one.
bool TrackState::isDue(Time const& start) const
{
    return start <= TOLERANCE || (start < PACKAGE_END && start + readAheadLength_ <= PACKAGE_END);
}

/// Tells whether the unit that was read ahead is the last one and finds no room in the element's place, behind what has
/// been taken. A short one can be due there, if the essence does not start together with a package.
bool TrackState::isRestWithoutRoom() const
{
    if (!unit_.valid || place_ == 0)
        return false;
    std::uint64_t const valueSize = unit_.data.size() + readAhead_.data.size();
    std::uint64_t const size = KEY_SIZE + berSizeFor(valueSize, entry_.analyzer->desiredBERSize()) + valueSize;
    bool const fits = size <= place_ && KLV::canBeFilled(place_ - size, entry_.entryKLLength);
    return !fits && entry_.analyzer->done();
}

bool TrackState::endsWithThisPackage() const { return position_ <= JUST_BEHIND_END && doneReading(); }

EditUnit const* TrackState::overhangingUnit(bool onlyIfLast)
{
    bool const overhangs = position_ < JUST_BEFORE_END && tryReadAheadIfNotYet();
    return overhangs && (!onlyIfLast || entry_.analyzer->done()) ? &readAhead_ : nullptr;
}

void TrackState::takeFillerUnit()
{
    createFillerEditUnit();
    measureReadAhead();
    popReadAhead();
}

std::optional<int> TrackState::distanceToNextB()
{
    if (endPackage_ || !tryReadAheadIfNotYet() || (readAhead_.index.flags & IndexFlags::BACKWARD_PREDICTION) == 0)
        return std::nullopt;
    int distance = 1;
    while (distance < std::numeric_limits<signed char>::max() && !isDue(position_ - distance))
        ++distance;
    return distance;
}

long long TrackState::clipEditUnits() const
{
    // A unit that begins early covers fewer edit units of the clip.
    long long const whole =
        truncated(widened(unit_.duration) * widened(packageRate_) + TOLERANCE) + truncated(unitStart());
    // No later unit will count the edit unit in which the last one ends. A reader finds the end of constant-size
    // essence by its duration, so there even the smallest rest counts.
    long long const reached = roundedUp(entry_.entryByteCount != 0 ? position_ : position_ - TOLERANCE);
    return std::max({1LL, whole, doneReading() ? reached : 0});
}

void TrackState::finalize(long long package)
{
    if (!endPackage_)
        endPackage_ = package;
    entry_.analyzer->finalize();
}

bool TrackState::tryReadAheadIfNotYet()
{
    if (readAhead_.valid)
        return true;
    if (fillersToCome_ > 0) {
        --fillersToCome_;
        createFillerEditUnit();
    } else if (!entry_.analyzer->nextEditUnit(readAhead_)) {
        readAhead_ = {};
        return false;
    }
    readAhead_.valid = true;
    measureReadAhead();
    return true;
}

void TrackState::createFillerEditUnit()
{
    if (nullEssence_)
        nullEssence_->nullEssence(readAhead_);
    readAhead_.duration = periodOf(packageRate_);
    readAhead_.valid = true;
}

void TrackState::measureReadAhead()
{
    if (readAhead_.duration == measuredDuration_)
        return;
    // With such a duration the container would never end.
    if (readAhead_.duration.numerator() < 0 || readAhead_.duration.denominator() == 0)
        QUORVEL_THROW(InvalidValue, "An analyzer has produced an edit unit of negative or infinite duration.");
    readAheadLength_ = widened(readAhead_.duration) * widened(packageRate_);
    measuredDuration_ = readAhead_.duration;
}

void TrackState::popReadAhead()
{
    position_ = position_ + readAheadLength_;
    started_ |= readAheadLength_.numerator() != 0;
    if (unit_.valid) {
        unit_.data.push_back(readAhead_.data);
        unit_.duration = unit_.duration + readAhead_.duration;
    } else {
        unit_ = std::move(readAhead_);
    }
    readAhead_ = {};
}

} // namespace Quorvel::GenericContainer
