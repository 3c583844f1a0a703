#pragma once

#include "ContainerWalker.h"

#include <Quorvel/MXFIO/ElementReader.h>

namespace Quorvel::MXFIO {

class ContentStorageReader;
class Seeker;

/// This is what every built-in element reader is made from. Start, duration and origin count edit units of the track.
struct ElementSetup {
    std::uint32_t trackNumber;
    Templates::Rational<int> trackEditRate;
    Templates::Rational<int> containerEditRate;
    long long start;
    /// This is -1 when it is unknown.
    long long duration;
    long long origin;
    Metadata::Structural::FileDescriptor* descriptor;
    Seeker& seeker;
    ContentStorageReader& container;
    ContainerWalker& walker;
};

/// This is the base of the built-in element readers. It converts between edit units of the track and stored units,
/// turns seeks into a stored unit to go to, and works out where each delivered unit lies in the range.
///
/// A stored unit is a content package. For a reader that calls `countInTrackEditUnits`, it is an edit unit of the
/// track.
///
/// Within the class, the range runs from the track's origin to the origin plus the duration.
class BaseElementEssenceReader : public ElementReader {
public:
    Metadata::Structural::FileDescriptor* descriptor() const override { return setup_.descriptor; }
    std::uint32_t elementPosition() const override { return elementIndex_; }
    std::uint32_t trackNumber() const override { return setup_.trackNumber; }
    Types::Rational editRate() const override { return Types::Rational(setup_.trackEditRate); }
    long long startPosition() const override { return setup_.start; }
    long long duration() const override { return setup_.duration; }
    bool temporalReordering() const override { return temporalReordering_; }
    bool hasFramePrediction() const override;
    void readRollout(bool read) override { readRollout_ = read; }

    void rewind() override { seekToRandomAccessPoint(0); }
    bool seek(long long editUnit) override;
    bool seekToRandomAccessPoint(long long editUnit) override;
    bool seekToAbsolutePoint(long long trackEditUnit) override;
    long long editUnit() const override { return gopDistance_ + lastTrackEditUnit_ - setup_.start; }
    std::uint32_t maximumEditUnitSize() const override { return maximumEditUnitSize_; }
    Templates::Rational<int> masterEditRate() const override { return setup_.containerEditRate; }
    bool masterEditRate(Templates::Rational<int> const&) override { return false; }
    bool isCustomWrapped() const override { return false; }
    long long seekPosition() const override { return seekTarget_ - setup_.origin; }

protected:
    using Fraction = Templates::Rational<long long>;

    /// Throws InvalidValue for a rate that is not positive, and for numbers too large to calculate with.
    explicit BaseElementEssenceReader(ElementSetup const& setup);

    /// Prepares the reading of a stored unit. Returns the unit, at or before it, with which reading starts, or nothing
    /// when it cannot be found.
    virtual std::optional<long long> seekStoredUnit(long long storedUnit) = 0;
    /// Goes to a stored unit through `seekStoredUnit`. When that fails, each read tries it again.
    bool goToStoredUnit(long long storedUnit);
    /// Tells that reading can start with this stored unit, which the derived class has prepared on its own.
    void startWith(long long storedUnit);
    /// Repeats the last seek, unless something has been delivered since.
    void repeatUnusedSeek();
    bool isPositioned() const { return isPositioned_; }
    /// Tells whether anything has been delivered since the last seek.
    bool hasDelivered() const { return !unusedSeek_; }

    /// Resets the edit unit, and returns false when nothing can be delivered.
    bool beginEditUnit(EditUnit& unit);
    /// Fills in all but the packet for a unit of `length` track edit units, and moves on to `nextStoredUnit`. When
    /// that fails, the reader stays where it is. Nothing else that can fail may follow, or the unit would be lost.
    void finishEditUnit(EditUnit& unit, Fraction const& length, long long nextStoredUnit);
    bool endOfStream() const;
    /// Tells whether nothing needs to be delivered from this edit unit of the track on.
    bool endsRange(long long trackEditUnit) const;

    ElementSetup const& setup() const { return setup_; }
    KLV::Key const& elementKey() const { return elementKey_; }
    bool isPicture() const { return isPicture_; }
    /// Returns the stored unit that is read next.
    long long storedUnit() const { return storedUnit_; }
    /// Returns the edit unit of the track with which that stored unit starts.
    Fraction const& storedUnitStart() const { return storedUnitStart_; }
    /// From now on each edit unit of the track counts as a stored unit, whatever the PosTable says.
    void countInTrackEditUnits();
    bool countsContentPackages() const { return countsContentPackages_; }
    /// Returns the edit unit of the track with which the element starts in a stored unit.
    Fraction startOfStoredUnit(long long storedUnit) const;
    long long storedUnitOf(long long trackEditUnit) const;
    void calculateMaximumEditUnitSize();

private:
    using StoredPosition = bool (Seeker::*)(long long, long long&) const;

    bool seekTo(long long editUnit, StoredPosition storedPosition);
    void startOutputAt(long long position);
    void setStoredUnit(long long storedUnit);
    Fraction posTableEditUnits(long long storedUnit) const;
    /// Fills in what the index says of a picture, and returns false when it has no entry for it.
    bool describePicture(long long storedUnit, EditUnit& unit, signed char& gopDistance) const;
    /// Calls `action` with the start and the length of each part of the next unit that is displayed in one go. The
    /// first one is displayed at `begin` of the range.
    template <typename Action>
    void forEachDisplayedPart(Fraction const& begin, Fraction const& length, Action action) const;
    /// Returns how many edit units of the track the unit plays. Its first one is displayed at `begin` of the range.
    Fraction trimToRange(EditUnit& unit, Fraction const& begin, Fraction const& length) const;

    ElementSetup setup_;
    KLV::Key elementKey_;
    std::uint32_t elementIndex_;
    bool isPicture_;
    bool temporalReordering_;
    Fraction editUnitsPerStoredUnit_;
    bool countsContentPackages_ = true;
    std::uint32_t maximumEditUnitSize_ = 0;
    bool readRollout_ = false;

    long long storedUnit_ = 0;
    Fraction storedUnitStart_;
    bool isPositioned_ = false;
    std::optional<long long> unusedSeek_; // Nothing has been delivered since this stored unit was sought.
    long long seekTarget_ = 0;
    Fraction outputPosition_; // The range has been delivered up to here.
    long long lastTrackEditUnit_ = -1;
    signed char gopDistance_ = 0; // The last unit is displayed this many edit units later than it is stored.
};

} // namespace Quorvel::MXFIO
