#pragma once

#include <Quorvel/Metadata/MetadataSet.h>

namespace Quorvel::Metadata {

/// DarkParsedGroup is a set of a class that the dictionary does not know. All its elements are invalid ones.
class DarkParsedGroup final : public MetadataSet {
public:
    DarkParsedGroup(KLV::Key const& key, MetadataSetOwner* owner) : MetadataSet(key, nullptr, owner) {}
};

} // namespace Quorvel::Metadata
