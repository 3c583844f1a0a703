#pragma once

#include <Quorvel/KLV/Constant.h>

/// This namespace holds the labels of the equations by which luma and colour difference come from RGB.
namespace Quorvel::Metadata::Structural::CodingEquationsULs {

inline constexpr KLV::ValueLabel<"01.04.01.01.01.02.01.00.00"> itu601;
inline constexpr KLV::ValueLabel<"01.04.01.01.01.02.02.00.00"> itu709;
inline constexpr KLV::ValueLabel<"06.04.01.01.01.02.03.00.00"> st240m;
inline constexpr KLV::ValueLabel<"0d.04.01.01.01.02.04.00.00"> yCgCo;
inline constexpr KLV::ValueLabel<"0d.04.01.01.01.02.05.00.00"> gbr;
inline constexpr KLV::ValueLabel<"0d.04.01.01.01.02.06.00.00"> itu2020_ncl;

} // namespace Quorvel::Metadata::Structural::CodingEquationsULs
