#pragma once

#include <Quorvel/KLV/Constant.h>

/// This namespace holds the labels of the primaries that the colours of pictures are mixed from.
namespace Quorvel::Metadata::Structural::ColorPrimariesULs {

inline constexpr KLV::ValueLabel<"06.04.01.01.01.03.01.00.00"> st170m;
inline constexpr KLV::ValueLabel<"06.04.01.01.01.03.02.00.00"> itu470_pal;
inline constexpr KLV::ValueLabel<"06.04.01.01.01.03.03.00.00"> itu709;
inline constexpr KLV::ValueLabel<"0d.04.01.01.01.03.04.00.00"> itu2020;
inline constexpr KLV::ValueLabel<"0d.04.01.01.01.03.05.00.00"> st_dcdm;
inline constexpr KLV::ValueLabel<"0d.04.01.01.01.03.06.00.00"> p3d65;

} // namespace Quorvel::Metadata::Structural::ColorPrimariesULs
