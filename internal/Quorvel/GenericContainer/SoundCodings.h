#pragma once

#include <Quorvel/KLV/Constant.h>

/// The values of a sound descriptor's SoundEssenceCompression.
namespace Quorvel::GenericContainer::SoundCodings {

inline constexpr KLV::ValueLabel<"01.04.02.02.02.03.01.01.00"> A_LAW;

// These are named after the data types of SMPTE ST 338.
inline constexpr KLV::ValueLabel<"01.04.02.02.02.03.02.01.00"> ATSC52;
inline constexpr KLV::ValueLabel<"01.04.02.02.02.03.02.04.00"> MPEG1L1;
inline constexpr KLV::ValueLabel<"01.04.02.02.02.03.02.05.00"> MPEG1L23;
inline constexpr KLV::ValueLabel<"01.04.02.02.02.03.02.06.00"> MPEG2L1;
inline constexpr KLV::ValueLabel<"01.04.02.02.02.03.02.1c.00"> DOLBY_E;

} // namespace Quorvel::GenericContainer::SoundCodings
