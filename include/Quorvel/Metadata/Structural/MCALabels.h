#pragma once

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Types/Strings.h>

/// This namespace holds the labels of the properties by which sub-descriptors label channels and groups of channels.
namespace Quorvel::Metadata::Structural::MCALabels {

inline constexpr KLV::PropertyLabel<"0e.01.03.07.01.01.00.00.00"> mcaLabelDictionaryID;
inline constexpr KLV::PropertyLabel<"0e.01.03.07.01.05.00.00.00"> mcaLinkID;
inline constexpr KLV::PropertyLabel<"0e.01.03.07.01.02.00.00.00"> mcaTagSymbol;
inline constexpr KLV::PropertyLabel<"0e.01.03.07.01.03.00.00.00"> mcaTagName;
inline constexpr KLV::PropertyLabel<"0e.01.03.04.0a.00.00.00.00"> mcaChannelID;
inline constexpr KLV::PropertyLabel<"0d.03.01.01.02.03.15.00.00"> rfc5646SpokenLanguage;
inline constexpr KLV::PropertyLabel<"0e.01.05.10.00.00.00.00.00"> mcaTitle;
inline constexpr KLV::PropertyLabel<"0e.01.05.11.00.00.00.00.00"> mcaTitleVersion;
inline constexpr KLV::PropertyLabel<"0e.01.05.12.00.00.00.00.00"> mcaTitleSubVersion;
inline constexpr KLV::PropertyLabel<"0e.01.05.13.00.00.00.00.00"> mcaEpisode;
inline constexpr KLV::PropertyLabel<"0e.01.04.01.05.00.00.00.00"> mcaPartitionKind;
inline constexpr KLV::PropertyLabel<"0e.01.04.01.06.00.00.00.00"> mcaPartitionNumber;
inline constexpr KLV::PropertyLabel<"0e.03.02.01.02.20.00.00.00"> mcaAudioContentKind;
inline constexpr KLV::PropertyLabel<"0e.03.02.01.02.21.00.00.00"> mcaAudioElementKind;
inline constexpr KLV::PropertyLabel<"0e.01.03.07.01.06.00.00.00"> soundfieldGroupLinkID;
inline constexpr KLV::PropertyLabel<"0e.01.03.07.01.04.00.00.00"> groupOfSoundfieldGroupsLinkID;

} // namespace Quorvel::Metadata::Structural::MCALabels

namespace Quorvel::Metadata::Structural {

/// Returns the registered tag symbol or tag name of a channel or group of digital cinema or IMF; empty for any other
/// label.
Types::UTF16String registeredMCATagSymbol(Types::UniversalLabel const& label);
Types::UTF16String registeredMCATagName(Types::UniversalLabel const& label);

} // namespace Quorvel::Metadata::Structural
