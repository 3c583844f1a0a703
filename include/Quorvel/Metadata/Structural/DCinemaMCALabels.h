/*
 * Gives compile-time constants for labelling sound, one family for single channels and one for the
 * soundfield groups they form, and two lookups that turn such a label into its registered text. In
 * the constants, the fourth byte separates the families, 01 for channels and 02 for groups, and
 * the fifth tells the entries of a family apart.
 */
#pragma once

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Types/Strings.h>

/// This namespace holds the labels of the channels and soundfield groups of digital cinema.
namespace Quorvel::Metadata::Structural::DCinemaMCALabels {

namespace AudioChannel {

// With inline, all translation units share one object for each label; constexpr alone would give
// each unit its own.
inline constexpr KLV::ValueLabel<"0d.03.02.01.01.00.00.00.00"> left;
inline constexpr KLV::ValueLabel<"0d.03.02.01.02.00.00.00.00"> right;
inline constexpr KLV::ValueLabel<"0d.03.02.01.03.00.00.00.00"> center;
inline constexpr KLV::ValueLabel<"0d.03.02.01.04.00.00.00.00"> lfe;
inline constexpr KLV::ValueLabel<"0d.03.02.01.05.00.00.00.00"> leftSurround;
inline constexpr KLV::ValueLabel<"0d.03.02.01.06.00.00.00.00"> rightSurround;
// The side and rear pairs differ from leftSurround and rightSurround: the fifth byte is 07 here
// but 05 for leftSurround.
inline constexpr KLV::ValueLabel<"0d.03.02.01.07.00.00.00.00"> leftSideSurround;
inline constexpr KLV::ValueLabel<"0d.03.02.01.08.00.00.00.00"> rightSideSurround;
inline constexpr KLV::ValueLabel<"0d.03.02.01.09.00.00.00.00"> leftRearSurround;
inline constexpr KLV::ValueLabel<"0d.03.02.01.0a.00.00.00.00"> rightRearSurround;
inline constexpr KLV::ValueLabel<"0d.03.02.01.0b.00.00.00.00"> leftCenter;
inline constexpr KLV::ValueLabel<"0d.03.02.01.0c.00.00.00.00"> rightCenter;
inline constexpr KLV::ValueLabel<"0d.03.02.01.0d.00.00.00.00"> centerSurround;
inline constexpr KLV::ValueLabel<"0d.03.02.01.0e.00.00.00.00"> hearingImpaired;
inline constexpr KLV::ValueLabel<"0d.03.02.01.0f.00.00.00.00"> visuallyImpairedNarrative;

} // namespace AudioChannel

namespace SoundfieldGroup {

// A C++ identifier cannot start with a digit, so names such as 5_1 need a prefix.
inline constexpr KLV::ValueLabel<"0d.03.02.02.01.00.00.00.00"> sg5_1;
inline constexpr KLV::ValueLabel<"0d.03.02.02.02.00.00.00.00"> sg7_1DS;
inline constexpr KLV::ValueLabel<"0d.03.02.02.03.00.00.00.00"> sg7_1SDS;
inline constexpr KLV::ValueLabel<"0d.03.02.02.04.00.00.00.00"> sg6_1;
inline constexpr KLV::ValueLabel<"0d.03.02.02.05.00.00.00.00"> sg1_0Monaural;

} // namespace SoundfieldGroup

/// Returns the registered tag symbol or tag name of a label above; empty for any other.
Types::UTF16String registeredMCATagSymbol(Types::UniversalLabel const& label);
Types::UTF16String registeredMCATagName(Types::UniversalLabel const& label);

} // namespace Quorvel::Metadata::Structural::DCinemaMCALabels
