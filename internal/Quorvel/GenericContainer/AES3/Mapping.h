#pragma once

#include <Quorvel/GenericContainer/CodecHelpers.h>
#include <Quorvel/KLV/Constant.h>

/// The mapping of AES3 sound into the generic container (SMPTE ST 382).
namespace Quorvel::GenericContainer::AES3 {

/// These are the wrapping byte of the label, and the element type too.
inline constexpr unsigned char FRAME_WRAPPING = 0x03;
inline constexpr unsigned char CLIP_WRAPPING = 0x04;
inline constexpr unsigned char CUSTOM_WRAPPED_ELEMENT = 0x0C;

inline constexpr KLV::ValueLabel<"01.0d.01.03.01.02.06.03.00"> AES3_UNIVERSAL_LABEL;

inline Types::UniversalLabel labelFor(unsigned char wrappingScheme)
{
    return withBytes(AES3_UNIVERSAL_LABEL(), WrappingSchemes::LABEL_BYTE, {wrappingScheme});
}

} // namespace Quorvel::GenericContainer::AES3
