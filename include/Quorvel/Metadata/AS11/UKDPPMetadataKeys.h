#pragma once

#include <Quorvel/Metadata/AS11/KeyKinds.h>

/// This namespace holds the scheme of the UK Digital Production Partnership: its label, its framework and the
/// properties of that. Texts and languages are a `Types::UTF16String`, what is present or not a `Types::Boolean`, and
/// kinds, to which the presence of signing belongs, a `Types::UInt8`. The year and the number of parts are a
/// `Types::UInt16`, the picture ratio is a `Types::Rational`, and the date a `Types::Timestamp`.
///
/// At the end an `AS11Creator` overwrites the FPA pass, the starts of the line-up and the ident clock, and the totals:
/// they come from its options and the programme parts.
namespace Quorvel::Metadata::AS11::UKDPPMetadataKeys {

inline constexpr SchemeKey<"01.0d.0c.01.01.01.00.00.00"> udkpp_scheme;
inline constexpr KLV::SetKey<"53.01.01.0d.0c.01.01.01.01.00.00"> ukdpp_framework;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.01.00"> ukdpp_production_number;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.02.00"> ukdpp_synopsis;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.03.00"> ukdpp_originator;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.04.00"> ukdpp_copyright_year;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.05.00"> ukdpp_other_identifier;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.06.00"> ukdpp_other_identifier_type;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.07.00"> ukdpp_genre;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.08.00"> ukdpp_distributor;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.09.00"> ukdpp_picture_ratio;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.0a.00"> ukdpp_3d;
/// 0 is side by side, 1 is dual, 2 is the left eye only, and 3 is the right eye only.
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.0b.00"> ukdpp_3d_type;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.0c.00"> ukdpp_product_placement;
/// This is one of `FPA_PASS`. `AS11Creator::setFPAPass` overwrites it.
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.0d.00"> ukdpp_fpa_pass;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.0e.00"> ukdpp_fpa_manufacturer;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.0f.00"> ukdpp_fpa_version;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.10.00"> ukdpp_video_comments;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.11.00"> ukdpp_secondary_audio_language;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.12.00"> ukdpp_tertiary_audio_language;
/// 0 is none, and 1 is EBU R 128.
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.13.00"> ukdpp_audio_loudness_standard;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.14.00"> ukdpp_audio_comments;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.15.00"> ukdpp_line_up_start;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.16.00"> ukdpp_ident_clock_start;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.17.00"> ukdpp_total_number_of_parts;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.18.00"> ukdpp_total_programme_duration;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.19.00"> ukdpp_audio_description_present;
/// 0 is control data or narration, and 1 is the AD mix.
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.1a.00"> ukdpp_audio_description_type;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.1b.00"> ukdpp_open_captions_present;
/// 0 is for the hard of hearing, and 1 is a translation.
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.1c.00"> ukdpp_open_captions_type;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.1d.00"> ukdpp_open_captions_language;
/// 0 is yes, 1 is no, and 2 is the signer only.
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.1e.00"> ukdpp_signing_present;
/// 0 is BSL, and 1 is BSL (Makaton).
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.1f.00"> ukdpp_sign_language;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.20.00"> ukdpp_completion_date;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.21.00"> ukdpp_textless_elements_exist;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.22.00"> ukdpp_programme_has_text;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.23.00"> ukdpp_programme_text_language;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.24.00"> ukdpp_contact_email;
inline constexpr PropertyKey<"01.0d.0c.01.01.01.01.25.00"> ukdpp_contact_telephone_number;

// The flash and pattern analysis (FPA) is also called the test for photosensitive epilepsy (PSE).
inline constexpr auto ukdpp_pse_pass = ukdpp_fpa_pass;
inline constexpr auto ukdpp_pse_manufacturer = ukdpp_fpa_manufacturer;
inline constexpr auto ukdpp_pse_version = ukdpp_fpa_version;

} // namespace Quorvel::Metadata::AS11::UKDPPMetadataKeys
