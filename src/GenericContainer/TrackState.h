#pragma once

#include "ContainerData.h"

#include <optional>

namespace Quorvel::GenericContainer {

class NullEssenceProvider;

/// Reads the edit units of one element, and decides by their exact times which content package each belongs to.
///
/// Times are counted in content packages, from the start of the current one. So they stay small however long the
/// essence is, and the package always reaches from 0 to 1.
class TrackState {
public:
    using Time = Templates::Rational<long long>;

    /// The entry must outlive this object. The essence follows `origin` filler units, of one content package each. The
    /// element has `place` bytes in every package, or as many as it needs if that is 0.
    TrackState(
        AnalyzerEntry const& entry, Templates::Rational<int> const& packageRate, long long origin, std::uint64_t place);

    AnalyzerEntry const& entry() const { return entry_; }
    long long origin() const { return origin_; }
    /// Returns the number of the first content package that had none of the essence, once there has been one.
    std::optional<long long> endPackage() const { return endPackage_; }
    /// Tells whether all edit units have been taken. That is never so for a system generator, which makes an item
    /// whenever it is asked, and whose `done` only says that the host has queued nothing so far.
    bool doneReading() const { return endPackage_ || (!readAhead_.valid && !isGenerated_ && entry_.analyzer->done()); }

    /// Joins the edit units that belong to the content package of that number into `unit()`.
    void startPackage(long long package);
    /// Tells whether all edit units have been taken, and do not reach into the next package.
    bool endsWithThisPackage() const;
    /// Returns the edit unit that begins in this package but was left for the next one, or null. With `onlyIfLast` it
    /// does so only when the essence has no further unit.
    EditUnit const* overhangingUnit(bool onlyIfLast);
    /// Takes that edit unit into this package after all.
    void takeOverhangingUnit() { popReadAhead(); }
    /// Makes `unit()` a filler unit, for a package behind the end of the essence.
    void takeFillerUnit();
    /// Returns what was taken for this package. It is not valid when that was nothing.
    EditUnit& unit() { return unit_; }
    /// Returns the time at which that unit begins, or 0 without one.
    Time unitStart() const { return unit_.valid ? unitStart_ : 0; }
    /// If the next edit unit is a B picture, returns how many content packages later it will be stored.
    std::optional<int> distanceToNextB();
    /// Returns how many edit units of a clip `unit()` takes, which is at least one.
    long long clipEditUnits() const;
    /// Moves on by that many content packages.
    void advance(long long packages) { position_ = position_ - packages; }

    /// Ends the essence with that package, unless it has ended before, and finalizes the analyzer.
    void finalize(long long package);

private:
    bool tryReadAheadIfNotYet();
    void createFillerEditUnit();
    void measureReadAhead();
    bool isDue(Time const& start) const;
    bool isRestWithoutRoom() const;
    void popReadAhead();

    AnalyzerEntry const& entry_;
    NullEssenceProvider* nullEssence_;
    bool isGenerated_;
    Templates::Rational<int> packageRate_;
    long long origin_;
    std::uint64_t place_;
    long long fillersToCome_;
    std::optional<long long> endPackage_;

    Time position_; // The next edit unit begins here.
    bool started_ = false;
    EditUnit unit_;
    Time unitStart_;

    EditUnit readAhead_;
    Time readAheadLength_;
    Templates::Rational<int> measuredDuration_; // The length was computed from these seconds.
};

} // namespace Quorvel::GenericContainer
