#pragma once

#include <Quorvel/Metadata/AS11/KeyKinds.h>

/// This namespace holds the segmentation scheme of AMWA AS-11, whose frameworks describe the parts of a programme.
namespace Quorvel::Metadata::AS11::SegmentationMetadataKeys {

inline constexpr SchemeKey<"01.0d.01.07.01.0b.02.00.00"> as11SegmentationScheme;
/// This class is abstract, so no set can be made of it. A programme part takes `as11SegmentationFramework`.
inline constexpr KLV::SetKey<"53.01.01.0d.01.07.01.01.01.01.00"> segmentationFramework;
inline constexpr KLV::SetKey<"53.01.01.0d.01.07.01.0b.02.01.00"> as11SegmentationFramework;
/// Parts are numbered from 1. The number and the total are a `Types::UInt16`.
inline constexpr PropertyKey<"01.0d.01.07.01.0b.02.01.01"> as11PartNumber;
inline constexpr PropertyKey<"01.0d.01.07.01.0b.02.01.02"> as11PartTotal;

// Each key has a second name.
inline constexpr auto as11segmentationScheme = as11SegmentationScheme;
inline constexpr auto segmentation_framework = segmentationFramework;
inline constexpr auto as11_segmentation_framework = as11SegmentationFramework;
inline constexpr auto as_11_part_number = as11PartNumber;
inline constexpr auto as_11_part_total = as11PartTotal;

} // namespace Quorvel::Metadata::AS11::SegmentationMetadataKeys
