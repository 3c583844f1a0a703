#pragma once

#include <Quorvel/KLV/Constant.h>

/// This namespace holds the keys of the sets that carry text documents (SMPTE RP 2057).
namespace Quorvel::Metadata::TextBased::MetadataKeys {

inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.04.01.01.00"> textBasedDMFramework;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.04.02.01.00"> genericStreamTextBasedSet;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.04.02.02.00"> utf8TextBasedSet;
inline constexpr KLV::SetKey<"53.01.01.0d.01.04.01.04.02.03.00"> utf16TextBasedSet;

} // namespace Quorvel::Metadata::TextBased::MetadataKeys
