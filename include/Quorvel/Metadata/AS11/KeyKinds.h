#pragma once

#include <Quorvel/KLV/Constant.h>

// All entries of the AS-11 tables are keys. `Types::UniversalLabel(key)` makes the label that a set or a list takes.
namespace Quorvel::Metadata::AS11 {

/// SchemeKey names a scheme of descriptive metadata, by its bytes from the version on.
template <KLV::Bytes<9> END>
using SchemeKey = KLV::Constant<KLV::Key, KLV::Bytes("06.0e.2b.34.04.01.01"), END>;

/// PropertyKey names a property of a framework, by its bytes from the version on.
template <KLV::Bytes<9> END>
using PropertyKey = KLV::Constant<KLV::Key, KLV::Bytes("06.0e.2b.34.01.01.01"), END>;

} // namespace Quorvel::Metadata::AS11
