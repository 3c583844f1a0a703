#pragma once

#include <Quorvel/Templates/Rational.h>

namespace Quorvel::Utils::Time {

/// Returns the whole edit units in a duration. -1/1 seconds stands for an unknown duration and gives -1.
long long convertSecondsToEditUnit(
    Templates::Rational<long long> const& seconds, Templates::Rational<int> const& editRate);

} // namespace Quorvel::Utils::Time
