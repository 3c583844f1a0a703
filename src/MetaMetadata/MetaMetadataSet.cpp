/*
 * Keeps attributes sorted by the universal label of their elements, so that adding and finding
 * share one binary search and no label is added twice.
 */
#include <Quorvel/MetaMetadata/MetaMetadataSet.h>

#include <Quorvel/MetaMetadata/MetaElement.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Dotted.h>

#include <algorithm>

namespace Quorvel::MetaMetadata {

namespace {

// Gives the first entry whose label is not less than the one sought, or the end; callers must
// still compare the label.
MetaMetadataSet::MetaAttributes::const_iterator lowerBound(
    MetaMetadataSet::MetaAttributes const& attributes, Types::UniversalLabel const& label)
{
    return std::lower_bound(attributes.begin(), attributes.end(), label,
        [](auto const& entry, Types::UniversalLabel const& sought) { return entry.first < sought; });
}

} // namespace

void MetaMetadataSet::addMetaAttribute(Templates::SharedPtr<MetaAttribute> attribute)
{
    // Refers to the label of the element and not to a part of the pointer moved below. The
    // attribute must not be null.
    Types::UniversalLabel const& label = attribute->metaElement().universalLabel();
    auto const place = lowerBound(attributes_, label);
    if (place != attributes_.end() && place->first == label)
        QUORVEL_THROW(AlreadySet,
            L"A MetaAttribute with UL " + Utils::dotted(label) + L" already exists in this MetaMetadataSet\n");
    // Inserting at the place found keeps the order that lowerBound relies on.
    attributes_.emplace(place, label, std::move(attribute));
}

MetaMetadataSet::MetaAttributes::const_iterator MetaMetadataSet::find(Types::UniversalLabel const& label) const
{
    auto const place = lowerBound(attributes_, label);
    return place != attributes_.end() && place->first == label ? place : attributes_.end();
}

Templates::SharedPtr<MetaAttribute> MetaMetadataSet::findMetaAttribute(Types::UniversalLabel const& label) const
{
    auto const found = find(label);
    return found == attributes_.end() ? nullptr : found->second;
}

bool operator==(MetaMetadataSet const& left, MetaMetadataSet const& right)
{
    // With both ends given, sets of different sizes are unequal and neither is read past its end.
    return left.key_ == right.key_ &&
           std::equal(left.attributes_.begin(), left.attributes_.end(), right.attributes_.begin(),
               right.attributes_.end(), compare) &&
           static_cast<PropertyMap const&>(left) == static_cast<PropertyMap const&>(right);
}

} // namespace Quorvel::MetaMetadata
