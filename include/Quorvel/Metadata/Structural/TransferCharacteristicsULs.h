/*
 * Defines label constants that are fixed at compile time; being inline, each is one object shared
 * by all sources that include the header.
 */
#pragma once

#include <Quorvel/KLV/Constant.h>

/// This namespace holds the transfer characteristics of pictures, which their descriptors call captureGamma.
namespace Quorvel::Metadata::Structural::TransferCharacteristicsULs {

// Within this list the seventh byte alone tells the labels apart, from 01 here to 0b for hlg_oetf,
// with no 04; the first byte repeats, as 0d does for three.
inline constexpr KLV::ValueLabel<"01.04.01.01.01.01.01.00.00"> itu470_pal;
inline constexpr KLV::ValueLabel<"01.04.01.01.01.01.02.00.00"> itu709;
inline constexpr KLV::ValueLabel<"01.04.01.01.01.01.03.00.00"> st240m;
inline constexpr KLV::ValueLabel<"06.04.01.01.01.01.05.00.00"> itu1361;
inline constexpr KLV::ValueLabel<"06.04.01.01.01.01.06.00.00"> linear;
inline constexpr KLV::ValueLabel<"08.04.01.01.01.01.07.00.00"> st_dcdm;
inline constexpr KLV::ValueLabel<"0d.04.01.01.01.01.08.00.00"> iec6196624_xvYCC;
inline constexpr KLV::ValueLabel<"0e.04.01.01.01.01.09.00.00"> itu2020;
inline constexpr KLV::ValueLabel<"0d.04.01.01.01.01.0a.00.00"> st2084;
inline constexpr KLV::ValueLabel<"0d.04.01.01.01.01.0b.00.00"> hlg_oetf;

} // namespace Quorvel::Metadata::Structural::TransferCharacteristicsULs
