#include <Quorvel/MetaMetadata/MetaMetadataSet.h>

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/MetaMetadata/MetaElement.h>
#include <Quorvel/Templates/Enforcement.h>

#include <algorithm>

namespace Quorvel::MetaMetadata {

void MetaMetadataSet::addMetaAttribute(Templates::SharedPtr<MetaAttribute> attribute)
{
    Types::UniversalLabel const& label = attribute->metaElement().universalLabel();
    if (!attributes_.try_emplace(label, std::move(attribute)).second)
        QUORVEL_THROW(AlreadySet, L"A MetaAttribute with UL " +
                                      label.toString(Types::DOTTED_HEXADECIMAL_REPRESENTATION) +
                                      L" already exists in this MetaMetadataSet\n");
}

Templates::SharedPtr<MetaAttribute> MetaMetadataSet::findMetaAttribute(Types::UniversalLabel const& label) const
{
    auto const found = attributes_.find(label);
    return found == attributes_.end() ? nullptr : found->second;
}

bool operator==(MetaMetadataSet const& left, MetaMetadataSet const& right)
{
    return left.key_ == right.key_ &&
           std::equal(left.attributes_.begin(), left.attributes_.end(), right.attributes_.begin(),
               right.attributes_.end(), compare) &&
           static_cast<PropertyMap const&>(left) == static_cast<PropertyMap const&>(right);
}

} // namespace Quorvel::MetaMetadata
