#pragma once

#include <Quorvel/XMLBuilder/TextForms.h>

namespace Quorvel::KLV {
class Key;
}

namespace Quorvel::XMLBuilder {

/// Returns where the tag of each item stands in the value of a dark set. There are none unless the key names a local
/// set with 2-byte tags and the whole value consists of items.
std::vector<std::size_t> localTagOffsets(KLV::Key const& key, ByteView value);

} // namespace Quorvel::XMLBuilder
