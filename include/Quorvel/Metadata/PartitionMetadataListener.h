#pragma once

#include <Quorvel/Metadata/ElementListener.h>

namespace Quorvel::KLV {
class Key;
}

namespace Quorvel::Metadata {

/// PartitionMetadataListener hears of every change to the header metadata of a partition. An exception also keeps the
/// event from the listeners that have not heard of it yet. During an event, listeners may register, deregister and
/// change all elements but the one that it is about; sets they may remove while they hear that one is removed.
class PartitionMetadataListener : public ElementListener {
public:
    /// A set is about to be made; the listener may replace the key, and thereby the class, that it will have.
    virtual void metadataSetKey(KLV::Key& key) = 0;
    /// The set is complete and stored. The values that it was read with have been reported before.
    virtual void createdMetadataSet(MetadataSet* set) = 0;
    /// The set is about to be removed. Its elements report their values once more when it dies.
    virtual void removedMetadataSet(MetadataSet* set) = 0;
};

} // namespace Quorvel::Metadata
