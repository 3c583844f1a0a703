/*
 * Works out how much of a source track a material clip can play and writes that into its
 * SourceClip. The source length is measured in exact seconds, limited to the requested range, and
 * rounded to edit units only when it is written. Each update() measures the source track again, so
 * the clip follows changes in its length.
 */
#include "ClipData.h"

#include <Quorvel/Metadata/SetProperty.h>

#include <algorithm>

namespace Quorvel::OPBuilders {

using namespace Structural;

Duration ClipData::update(EditRate const& materialRate)
{
    Duration const duration = playedDuration(materialRate);
    setProperty(*clip_, &SourceClip::startPosition, range_.start);
    setProperty(*clip_, &SourceClip::duration, toDuration(duration, materialRate));
    clip_->dataDefinition(&dataDefinitionOf(*source_));
    return duration;
}

// With a source of 10 s and a start of 50 at 25 units per second, 8 s remain, so a request for 9 s
// yields 8 s. A start past the end yields 0.
Duration ClipData::playedDuration(EditRate const& materialRate) const
{
    Duration const sourceLength = calculateDuration();
    if (!sourceLength)
        return range_.duration;
    Seconds const rest = std::max(*sourceLength - toSeconds(range_.start, materialRate), Seconds(0));
    return std::min(range_.duration.value_or(rest), rest);
}

Duration ClipData::calculateDuration() const
{
    QUORVEL_ENFORCE(InvalidFormat, source_->editRate(), "track_ -> editRate () != nullptr", "Track has no edit rate");
    EditRate const rate = source_->editRate()->value();
    QUORVEL_ENFORCE(InvalidFormat, rate.numerator() != 0, "originalEditRate != 0", "Track edit rate is 0");

    Sequence const& sequence = sequenceOf(*source_);
    if (sequence.structuralComponentsCount() == 0)
        return std::nullopt;
    Seconds length;
    for (unsigned int i = 0; i < sequence.structuralComponentsCount(); ++i) {
        auto const* const clip = dynamic_cast<SourceClip const*>(sequence.structuralComponent(i));
        QUORVEL_ENFORCE(InvalidFormat, clip, "clip != nullptr",
            "The sequence contains a Structural Component that is not a Source Clip.");
        // One clip of unknown length makes the whole source length unknown, and playedDuration()
        // then returns the request as it stands.
        if (!clip->duration() || clip->duration()->value() < 0)
            return std::nullopt;
        length = length + toSeconds(clip->duration()->value(), rate);
    }
    // 250 units at 25 per second with an origin of 25 leave 9 s.
    return source_->origin() ? length - toSeconds(source_->origin()->value(), rate) : length;
}

} // namespace Quorvel::OPBuilders
