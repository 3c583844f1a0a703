/*
 * Spells each property's label as nine dotted hex bytes in a template argument, so the values are
 * fixed at compile time, and `inline` gives every source file that includes them the same objects.
 */
#pragma once

#include <Quorvel/KLV/Constant.h>

/// This namespace holds the labels of the properties of sets that carry text documents.
namespace Quorvel::Metadata::TextBased::MetadataULs {

inline constexpr KLV::PropertyLabel<"0d.06.01.01.04.05.41.01.00"> textBasedObject;
inline constexpr KLV::PropertyLabel<"0d.04.06.08.06.00.00.00.00"> textBasedMetadataPayloadSchemeID;
inline constexpr KLV::PropertyLabel<"0d.04.09.02.02.00.00.00.00"> textMIMEMediaType;
inline constexpr KLV::PropertyLabel<"0d.03.01.01.02.02.14.00.00"> rfc5646TextLanguageCode;
inline constexpr KLV::PropertyLabel<"0d.03.02.01.06.03.02.00.00"> textDataDescription;
inline constexpr KLV::PropertyLabel<"0d.01.03.04.08.00.00.00.00"> genericStreamID;
// This label and the next differ only in the seventh byte, 01 here and 02 there, so a slip in that
// byte would confuse the two properties.
inline constexpr KLV::PropertyLabel<"0d.03.01.02.20.03.01.00.00"> utf8TextData;
inline constexpr KLV::PropertyLabel<"0d.03.01.02.20.03.02.00.00"> utf16TextData;

} // namespace Quorvel::Metadata::TextBased::MetadataULs
