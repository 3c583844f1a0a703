#pragma once

#include <Quorvel/Templates/Rational.h>

namespace Quorvel::GenericContainer::MPEG {

/// Takes the first frame rate of a stream as its edit rate, and tells whether a later one is the same. With `validate`
/// another rate throws InvalidFormat.
bool keepFrameRate(Templates::Rational<int>& editRate, Templates::Rational<int> const& frameRate, bool validate);

} // namespace Quorvel::GenericContainer::MPEG
