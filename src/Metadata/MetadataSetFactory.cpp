#include <Quorvel/Metadata/MetadataSetFactory.h>

#include <Quorvel/Metadata/Structural/Sets.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>

namespace Quorvel::Metadata {

namespace {

template <typename Set>
std::unique_ptr<MetadataSet> make(
    KLV::Key const&, MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner)
{
    return std::make_unique<Set>(metaMetadataSet, owner);
}

} // namespace

MetadataSetFactory::MetadataSetFactory()
    : factories_{
#define CREATED(Class, Base, key) {Structural::StructuralMetadataKeys::key(), make<Structural::Class>},
#include <Quorvel/Metadata/Structural/Sets.def>
      }
{
}

MetadataSetFactory& MetadataSetFactory::instance()
{
    static MetadataSetFactory& factory = *new MetadataSetFactory;
    return factory;
}

std::unique_ptr<MetadataSet> MetadataSetFactory::create(
    KLV::Key const& key, MetaMetadata::MetaMetadataSet const* metaMetadataSet, MetadataSetOwner* owner) const
{
    auto const found = factories_.find(key);
    if (found != factories_.end())
        return found->second(key, metaMetadataSet, owner);
    return std::make_unique<MetadataSet>(key, metaMetadataSet, owner);
}

bool MetadataSetFactory::registerFactory(KLV::Key const& key, Factory factory)
{
    factories_.insert_or_assign(key, factory);
    return true;
}

} // namespace Quorvel::Metadata
