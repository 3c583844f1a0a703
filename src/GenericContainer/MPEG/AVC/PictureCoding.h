#pragma once

#include "RP2027.h"
#include <Quorvel/Types/UniversalLabel.h>

#include <optional>

namespace Quorvel::GenericContainer::MPEG::AVC {

/// Returns the PictureEssenceCoding label of a stream. `intraOnly` says that no picture so far is predicted, which the
/// labels can express only for the profiles above High. `avcIntraClass` is set for a stream under RP 2027.
Types::UniversalLabel pictureCodingOf(
    SequenceParameterSet const& sps, bool intraOnly, std::optional<RP2027_Class> avcIntraClass);

} // namespace Quorvel::GenericContainer::MPEG::AVC
