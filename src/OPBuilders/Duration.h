#pragma once

#include <Quorvel/Templates/Fractions.h>
#include <Quorvel/Templates/Rational.h>

#include <optional>

namespace Quorvel::OPBuilders {

using EditRate = Templates::Rational<int>;
using Seconds = Templates::Rational<long long>;
/// A length in seconds, or nothing while it is not known.
using Duration = std::optional<Seconds>;

inline Seconds toSeconds(long long editUnits, EditRate const& rate) { return Seconds(editUnits) / Seconds(rate); }

/// The value of a Duration property: -1 when it is not known, else the edit units that the duration touches. An excess
/// of up to a hundredth of an edit unit does not count.
inline long long toDuration(Duration const& duration, EditRate const& rate)
{
    constexpr long long UNKNOWN = -1;
    constexpr Seconds TOLERANCE(1, 100);
    if (!duration)
        return UNKNOWN;
    return roundedUp(*duration * Seconds(rate) - TOLERANCE);
}

} // namespace Quorvel::OPBuilders
