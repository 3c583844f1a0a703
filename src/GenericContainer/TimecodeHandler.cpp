/*
 * Writes the timecode track of the source package as a sequence of components, each of which runs
 * evenly from its start timecode. checkTimeCode is called for each content package in order: the
 * first defined timecode makes the track, and each later one is compared with a prediction from
 * componentStart_ and elapsedSeconds_. A jump closes the current component and opens another.
 * closedDuration_ adds up the closed ones, precharge included, so that the precharge can be left
 * out of the durations. finish must come last, since the final component has no known duration
 * before.
 */
#include "TimecodeHandler.h"

#include "Sequences.h"

#include <Quorvel/ConfigurationSingleton.h>
#include <Quorvel/GenericContainer/DescriptorValues.h>
#include <Quorvel/Metadata/NewSets.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Metadata/Structural/DataDefinitionULs.h>
#include <Quorvel/Metadata/Structural/PackageFunctions.h>
#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/SourcePackage.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Metadata/Structural/TimecodeComponent.h>
#include <Quorvel/Metadata/Structural/TimelineTrack.h>
#include <Quorvel/Templates/Fractions.h>
#include <Quorvel/Utils/Time.h>

#include <algorithm>
#include <array>
#include <limits>

namespace Quorvel::GenericContainer {

using namespace Metadata::Structural;
using Templates::Rational;
using Utils::TimeCode;
using Utils::Time::convertSecondsToEditUnit;

namespace {

/// The references to more components would not fit into the 65,535 bytes of a property.
constexpr unsigned int MAXIMUM_COMPONENT_COUNT = 4095;

bool startsBehindPrecharge()
{
    return ConfigurationSingleton::instance()->prechargeHandling() ==
           ConfigurationSingleton::PrechargeHandlingMode::ADD_PRECHARGE;
}

/// Returns the timecode that many frames earlier. Before midnight its count is that of the day before, and not
/// negative.
TimeCode countedBack(TimeCode const& timecode, long long frames)
{
    if (!timecode.isDefined() || frames == 0)
        return timecode;
    TimeCode const earlier = timecode - frames;
    if (earlier.toFrameCounter() >= 0)
        return earlier;
    // At 25 frames per second, 20 frames before 00:00:00:10 the count is -10. Building the
    // timecode anew from its fields, 23:59:59:15, makes that 2,159,990.
    return {earlier.frameRate(), earlier.hours(), earlier.minutes(), earlier.seconds(), earlier.frames(),
        earlier.dropFrame(), earlier.fieldPhase()};
}

} // namespace

TimecodeHandler::TimecodeHandler(ContainerData const& data, Rational<int> const& precharge)
    : data_(data),
      precharge_(convertSecondsToEditUnit(widened(precharge), data.rate)),
      followsEssence_(!data.timecode.suppressDiscontinuities)
{
}

void TimecodeHandler::setupTimecodeTrack(TimeCode const& timecode, long long package, long long duration)
{
    TimecodeInfo const& settings = data_.timecode;
    int const frameRate = roundedToNearest(data_.rate);
    if (!settings.generateTrack || !data_.metadata || frameRate > std::numeric_limits<unsigned char>::max())
        return;
    componentStart_ = countedBack(timecode, package);
    // A default that overrides the essence also ends the following of jumps, or the first
    // differing timecode of the essence would start a new component. A default that only stands in
    // for an undefined timecode leaves the following as it is.
    if (settings.defaultStart && frameRate > 0 && (settings.defaultStart->overridesEssence || !timecode.isDefined())) {
        componentStart_ = defaultTimecode(static_cast<unsigned char>(frameRate));
        followsEssence_ &= !settings.defaultStart->overridesEssence;
    }
    // sequence_ stays null here, so checkTimeCode tries again with the next defined timecode.
    if (!componentStart_.isDefined())
        return;

    TimelineTrack const* const track =
        createTimelineTrack(*data_.metadata, *data_.sourcePackage, DataDefinitionULs::timecode12MInactive(),
            settings.trackID, settings.trackNumber, Types::Position(precharge_), data_.rate, duration);
    if (!track)
        QUORVEL_THROW(InvalidStructure, "The SourcePackage does not take the timecode track.");
    sequence_ = track->sequence();
    // componentStart_ itself stays at the first package, precharge included, because followJump
    // counts its predictions from there.
    addComponent(componentStart_ + (startsBehindPrecharge() ? precharge_ : 0), duration);
}

/// Returns the host's default, without drop frame if it exists only so. If it names no frame at this rate, its fields
/// become zero from the frames upwards.
TimeCode TimecodeHandler::defaultTimecode(unsigned char frameRate) const
{
    constexpr unsigned char FALLBACK_HOUR = 10;
    bool const mayDropFrames = data_.rate == Rational<int>(30000, 1001) || data_.rate == Rational<int>(60000, 1001);
    TimecodeInfo::DefaultStart const& start = *data_.timecode.defaultStart;
    std::array fields{start.hours, start.minutes, start.seconds, start.frames};
    // Each round tries the fields and then zeroes the lowest one left. At 25 frames per second
    // 10:00:00:30 becomes 10:00:00:00. At 30000/1001, 10:01:00:00 does not exist with drop frame
    // and is kept without it. An impossible hour fails in every round and ends at the fallback.
    for (auto lowest = fields.rbegin(); lowest != fields.rend(); ++lowest) {
        for (bool const dropFrame : {mayDropFrames, false}) {
            try {
                return {frameRate, fields[0], fields[1], fields[2], fields[3], dropFrame, false};
            } catch (Exceptions::InvalidValue const&) { // The next attempt asks for less.
            }
        }
        *lowest = 0;
    }
    return {frameRate, FALLBACK_HOUR, 0, 0, 0, mayDropFrames, false};
}

void TimecodeHandler::checkTimeCode(EditUnit const& unit)
{
    if (constant_)
        return;
    if (unit.timecode.isDefined()) {
        if (!sequence_)
            setupTimecodeTrack(unit.timecode, elapsedPackages(), -1);
        else if (followsEssence_)
            followJump(unit.timecode);
    }
    // This comes after the comparison, which needs the time at which the unit starts. Units
    // without a timecode count too, so the prediction stays right across gaps.
    elapsedSeconds_ = elapsedSeconds_ + widened(unit.duration);
}

long long TimecodeHandler::elapsedPackages() const { return roundedUp(elapsedSeconds_ * widened(data_.rate)); }

void TimecodeHandler::followJump(TimeCode const& timecode)
{
    // The prediction is rounded up, so it may be one frame ahead of a timecode that runs evenly.
    TimeCode const predicted = componentStart_ + elapsedPackages();
    long long const lead = predicted.toFrameCounter() - timecode.toFrameCounter();
    if (lead == 0 || lead == 1)
        return;
    // If the timecode stands still at 10:00:00:00, the predictions are :00, :01 and :02, so the
    // third package is the first to be two frames ahead.
    if (predicted == timecode + 2 || sequence_->structuralComponentsCount() >= MAXIMUM_COMPONENT_COUNT) {
        constant_ = true;
        return;
    }
    // Closing must come first: it needs the elapsed time of the old component, and it updates
    // closedDuration_ for the new start. With a precharge of 10 packages of which 4 are closed,
    // the new component starts 6 frames after the given timecode.
    updateTimecodeComponent();
    componentStart_ = timecode;
    elapsedSeconds_ = 0;
    addComponent(timecode + std::max(precharge_ - closedDuration_, 0LL), -1);
}

void TimecodeHandler::addComponent(TimeCode const& start, long long duration)
{
    Metadata::NewSets sets(*data_.metadata);
    auto& component = sets.create<TimecodeComponent>(StructuralMetadataKeys::timecodeComponent());
    component.dataDefinition(&DataDefinitionULs::timecode12MInactive());
    setProperty(component, &TimecodeComponent::duration, duration);
    setProperty(component, &TimecodeComponent::roundedTimecodeBase, start.frameRate());
    setProperty(component, &TimecodeComponent::startTimecode, start.toFrameCounter());
    setProperty(component, &TimecodeComponent::dropFrame, start.dropFrame());
    sequence_->addStructuralComponent(sequence_->structuralComponentsCount(), &component);
    sets.keep();
    component_ = &component;
}

/// Closes the current component. One that lies wholly within the precharge is removed.
void TimecodeHandler::updateTimecodeComponent()
{
    // Only the part behind the precharge counts. With a precharge of 10, 4 packages closed before
    // and 20 elapsed, the duration is 24 - 10 = 14.
    long long const start = std::max(precharge_, closedDuration_);
    closedDuration_ += convertSecondsToEditUnit(elapsedSeconds_, data_.rate);
    // If the total still lies within the precharge, the earlier components were removed as well,
    // so the current one has index 0.
    if (closedDuration_ <= precharge_)
        removeComponent(*sequence_, 0);
    else
        setProperty(*component_, &TimecodeComponent::duration, closedDuration_ - start);
    component_ = nullptr;
}

void TimecodeHandler::finish()
{
    if (!component_)
        return;
    // When the last component stays open, the length of the sequence is unknown too, but
    // components closed earlier keep their durations.
    if (constant_)
        setProperty(*component_, &TimecodeComponent::duration, -1);
    else
        updateTimecodeComponent();
    setProperty(*sequence_, &Sequence::duration, constant_ ? -1 : std::max(closedDuration_ - precharge_, 0LL));
}

} // namespace Quorvel::GenericContainer
