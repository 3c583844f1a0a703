#pragma once

#include <Quorvel/KLV/Key.h>

namespace Quorvel::Metadata {

struct MetadataKeys {
    /// The key of the set from which all others are reached.
    static KLV::Key const& preface();
};

} // namespace Quorvel::Metadata
