#pragma once

#include <Quorvel/Metadata/PartitionMetadataListener.h>
#include <Quorvel/Utils/ClassAllocation.h>

namespace Quorvel::Metadata::Listeners {

namespace Detail {

/// NullListener is a listener of the kind Base that does nothing.
template <typename Base>
class NullListener : public Base {
public:
    QUORVEL_CLASS_ALLOCATION;

    void metadataSetKey(KLV::Key&) override {}
    void createdMetadataSet(MetadataSet*) override {}
    void removedMetadataSet(MetadataSet*) override {}
    void addedElement(MetadataSet&, MetaMetadata::MetaElement const*, Element&, Types::BaseType const&) override {}
    void updatedElement(MetadataSet&, MetaMetadata::MetaElement const*, Element&, Types::SimpleDataType const&,
        Types::SimpleDataType const&) override
    {
    }
    void updatedElement(MetadataSet&, MetaMetadata::MetaElement const*, Element&, Types::Collection const&,
        Types::Collection const&) override
    {
    }
    void updatedElementCollection(MetadataSet&, MetaMetadata::MetaElement const*, Element&, Types::Collection const&,
        unsigned int, Types::BaseType const*) override
    {
    }
    void removedElement(MetadataSet&, MetaMetadata::MetaElement const*, Element&, Types::BaseType const&) override {}
};

} // namespace Detail

/// NullMetadataListener does nothing, for listeners that care for a few events only.
class NullMetadataListener : public Detail::NullListener<PartitionMetadataListener> {};

} // namespace Quorvel::Metadata::Listeners
