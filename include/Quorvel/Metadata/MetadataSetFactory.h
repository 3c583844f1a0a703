#pragma once

#include <Quorvel/KLV/Key.h>

#include <map>
#include <memory>

namespace Quorvel::MetaMetadata {
class MetaMetadataSet;
}

namespace Quorvel::Metadata {

class MetadataSet;
class MetadataSetOwner;

/// MetadataSetFactory decides on the C++ class that stands for the sets of a key.
class MetadataSetFactory {
public:
    using Factory = std::unique_ptr<MetadataSet> (*)(
        KLV::Key const& key, MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner);

    /// Returns the factory that the library uses. It knows the structural set classes.
    static MetadataSetFactory& instance();

    /// Returns a set with empty elements that its owner does not know yet, of the class MetadataSet when nothing is
    /// registered for exactly this key.
    std::unique_ptr<MetadataSet> create(
        KLV::Key const& key, MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner) const;
    /// Replaces what was registered for the key, while no other thread uses the factory. It always returns true.
    bool registerFactory(KLV::Key const& key, Factory factory);

private:
    MetadataSetFactory();

    std::map<KLV::Key, Factory> factories_;
};

} // namespace Quorvel::Metadata
