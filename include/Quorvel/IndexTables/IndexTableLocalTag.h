/*
 * Turns the two-byte tag of each item into a compile-time constant that yields one shared
 * `Types::LocalTag` when called.
 */
#pragma once

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Types/LocalTag.h>

/// These are the local tags of the items of an index table segment.
namespace Quorvel::IndexTables::IndexTableLocalTag {

// Text in any other form does not compile: "3f.0b" gives the bytes 0x3f and 0x0b, in that order.
template <KLV::Bytes<2> BYTES>
using Tag = KLV::Constant<Types::LocalTag, BYTES>;

inline constexpr Tag<"3c.0a"> instanceID;
inline constexpr Tag<"3f.0b"> indexEditRate;
inline constexpr Tag<"3f.0c"> indexStartPosition;
inline constexpr Tag<"3f.0d"> indexDuration;
inline constexpr Tag<"3f.05"> editUnitByteCount;
inline constexpr Tag<"3f.06"> indexSID;
inline constexpr Tag<"3f.07"> bodySID;
inline constexpr Tag<"3f.08"> sliceCount;
// The tags do not stand in numerical order, as 3f.0e before 3f.09 shows, and two equal ones would
// still compile.
inline constexpr Tag<"3f.0e"> posTableCount;
inline constexpr Tag<"3f.09"> deltaEntryArray;
inline constexpr Tag<"3f.0a"> indexEntryArray;
inline constexpr Tag<"3f.0f"> extStartOffset;
inline constexpr Tag<"3f.10"> vbeByteCount;
inline constexpr Tag<"3f.11"> singleIndexLocation;
inline constexpr Tag<"3f.12"> singleEssenceLocation;
inline constexpr Tag<"3f.13"> forwardIndexDirection;

} // namespace Quorvel::IndexTables::IndexTableLocalTag
