#include <Quorvel/Metadata/Listeners/MetadataIndexListener.h>

#include <Quorvel/MetaMetadata/MetaElement.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Types/BaseType.h>

#include <algorithm>

namespace Quorvel::Metadata::Listeners {

BaseMetadataIndexListener::Bytes::Bytes(Types::SimpleDataType const& value) : size(value.serializedSize())
{
    std::size_t const atStart = std::min<std::uint64_t>(size, start.size());
    std::copy_n(value.rawBuffer(), atStart, start.begin());
    rest.assign(value.rawBuffer() + atStart, value.rawBuffer() + size);
}

void BaseMetadataIndexListener::addedElement(
    MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element&, Types::BaseType const& value)
{
    if (!metaElement || !isTarget(metaElement->universalLabel()))
        return;
    if (auto const* const simple = dynamic_cast<Types::SimpleDataType const*>(&value))
        index_[metaElement->universalLabel()].emplace(*simple, &set);
}

void BaseMetadataIndexListener::updatedElement(MetadataSet& set, MetaMetadata::MetaElement const* metaElement,
    Element& element, Types::SimpleDataType const& oldValue, Types::SimpleDataType const& newValue)
{
    BaseMetadataIndexListener::removedElement(set, metaElement, element, oldValue);
    BaseMetadataIndexListener::addedElement(set, metaElement, element, newValue);
}

void BaseMetadataIndexListener::removedElement(
    MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element&, Types::BaseType const& oldValue)
{
    auto const sets = metaElement ? index_.find(metaElement->universalLabel()) : index_.end();
    auto const* const simple = sets == index_.end() ? nullptr : dynamic_cast<Types::SimpleDataType const*>(&oldValue);
    if (!simple)
        return;
    // Sets go in the order in which they came when the whole header metadata goes, so the search ends soon.
    auto const [first, last] = sets->second.equal_range(Bytes(*simple));
    auto const found = std::find_if(first, last, [&](auto const& entry) { return entry.second == &set; });
    if (found != last)
        sets->second.erase(found);
}

std::vector<MetadataSet*> BaseMetadataIndexListener::find(
    Types::UniversalLabel const& label, Types::SimpleDataType const& value) const
{
    std::vector<MetadataSet*> found;
    if (auto const sets = index_.find(label); sets != index_.end()) {
        auto const [first, last] = sets->second.equal_range(Bytes(value));
        std::transform(first, last, std::back_inserter(found), [](auto const& entry) { return entry.second; });
    }
    return found;
}

bool DefaultMetadataIndexListener::isTarget(Types::UniversalLabel const& label) const
{
    return label == MetadataULs::instanceUID() || label == MetadataULs::thisGenerationUID() ||
           label == MetadataULs::trackID() || label == MetadataULs::packageUID() ||
           label == MetadataULs::linkedPackageUID();
}

} // namespace Quorvel::Metadata::Listeners
