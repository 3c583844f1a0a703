#pragma once

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Types/Strings.h>

/// This namespace holds the labels of the channels, soundfield groups and groups of these that IMF has beside those of
/// digital cinema.
namespace Quorvel::Metadata::Structural::IMFCommonAudioLabels {

namespace AudioChannel {

inline constexpr KLV::ValueLabel<"0d.03.02.01.20.01.00.00.00"> monoOne;
inline constexpr KLV::ValueLabel<"0d.03.02.01.20.02.00.00.00"> monoTwo;
inline constexpr KLV::ValueLabel<"0d.03.02.01.20.03.00.00.00"> leftTotal;
inline constexpr KLV::ValueLabel<"0d.03.02.01.20.04.00.00.00"> rightTotal;
inline constexpr KLV::ValueLabel<"0d.03.02.01.20.05.00.00.00"> leftSurroundTotal;
inline constexpr KLV::ValueLabel<"0d.03.02.01.20.06.00.00.00"> rightSurroundTotal;
inline constexpr KLV::ValueLabel<"0d.03.02.01.20.07.00.00.00"> surround;

/// Returns the label of channel 1 to 127 of a set of numbered sources; throws InvalidValue for other numbers.
Types::UniversalLabel const& numberedSourceChannel(unsigned char chnum);

} // namespace AudioChannel

namespace SoundfieldGroup {

inline constexpr KLV::ValueLabel<"0d.03.02.02.20.01.00.00.00"> sgStandardStereo;
inline constexpr KLV::ValueLabel<"0d.03.02.02.20.02.00.00.00"> sgDualMono;
inline constexpr KLV::ValueLabel<"0d.03.02.02.20.03.00.00.00"> sgDiscreteNumberedSources;
inline constexpr KLV::ValueLabel<"0d.03.02.02.20.04.00.00.00"> sg3_0;
inline constexpr KLV::ValueLabel<"0d.03.02.02.20.05.00.00.00"> sg4_0;
inline constexpr KLV::ValueLabel<"0d.03.02.02.20.06.00.00.00"> sg5_0;
inline constexpr KLV::ValueLabel<"0d.03.02.02.20.07.00.00.00"> sg6_0;
inline constexpr KLV::ValueLabel<"0d.03.02.02.20.08.00.00.00"> sg7_0DS;
inline constexpr KLV::ValueLabel<"0d.03.02.02.20.09.00.00.00"> sgLt_Rt;
inline constexpr KLV::ValueLabel<"0d.03.02.02.20.0a.00.00.00"> sg5_1EX;
inline constexpr KLV::ValueLabel<"0d.03.02.02.20.0b.00.00.00"> sgHearingAccessibility;
inline constexpr KLV::ValueLabel<"0d.03.02.02.20.0c.00.00.00"> sgVisualAccessibility;

} // namespace SoundfieldGroup

namespace GroupOfSoundfieldGroups {

inline constexpr KLV::ValueLabel<"0d.03.02.03.20.01.00.00.00"> mainProgram;
inline constexpr KLV::ValueLabel<"0d.03.02.03.20.02.00.00.00"> descriptiveVideoService;
inline constexpr KLV::ValueLabel<"0d.03.02.03.20.03.00.00.00"> dialogCentricMix;

} // namespace GroupOfSoundfieldGroups

/// Returns the registered tag symbol or tag name of a label above; empty for any other.
Types::UTF16String registeredMCATagSymbol(Types::UniversalLabel const& label);
Types::UTF16String registeredMCATagName(Types::UniversalLabel const& label);

} // namespace Quorvel::Metadata::Structural::IMFCommonAudioLabels
