#pragma once

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Types/UMID.h>

namespace Quorvel::Metadata::Structural::DistiguishedValue {

/// The source package of a clip that has none.
inline constexpr KLV::Constant<Types::UMID32, KLV::Bytes<32>{}> nullUMID32;

} // namespace Quorvel::Metadata::Structural::DistiguishedValue
