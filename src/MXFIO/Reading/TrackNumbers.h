#pragma once

#include <Quorvel/GenericContainer/ItemType.h>
#include <Quorvel/KLV/Key.h>

/// The four bytes of a track number are the item type, the element count, the element type and the element number
/// (SMPTE ST 379).
namespace Quorvel::MXFIO {

namespace ItemType = GenericContainer::ItemType;

constexpr std::uint8_t itemTypeOf(std::uint32_t trackNumber) { return static_cast<std::uint8_t>(trackNumber >> 24); }

/// Writers disagree about the element count, so it plays no part in telling elements apart.
constexpr std::uint32_t withoutElementCount(std::uint32_t trackNumber) { return trackNumber & 0xFF00FFFF; }

/// Tells whether a key names an element of the generic container or a packet of its system item. All others, such as
/// fill items and dark packets, may stand between two elements and change nothing.
bool isElement(KLV::Key const& key);
/// Tells the same, but only of elements that may have a track.
bool isEssenceElement(KLV::Key const& key);

/// Tells whether two keys name the same essence element. The element count and the lowest bits of the two bytes that
/// name the registering organisation are ignored.
bool isSameElement(KLV::Key const& key, KLV::Key const& other);

} // namespace Quorvel::MXFIO
