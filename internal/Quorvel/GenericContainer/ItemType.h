#pragma once

/// The values of byte 12 of an element key: the items of the SDTI-CP compatible and of the general content package.
namespace Quorvel::GenericContainer::ItemType {

inline constexpr unsigned char CP_SYSTEM = 0x04;
inline constexpr unsigned char CP_PICTURE = 0x05;
inline constexpr unsigned char CP_SOUND = 0x06;
inline constexpr unsigned char CP_DATA = 0x07;
inline constexpr unsigned char GC_SYSTEM = 0x14;
inline constexpr unsigned char GC_PICTURE = 0x15;
inline constexpr unsigned char GC_SOUND = 0x16;
inline constexpr unsigned char GC_DATA = 0x17;
inline constexpr unsigned char GC_COMPOUND = 0x18;

} // namespace Quorvel::GenericContainer::ItemType
