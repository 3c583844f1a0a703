#pragma once

#include <Quorvel/Metadata/Structural/Sequence.h>
#include <Quorvel/Metadata/Structural/Track.h>

namespace Quorvel::Metadata::Structural {

/// Returns the DataDefinition of a track's sequence, or null when the track, the sequence or the label is missing.
inline Types::UniversalLabel const* dataDefinitionOf(Track const* track)
{
    Sequence const* const sequence = track ? track->sequence() : nullptr;
    return sequence ? sequence->dataDefinition() : nullptr;
}

} // namespace Quorvel::Metadata::Structural
