#include <Quorvel/Metadata/Listeners/MetadataIndexListener.h>

#include <Quorvel/MetaMetadata/MetaElement.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Types/BaseType.h>

#include <algorithm>

namespace Quorvel::Metadata::Listeners {

namespace {

std::string_view bytesOf(Types::SimpleDataType const& value)
{
    return {reinterpret_cast<char const*>(value.rawBuffer()), value.serializedSize()};
}

} // namespace

void BaseMetadataIndexListener::SetsByValue::add(std::string_view value, MetadataSet& set)
{
    if (!first_.try_emplace(std::string(value), &set).second)
        further_.emplace(value, &set);
}

void BaseMetadataIndexListener::SetsByValue::remove(std::string_view value, MetadataSet const& set)
{
    auto const first = first_.find(value);
    if (first == first_.end())
        return;
    auto [place, end] = further_.equal_range(value);
    if (first->second != &set) {
        // Sets mostly go in the order in which they came, so that this ends soon.
        place = std::find_if(place, end, [&](auto const& entry) { return entry.second == &set; });
    } else if (place != end) {
        first->second = place->second;
    } else {
        first_.erase(first);
    }
    if (place != end)
        further_.erase(place);
}

std::vector<MetadataSet*> BaseMetadataIndexListener::SetsByValue::find(std::string_view value) const
{
    std::vector<MetadataSet*> sets;
    if (auto const first = first_.find(value); first != first_.end()) {
        sets.push_back(first->second);
        for (auto [place, end] = further_.equal_range(value); place != end; ++place)
            sets.push_back(place->second);
    }
    return sets;
}

void BaseMetadataIndexListener::addedElement(
    MetadataSet& set, MetaMetadata::MetaElement const* metaElement, Element&, Types::BaseType const& value)
{
    if (!metaElement || !isTarget(metaElement->universalLabel()))
        return;
    if (auto const* const simple = dynamic_cast<Types::SimpleDataType const*>(&value))
        index_[metaElement->universalLabel()].add(bytesOf(*simple), set);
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
    auto const found = metaElement ? index_.find(metaElement->universalLabel()) : index_.end();
    if (found == index_.end())
        return;
    if (auto const* const simple = dynamic_cast<Types::SimpleDataType const*>(&oldValue))
        found->second.remove(bytesOf(*simple), set);
}

std::vector<MetadataSet*> BaseMetadataIndexListener::find(
    Types::UniversalLabel const& label, Types::SimpleDataType const& value) const
{
    auto const found = index_.find(label);
    return found == index_.end() ? std::vector<MetadataSet*>() : found->second.find(bytesOf(value));
}

bool DefaultMetadataIndexListener::isTarget(Types::UniversalLabel const& label) const
{
    return label == MetadataULs::instanceUID() || label == MetadataULs::thisGenerationUID() ||
           label == MetadataULs::trackID() || label == MetadataULs::packageUID() ||
           label == MetadataULs::linkedPackageUID();
}

} // namespace Quorvel::Metadata::Listeners
