/*
 * Holds the edit rate and the current timecode, and stamps both on new edit units. The timecode
 * must be set before startEditUnit, which copies whatever is stored and does not advance it.
 */
#include <Quorvel/GenericContainer/SystemGenerator.h>

#include <Quorvel/Templates/Fractions.h>

namespace Quorvel::GenericContainer {

SystemGenerator::SystemGenerator(
    Templates::Rational<int> const& editRate, Types::UniversalLabel const& label, int defaultSize)
    : editRate_(editRate),
      label_(label),
      defaultSize_(defaultSize),
      boundedSize_(defaultSize)
{
}

bool SystemGenerator::setMetadata(
    Metadata::PartitionMetadata&, Metadata::Structural::SourcePackage*, unsigned int, unsigned int)
{
    return true;
}

void SystemGenerator::timecode(Utils::TimeCode const& timecode)
{
    auto const* const extended = dynamic_cast<Utils::TimeCodeExtended const*>(&timecode);
    // A plain timecode resets the extended part to its defaults, so nothing of an earlier extended
    // one remains. The assignment below then fills the base part.
    timecode_ = extended ? *extended : Utils::TimeCodeExtended();
    static_cast<Utils::TimeCode&>(timecode_) = timecode;
}

void SystemGenerator::takeTimecodeFrom(TimeCodeProvider& provider)
{
    // Each call takes one timecode from the provider, in extended form if it offers that.
    if (auto* const extended = dynamic_cast<TimeCodeExtendedProvider*>(&provider))
        timecode_ = extended->nextTimeCodeExtended();
    else
        timecode(provider.nextTimeCode());
}

void SystemGenerator::startEditUnit(EditUnit& unit) const
{
    unit.valid = true;
    unit.duration = periodOf(editRate_);
    unit.timecode = timecode_;
}

} // namespace Quorvel::GenericContainer
