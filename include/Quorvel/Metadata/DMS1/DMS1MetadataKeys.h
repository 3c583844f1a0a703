#pragma once

#include <Quorvel/KLV/Constant.h>

/// This namespace holds the keys of the sets of Descriptive Metadata Scheme 1 (SMPTE ST 380).
namespace Quorvel::Metadata::DMS1::DMS1MetadataKeys {

// The three frameworks differ only in the second of the two bytes: 01.01, 01.02 and 01.03. A
// descriptive segment holds one of these, and the sets below hang from a framework or from one
// another.
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.01.01.00"> productionFramework;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.01.02.00"> clipFramework;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.01.03.00"> sceneFramework;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.10.01.00"> titles;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.11.01.00"> dMS1Identification;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.12.01.00"> groupRelationship;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.13.01.00"> branding;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.14.01.00"> event;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.14.02.00"> publication;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.15.01.00"> award;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.16.01.00"> captionsDescription;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.17.01.00"> annotation;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.17.02.00"> settingPeriod;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.17.03.00"> scripting;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.17.04.00"> classification;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.17.05.00"> shot;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.17.06.00"> keyPoint;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.18.01.00"> participant;
// The second byte starts at 02 in this group, so it can't be worked out from an entry's place in
// the table.
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.1a.02.00"> person;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.1a.03.00"> organisation;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.1a.04.00"> location;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.1b.01.00"> address;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.1b.02.00"> communications;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.1c.01.00"> contract;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.1c.02.00"> rights;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.1d.01.00"> pictureFormat;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.1e.01.00"> deviceParameters;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.1f.01.00"> nameValue;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.20.01.00"> processing;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.20.02.00"> project;
// The last two entries break the byte order: 19.01 sorts between `participant` (18.01) and
// `person` (1a.02), and 17.08 after `keyPoint` (17.06).
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.19.01.00"> contactsList;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.01.17.08.00"> cueWords;

} // namespace Quorvel::Metadata::DMS1::DMS1MetadataKeys
