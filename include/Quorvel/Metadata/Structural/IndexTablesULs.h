/*
 * Ties each property of an index table segment to its label at compile time. The label text is a
 * template argument, so each constant here has a type of its own.
 */
#pragma once

#include <Quorvel/KLV/Constant.h>

/// This namespace holds the labels of the properties of index table segments.
namespace Quorvel::Metadata::Structural::IndexTablesULs {

inline constexpr KLV::PropertyLabel<"05.05.30.04.06.00.00.00.00"> indexEditRate;
inline constexpr KLV::PropertyLabel<"05.07.02.01.03.01.0a.00.00"> indexStartPosition;
inline constexpr KLV::PropertyLabel<"05.07.02.02.01.01.02.00.00"> indexDuration;
inline constexpr KLV::PropertyLabel<"04.04.06.02.01.00.00.00.00"> editUnitByteCount;
inline constexpr KLV::PropertyLabel<"04.04.04.04.01.01.00.00.00"> sliceCount;
// This label and the next differ only in their sixth byte, 07 here and 06 there, so one wrong
// digit would name the other property.
inline constexpr KLV::PropertyLabel<"05.04.04.04.01.07.00.00.00"> positionTableCount;
inline constexpr KLV::PropertyLabel<"05.04.04.04.01.06.00.00.00"> deltaEntryArray;
inline constexpr KLV::PropertyLabel<"05.04.04.04.02.05.00.00.00"> indexEntryArray;
inline constexpr KLV::PropertyLabel<"0a.04.06.02.04.00.00.00.00"> extStartOffset;
inline constexpr KLV::PropertyLabel<"0a.04.06.02.05.00.00.00.00"> vbeByteCount;
inline constexpr KLV::PropertyLabel<"0e.04.04.05.01.00.00.00.00"> singleIndexLocation;
inline constexpr KLV::PropertyLabel<"0e.04.06.02.06.00.00.00.00"> singleEssenceLocation;
inline constexpr KLV::PropertyLabel<"0e.04.04.05.02.00.00.00.00"> forwardIndexDirection;

} // namespace Quorvel::Metadata::Structural::IndexTablesULs
