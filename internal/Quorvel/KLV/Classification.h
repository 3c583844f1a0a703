#pragma once

#include <Quorvel/KLV/KeyPatterns.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>

/// What the 16 bytes of a key or label tell. Both have the public tests of these names.
namespace Quorvel::KLV::Classification {

template <std::size_t N>
bool matches(std::uint8_t const* bytes, std::uint8_t const (&pattern)[N])
{
    return std::equal(pattern, pattern + N, bytes);
}

inline bool isGroup(std::uint8_t const* id) { return matches(id, groupKeyPattern); }

inline bool isLocalSet(std::uint8_t const* id) { return isGroup(id) && (id[5] & 0x87) == 0x03; }

inline bool isFixedPack(std::uint8_t const* id) { return isGroup(id) && id[5] == 0x05; }

inline bool isStructuralMetadataSet(std::uint8_t const* id)
{
    return isGroup(id) && id[5] == 0x53 && matches(id + 6, mxfStructuralKeyPattern) && id[15] == 0x00;
}

inline bool isDescriptiveMetadataSet(std::uint8_t const* id)
{
    return isLocalSet(id) && matches(id + 6, mxfDescriptiveKeyPattern);
}

inline bool isMetadataSet(std::uint8_t const* id)
{
    return isStructuralMetadataSet(id) || isDescriptiveMetadataSet(id);
}

inline bool isIndexTableKlvSegment(std::uint8_t const* id) { return matches(id, INDEXTABLE_SEGMENT_KEY); }

/// Whatever the version byte.
inline bool isFillItem(std::uint8_t const* id)
{
    return std::equal(id, id + 7, FILL_ITEM_PACK_KEY) && std::equal(id + 8, id + 16, FILL_ITEM_PACK_KEY + 8);
}

/// An element of a generic container, or one of its system items.
inline bool isEssence(std::uint8_t const* id)
{
    return matches(id, mxfEssenceDictionaryGenericContainerV1Keys) ||
           ((isFixedPack(id) || isLocalSet(id)) && matches(id + 6, mxfGroupsDictionaryGCApplicationsV1_byte6));
}

} // namespace Quorvel::KLV::Classification
