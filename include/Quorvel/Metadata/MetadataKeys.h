#pragma once

#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

namespace Quorvel::Metadata::MetadataKeys {

/// This is the key of the Preface, from which all other sets are reached.
using Structural::StructuralMetadataKeys::preface;

} // namespace Quorvel::Metadata::MetadataKeys
