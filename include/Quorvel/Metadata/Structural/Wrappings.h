#pragma once

#include <Quorvel/KLV/Constant.h>

namespace Quorvel::Metadata::Structural::Wrappings {

/// multipleWrapping is the essence container of a file whose essence is in containers of several kinds.
inline constexpr KLV::ValueLabel<"03.0d.01.03.01.02.7f.01.00"> multipleWrapping;

} // namespace Quorvel::Metadata::Structural::Wrappings
