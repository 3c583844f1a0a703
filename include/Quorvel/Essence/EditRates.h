/*
 * Gives the sample rate and the edit rates as exact fractions, which a floating-point 29.97 would
 * not be.
 */
#pragma once

#include <Quorvel/Templates/Rational.h>

namespace Quorvel::Essence {

inline constexpr Templates::Rational<int> AES3_SAMPLE_RATE{48000};

inline constexpr Templates::Rational<int> EDIT_RATE_24{24};
inline constexpr Templates::Rational<int> EDIT_RATE_PAL_FRAME{25};
inline constexpr Templates::Rational<int> EDIT_RATE_PAL_FIELD{50};
inline constexpr Templates::Rational<int> EDIT_RATE_30{30};
// At 48 kHz a unit lasts 1601.6 samples, so only five units together hold a whole number, 8008.
inline constexpr Templates::Rational<int> EDIT_RATE_NTSC_FRAME{30000, 1001};
inline constexpr Templates::Rational<int> EDIT_RATE_NTSC_FIELD{60000, 1001};

} // namespace Quorvel::Essence
