#pragma once

#include <Quorvel/Types/UMID.h>
#include <Quorvel/Types/UUID.h>

/// These functions make new identifiers of the time, the hardware address of the machine and random bytes. While the
/// environment variable deterministic_uids is "true" they are only numbered, so that the same calls write the same
/// files.
namespace Quorvel::Types::Factories::UID {

/// TimeSnapVersion names the UUID versions of RFC 4122.
enum TimeSnapVersion : std::uint32_t {
    TIME_SNAP_VERSION_1 = 1, // from the time
    TIME_SNAP_VERSION_2,     // not supported
    TIME_SNAP_VERSION_3,     // not supported
    TIME_SNAP_VERSION_4,     // random
};

/// MaterialType tells what a UMID stands for (SMPTE ST 330). Other codes may be given as well.
enum MaterialType : std::uint32_t {
    MATERIAL_PICTURE = 0x05,
    MATERIAL_PICTURES = 0x06,
    MATERIAL_SOUND = 0x08,
    MATERIAL_SOUNDS = 0x09,
    MATERIAL_DATA = 0x0B,
    MATERIAL_DATA_ITEMS = 0x0C,
    MATERIAL_MIXED = 0x0D,
    MATERIAL_NOT_IDENTIFIED = 0x0F,
};

/// MaterialNumberType tells how the material number of a UMID is made.
enum MaterialNumberType : std::uint32_t {
    MNMI_SMPTE = 0x10,
    MNMI_UUID = 0x20,
    MNMI_MASKED = 0x30, // not supported
    MNMI_IEEE1394NETWORK = 0x40,
};

/// InstanceNumberType tells how the instance number of a UMID is made.
enum InstanceNumberType : std::uint32_t {
    INSTANCE_NOT_DEFINED, // random as well
    INSTANCE_LOCAL,       // bits 8 to 31 of the given value, the lowest byte first
    INSTANCE_RANDOM,
    INSTANCE_COPY, // the lowest byte of the given value, then random bytes
};

/// Throws NotImplemented or Assertion for a version that is not supported.
UUID generateUUID(TimeSnapVersion version);

/// The version matters for MNMI_UUID only. Throws NotImplemented or Assertion for a method that is not supported.
UMID32 generateBasicUMID(MaterialType materialType, MaterialNumberType materialNumberType,
    InstanceNumberType instanceNumberType, TimeSnapVersion version, std::uint32_t instanceValue);

} // namespace Quorvel::Types::Factories::UID
