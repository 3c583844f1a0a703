#include "BaseElementEssenceReader.h"

#include "SegmentCoverage.h"

#include <Quorvel/MXFIO/ContentStorageReader.h>
#include <Quorvel/MXFIO/EssenceUtils.h>
#include <Quorvel/MXFIO/Seeker.h>
#include <Quorvel/Metadata/Structural/GenericPictureEssenceDescriptor.h>
#include <Quorvel/Templates/Fractions.h>
#include <Quorvel/Templates/SafeCast.h>

#include <algorithm>

namespace Quorvel::MXFIO {

namespace {

/// No real position is as large as this, and a sum of a few smaller ones cannot overflow.
constexpr long long POSITION_LIMIT = 1LL << 60;

bool isPlausible(long long position) { return -POSITION_LIMIT < position && position < POSITION_LIMIT; }

long long plausible(long long position)
{
    if (!isPlausible(position))
        QUORVEL_THROW(InvalidValue, "The position or duration is out of range.");
    return position;
}

std::uint32_t wholeEditUnits(Templates::Rational<long long> const& editUnits)
{
    return Templates::safeCast<std::uint32_t, Exceptions::InvalidValue>(roundedUp(editUnits));
}

} // namespace

BaseElementEssenceReader::BaseElementEssenceReader(ElementSetup const& setup)
    : setup_(setup),
      elementKey_(trackNumber2Key(Types::UInt32(setup.trackNumber))),
      elementIndex_(setup.seeker.elementIndexForTrack(elementKey_, false)),
      isPicture_(dynamic_cast<Metadata::Structural::GenericPictureEssenceDescriptor*>(setup.descriptor)),
      temporalReordering_(setup.seeker.temporalReordering(setup.trackNumber)),
      editUnitsPerStoredUnit_(editUnits2Seconds(1, setup.containerEditRate) / editUnits2Seconds(1, setup.trackEditRate))
{
    for (long long const number : {setup.start, setup.duration, setup.origin})
        plausible(number);
}

bool BaseElementEssenceReader::hasFramePrediction() const
{
    // Where the index marks an element as reordered, its entries tell nothing of the others.
    return temporalReordering_ || (isPicture_ && setup_.seeker.temporalReorderingTrackNumber() == 0 &&
                                      setup_.seeker.containsFramePredictionInformation());
}

void BaseElementEssenceReader::calculateMaximumEditUnitSize()
{
    Templates::Int128 const length = std::max(setup_.duration - setup_.start, -1LL);
    Fraction const ratio = widened(setup_.trackEditRate) / widened(setup_.containerEditRate);
    Templates::Int128 const last = (length * ratio.numerator() + ratio.denominator() - 1) / ratio.denominator();
    maximumEditUnitSize_ = setup_.seeker.maximumEditUnitSize(
        setup_.trackNumber, static_cast<long long>(std::clamp<Templates::Int128>(last, -1, POSITION_LIMIT)));
}

void BaseElementEssenceReader::countInTrackEditUnits()
{
    editUnitsPerStoredUnit_ = 1;
    countsContentPackages_ = false;
}

BaseElementEssenceReader::Fraction BaseElementEssenceReader::posTableEditUnits(long long storedUnit) const
{
    if (!countsContentPackages_)
        return 0;
    Fraction const seconds = setup_.seeker.posTableValueInSeconds(storedUnit, setup_.trackNumber);
    if (seconds == 0)
        return 0;
    // An offset of a whole content package or more is damage.
    Fraction const offset = seconds * widened(setup_.trackEditRate);
    return -editUnitsPerStoredUnit_ < offset && offset < editUnitsPerStoredUnit_ ? offset : 0;
}

BaseElementEssenceReader::Fraction BaseElementEssenceReader::startOfStoredUnit(long long storedUnit) const
{
    return editUnitsPerStoredUnit_ * storedUnit + posTableEditUnits(storedUnit);
}

long long BaseElementEssenceReader::storedUnitOf(long long trackEditUnit) const
{
    long long const nominal = truncated(trackEditUnit / editUnitsPerStoredUnit_);
    long long const unit = plausible(truncated((trackEditUnit - posTableEditUnits(nominal)) / editUnitsPerStoredUnit_));
    // The PosTable value of that unit may differ from the one by which it was found.
    return unit > 0 && truncated(startOfStoredUnit(unit)) > trackEditUnit ? unit - 1 : unit;
}

bool BaseElementEssenceReader::seek(long long editUnit) { return seekTo(editUnit, &Seeker::seekPosition); }

bool BaseElementEssenceReader::seekToRandomAccessPoint(long long editUnit)
{
    return seekTo(editUnit, &Seeker::seekToRandomAccessPosition);
}

bool BaseElementEssenceReader::seekTo(long long editUnit, StoredPosition storedPosition)
{
    if (!isPlausible(editUnit) || (setup_.duration >= 0 && editUnit > setup_.duration))
        return false;
    seekTarget_ = editUnit + setup_.origin;
    startOutputAt(seekTarget_);

    long long trackEditUnit = setup_.start + seekTarget_;
    if (editUnit >= 0) // With a negative origin the range begins before the essence does.
        trackEditUnit = std::max(trackEditUnit, 0LL);
    if (long long stored = 0; hasFramePrediction() && (setup_.seeker.*storedPosition)(trackEditUnit, stored))
        trackEditUnit = stored;
    // There is nothing to find at the end of the range, but it is a valid place to be.
    return goToStoredUnit(storedUnitOf(trackEditUnit)) || editUnit == setup_.duration;
}

bool BaseElementEssenceReader::seekToAbsolutePoint(long long trackEditUnit)
{
    if (!isPlausible(trackEditUnit))
        return false;
    startOutputAt(std::max(trackEditUnit - setup_.start, seekTarget_));
    return goToStoredUnit(storedUnitOf(trackEditUnit));
}

// Nothing plays before the first unit of the essence, which may start late, so that time counts as delivered.
void BaseElementEssenceReader::startOutputAt(long long position)
{
    outputPosition_ = std::max<Fraction>(position, startOfStoredUnit(0) - setup_.start);
}

bool BaseElementEssenceReader::goToStoredUnit(long long storedUnit)
{
    isPositioned_ = false;
    storedUnit_ = plausible(storedUnit); // This is where the next read goes when the rest fails.
    setStoredUnit(storedUnit);
    if (std::optional<long long> const first = storedUnit >= 0 ? seekStoredUnit(storedUnit) : std::nullopt)
        startWith(*first);
    unusedSeek_ = storedUnit;
    return isPositioned_;
}

void BaseElementEssenceReader::startWith(long long storedUnit)
{
    setStoredUnit(storedUnit);
    lastTrackEditUnit_ = truncated(storedUnitStart_) - 1;
    gopDistance_ = 0;
    isPositioned_ = true;
}

void BaseElementEssenceReader::repeatUnusedSeek()
{
    if (unusedSeek_)
        goToStoredUnit(*unusedSeek_);
}

void BaseElementEssenceReader::setStoredUnit(long long storedUnit)
{
    Fraction const start = startOfStoredUnit(plausible(storedUnit));
    plausible(truncated(start));
    storedUnit_ = storedUnit;
    storedUnitStart_ = start;
}

bool BaseElementEssenceReader::endsRange(long long trackEditUnit) const
{
    return !readRollout_ && setup_.duration >= 0 && trackEditUnit - setup_.start >= setup_.origin + setup_.duration;
}

bool BaseElementEssenceReader::endOfStream() const
{
    if (readRollout_ || setup_.duration < 0)
        return false;
    long long const end = setup_.origin + setup_.duration;
    if (outputPosition_ >= end)
        return true;
    // The count falls short when a seek has passed over a picture that is stored early, or fractions were rounded.
    long long const beyondEnd = truncated(storedUnitStart_) - setup_.start - end;
    return beyondEnd >= 0 && (beyondEnd >= MAX_ENTRY_OFFSET || !hasFramePrediction());
}

bool BaseElementEssenceReader::beginEditUnit(EditUnit& unit)
{
    unit.reset();
    return !endOfStream() && (isPositioned_ || goToStoredUnit(storedUnit_));
}

void BaseElementEssenceReader::finishEditUnit(EditUnit& unit, Fraction const& length, long long nextStoredUnit)
{
    signed char gopDistance = 0;
    if (hasFramePrediction())
        describePicture(storedUnit_, unit, gopDistance);
    unit.posTableOffset = setup_.seeker.posTableValueInSeconds(storedUnit_, setup_.trackNumber);
    unit.duration = wholeEditUnits(length);
    long long const trackEditUnit = truncated(storedUnitStart_);
    unit.position = trackEditUnit + gopDistance - setup_.start - seekTarget_;
    Fraction const begin = storedUnitStart_ + (gopDistance - setup_.start);
    Fraction const outputPosition = outputPosition_ + trimToRange(unit, begin, length);
    setStoredUnit(nextStoredUnit);

    // Nothing fails from here on.
    unusedSeek_.reset();
    lastTrackEditUnit_ = trackEditUnit;
    gopDistance_ = gopDistance;
    outputPosition_ = outputPosition;
}

bool BaseElementEssenceReader::describePicture(long long storedUnit, EditUnit& unit, signed char& gopDistance) const
{
    return setup_.seeker.fillEditUnitData(storedUnit, unit.temporalOffset, unit.flags, unit.keyFrameOffset, gopDistance,
        unit.displayGopPosition, unit.closedGop);
}

// A unit cut from a clip can hold several pictures, of which each has a place of its own in display order.
template <typename Action>
void BaseElementEssenceReader::forEachDisplayedPart(Fraction const& begin, Fraction const& length, Action action) const
{
    if (countsContentPackages_ || length <= 1 || !hasFramePrediction())
        return action(begin, length);
    Fraction const stored = storedUnitStart_ - setup_.start;
    action(begin, Fraction(1));
    EditUnit picture;
    signed char distance = 0;
    long long i = 1;
    for (; i + 1 <= length && describePicture(storedUnit_ + i, picture, distance); ++i)
        action(stored + i + distance, Fraction(1));
    action(stored + i, length - i); // The index ends before these.
}

BaseElementEssenceReader::Fraction BaseElementEssenceReader::trimToRange(
    EditUnit& unit, Fraction const& begin, Fraction const& length) const
{
    Fraction precharge = 0;
    Fraction rollout = 0;
    forEachDisplayedPart(begin, length, [&](Fraction const& start, Fraction const& part) {
        Fraction const beyondEnd = start + part - (setup_.origin + setup_.duration);
        precharge = precharge + std::clamp<Fraction>(seekTarget_ - start, 0, part);
        rollout = rollout + (setup_.duration > 0 ? std::clamp<Fraction>(beyondEnd, 0, part) : 0);
    });
    Fraction const inRange = length - precharge - rollout;
    Fraction const played = readRollout_ ? inRange + rollout : inRange;

    unit.precharge = wholeEditUnits(precharge);
    unit.rollout = wholeEditUnits(rollout);
    if (inRange > 0) { // The range keeps an edit unit, however short its part is.
        unit.precharge = std::min(unit.precharge, unit.duration - 1);
        unit.rollout = std::min(unit.rollout, unit.duration - 1 - unit.precharge);
    }
    unit.trimmed = unit.precharge != 0 || unit.rollout != 0;
    unit.excess = 0LL + unit.duration - unit.precharge - (readRollout_ ? 0 : unit.rollout) - played;
    return played;
}

} // namespace Quorvel::MXFIO
