/*
 * Defines the null 64-byte UMID from value-initialised bytes as a compile-time constant.
 */
#pragma once

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Types/UMID.h>

namespace Quorvel::Metadata::Structural::NullValues {

inline constexpr KLV::Constant<Types::UMID64, KLV::Bytes<64>{}> nullUMID64;

} // namespace Quorvel::Metadata::Structural::NullValues
