#pragma once

#include <Quorvel/KLV/Constant.h>

/// This namespace holds the data definitions, which say what a track and its components carry. Timecode tracks of this
/// library have `timecode12MInactive`.
namespace Quorvel::Metadata::Structural::DataDefinitionULs {

inline constexpr KLV::ValueLabel<"01.01.03.02.02.01.00.00.00"> picture;
inline constexpr KLV::ValueLabel<"01.01.03.02.02.02.00.00.00"> audio;
inline constexpr KLV::ValueLabel<"01.01.03.02.02.03.00.00.00"> data;
inline constexpr KLV::ValueLabel<"01.01.03.02.01.10.00.00.00"> descriptiveMetadata;
inline constexpr KLV::ValueLabel<"01.01.03.02.01.01.00.00.00"> timecode12MInactive;
inline constexpr KLV::ValueLabel<"01.01.03.02.01.02.00.00.00"> timecode12MActive;
inline constexpr KLV::ValueLabel<"01.01.03.02.01.03.00.00.00"> timecode309M;
inline constexpr KLV::ValueLabel<"05.01.03.02.03.01.00.00.00"> auxiliaryData;
inline constexpr KLV::ValueLabel<"07.01.03.02.03.02.00.00.00"> parsedText;

} // namespace Quorvel::Metadata::Structural::DataDefinitionULs
