#pragma once

#include "AVCCodedPictureData.h"
#include <Quorvel/Templates/Rational.h>

namespace Quorvel::GenericContainer::MPEG::AVC {

/// Returns the frame rate that the timing information and the picture timing of a picture amount to, or 0 when the
/// stream has no timing information. Throws InvalidFormat for a rate that does not fit the type.
Templates::Rational<int> frameRateOf(AVCCodedPictureData const& picture);

/// Takes the frame rate as the edit rate if that is still 0. Throws EditRateMismatch when the two differ, and
/// InvalidFormat when both are 0.
void reconcileEditRate(Templates::Rational<int>& editRate, Templates::Rational<int> const& frameRate);

} // namespace Quorvel::GenericContainer::MPEG::AVC
