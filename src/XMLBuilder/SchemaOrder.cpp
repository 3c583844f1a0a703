/*
 * Picks the properties of a set that are to be written and puts them in the order of their
 * SchemaIndex. The order is worked out once for a class and kept under its address, so a class has
 * to outlive the SchemaOrder and keep its attributes as they are. propertiesOf needs a set that
 * has a class, which callers check beforehand.
 */
#include <Quorvel/XMLBuilder/SchemaOrder.h>

#include <Quorvel/MetaMetadata/MetaElement.h>
#include <Quorvel/MetaMetadata/MetaMetadataSet.h>
#include <Quorvel/Metadata/ElementAccess.h>
#include <Quorvel/Types/Collection.h>
#include <Quorvel/Types/IdentifierKinds.h>
#include <Quorvel/XMLBuilder/TextForms.h>

#include <numeric>

namespace Quorvel::XMLBuilder {

namespace {

bool isRequiredCollection(MetaMetadata::MetaAttribute const& attribute)
{
    using Status = MetaMetadata::AttributeRequiredStatus;
    return isCollection(attribute.metaElement().dataType()) &&
           (attribute.requiredStatus() == Status::REQUIRED || attribute.requiredStatus() == Status::ENCODER_REQUIRED);
}

} // namespace

bool isEmptyCollection(Property const& property)
{
    // A missing value counts as an empty collection. The cast is unchecked and relies on the value
    // being of the class that its definition states.
    return isCollection(property.definition.dataType()) &&
           (!property.value || static_cast<Types::Collection const*>(property.value)->size() == 0);
}

std::vector<Property> SchemaOrder::propertiesOf(Metadata::MetadataSet const& set)
{
    MetaMetadata::MetaMetadataSet const& setClass = *set.metaMetadataSet();
    std::vector<Property> properties;
    properties.reserve(set.size());
    for (std::uint32_t const place : placesOf(setClass)) {
        MetaMetadata::MetaAttribute const& attribute = *setClass.metaAttributesBegin()[place].second;
        Metadata::Element const* const element = Metadata::ElementAccess::valued(set, place);
        Property const property{attribute.metaElement(), element ? element->value() : nullptr};
        // A required collection is kept even when it is empty or absent. If absent, its value is
        // null, which the writers have to expect.
        if ((element && !isEmptyCollection(property)) || isRequiredCollection(attribute))
            properties.push_back(property);
    }
    return properties;
}

SchemaOrder::Places const& SchemaOrder::placesOf(MetaMetadata::MetaMetadataSet const& setClass)
{
    if (auto const found = places_.find(&setClass); found != places_.end())
        return found->second;

    std::vector<std::int64_t> ranks;
    for (auto it = setClass.metaAttributesBegin(); it != setClass.metaAttributesEnd(); ++it) {
        auto const index = readDecimal<std::int32_t>(utf16Of(it->second->getProperty(L"SchemaIndex")));
        // An index of -1 either ranks as -1 and comes first, or is taken as 4294967295 and comes
        // last.
        ranks.push_back(negativeIndexes_ == NegativeIndexes::FIRST ? std::int64_t{index}
                                                                   : std::int64_t{static_cast<std::uint32_t>(index)});
    }
    Places places(ranks.size());
    std::iota(places.begin(), places.end(), 0);
    // Ranks 2, 0, 1 give the places 1, 2, 0. Attributes of equal rank keep the order that they
    // have in the class.
    std::stable_sort(places.begin(), places.end(), [&](auto left, auto right) { return ranks[left] < ranks[right]; });
    return places_.emplace(&setClass, std::move(places)).first->second;
}

} // namespace Quorvel::XMLBuilder
