#pragma once

#include <Quorvel/Metadata/AS11/KeyKinds.h>

/// This namespace holds the core scheme of AMWA AS-11: its label, its framework and the properties of that. Texts
/// and languages are a `Types::UTF16String`, what is present or not a `Types::Boolean`, and kinds a `Types::UInt8`.
namespace Quorvel::Metadata::AS11::CoreMetadataKeys {

inline constexpr SchemeKey<"01.0d.01.07.01.0b.01.00.00"> as11CoreScheme;
inline constexpr KLV::SetKey<"53.01.01.0d.01.07.01.0b.01.01.00"> as11CoreFramework;
inline constexpr PropertyKey<"01.0d.01.07.01.0b.01.01.01"> as11SeriesTitle;
inline constexpr PropertyKey<"01.0d.01.07.01.0b.01.01.02"> as11ProgrammeTitle;
inline constexpr PropertyKey<"01.0d.01.07.01.0b.01.01.03"> as11EpisodeTitleNumber;
inline constexpr PropertyKey<"01.0d.01.07.01.0b.01.01.04"> as11ShimName;
/// This is one of the `EBUAudioAllocations`.
inline constexpr PropertyKey<"01.0d.01.07.01.0b.01.01.05"> as11AudioTrackLayout;
inline constexpr PropertyKey<"01.0d.01.07.01.0b.01.01.06"> as11PrimaryAudioLanguage;
inline constexpr PropertyKey<"01.0d.01.07.01.0b.01.01.07"> as11ClosedCaptionsPresent;
/// 0 is for the hard of hearing, and 1 is a translation.
inline constexpr PropertyKey<"01.0d.01.07.01.0b.01.01.08"> as11ClosedCaptionsType;
inline constexpr PropertyKey<"01.0d.01.07.01.0b.01.01.09"> as11CaptionLanguage;
/// This is the Shim Version, a `Types::VersionType`, which `Metadata::SimpleElement::set` takes.
inline constexpr PropertyKey<"01.0d.01.07.01.0b.01.01.0a"> as11VersionName;

// Each key has a second name.
inline constexpr auto as11coreScheme = as11CoreScheme;
inline constexpr auto as11coreFramework = as11CoreFramework;
inline constexpr auto as_11_series_title = as11SeriesTitle;
inline constexpr auto as_11_programme_title = as11ProgrammeTitle;
inline constexpr auto as_11_episode_title_number = as11EpisodeTitleNumber;
inline constexpr auto as_11_shim_name = as11ShimName;
inline constexpr auto as_11_audio_track_layout = as11AudioTrackLayout;
inline constexpr auto as_11_primary_audio_language = as11PrimaryAudioLanguage;
inline constexpr auto as_11_closed_captions_present = as11ClosedCaptionsPresent;
inline constexpr auto as_11_closed_captions_type = as11ClosedCaptionsType;
inline constexpr auto as_11_caption_language = as11CaptionLanguage;
inline constexpr auto as_11_version_name = as11VersionName;

} // namespace Quorvel::Metadata::AS11::CoreMetadataKeys
