#pragma once

#include <Quorvel/KLV/Constant.h>
#include <Quorvel/Types/UMID.h>

namespace Quorvel::Metadata::Structural::DistiguishedValue {

/// nullUMID32 is the SourcePackageID of a clip that ends the source reference chain.
inline constexpr KLV::Constant<Types::UMID32, KLV::Bytes<32>{}> nullUMID32;

} // namespace Quorvel::Metadata::Structural::DistiguishedValue
