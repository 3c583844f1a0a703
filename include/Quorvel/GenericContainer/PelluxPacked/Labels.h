#pragma once

#include <Quorvel/KLV/Constant.h>

/// The labels of packed, stitched and uncompressed pictures.
namespace Quorvel::GenericContainer::PelluxPacked {

/// Byte 14 is the wrapping scheme, here 1 for frame wrapping.
inline constexpr auto& PICTURE_ESSENCE_CONTAINER = KLV::ValueLabel<"0d.0d.01.03.01.02.1e.01.00">()();

inline constexpr auto& PICTURE_ESSENCE_CODING = KLV::ValueLabel<"0d.04.01.02.02.03.07.01.00">()();
/// This stands for planes whose samples are laid out as s2.14, 10.6 or 12.4.
inline constexpr auto& PICTURE_ESSENCE_CODING_VARIANT = KLV::ValueLabel<"0d.04.01.02.02.03.07.02.00">()();
/// These stand for an alpha plane beside a VC-3 frame of the compression ID 1301 and 1300.
inline constexpr auto& PICTURE_ESSENCE_CODING_PELLUXGX_SQ = KLV::ValueLabel<"03.0e.04.41.01.01.05.03.00">()();
inline constexpr auto& PICTURE_ESSENCE_CODING_PELLUXGX_HQ = KLV::ValueLabel<"03.0e.04.41.01.01.05.02.00">()();
/// These stand for a picture that is stitched from intra-coded AVC and HEVC tiles.
inline constexpr auto& PICTURE_ESSENCE_CODING_STITCHED_AVCI = KLV::ValueLabel<"03.0e.04.41.01.01.06.01.00">()();
inline constexpr auto& PICTURE_ESSENCE_CODING_STITCHED_HEVCI = KLV::ValueLabel<"03.0e.04.41.01.01.06.02.00">()();

} // namespace Quorvel::GenericContainer::PelluxPacked
