#pragma once

namespace Quorvel::Essence::MPEG {
struct ColourDescription;
}

namespace Quorvel::GenericContainer {
struct PictureValues;
}

namespace Quorvel::GenericContainer::MPEG {

/// Sets ColorPrimaries, CaptureGamma and CodingEquations from the codes of MPEG-2 video or MPEG-4 visual. A code that
/// has no label leaves its member unset. With `validate` the forbidden code 0 throws InvalidFormat.
void setColourLabels(PictureValues& values, Essence::MPEG::ColourDescription const& codes, bool validate);

} // namespace Quorvel::GenericContainer::MPEG
