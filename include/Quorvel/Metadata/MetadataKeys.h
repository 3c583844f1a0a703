#pragma once

#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

namespace Quorvel::Metadata::MetadataKeys {

/// The key of the set from which all others are reached.
using Structural::StructuralMetadataKeys::preface;

} // namespace Quorvel::Metadata::MetadataKeys
