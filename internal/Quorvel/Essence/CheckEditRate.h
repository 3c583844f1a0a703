#pragma once

#include <Quorvel/Templates/Rational.h>

namespace Quorvel::Essence {

/// Throws InvalidValue for an edit rate that gives an edit unit no duration.
inline void checkEditRate(Templates::Rational<int> const& editRate)
{
    if (editRate.numerator() <= 0 || editRate.denominator() == 0)
        QUORVEL_THROW(InvalidValue, "The edit rate must be positive.");
}

} // namespace Quorvel::Essence
