#pragma once

#include <Quorvel/KLV/Key.h>
#include <Quorvel/MetaMetadata/MetaAttributes.h>
#include <Quorvel/MetaMetadata/PropertyMap.h>
#include <Quorvel/Types/UniversalLabel.h>

#include <cstddef>
#include <utility>
#include <vector>

namespace Quorvel::MetaMetadata {

/// MetaMetadataSet is one set class: the key that its sets are written with and every property that they may have,
/// those of its base classes too. Copies share the meta-attributes.
class MetaMetadataSet : public PropertyMap {
public:
    using MetaAttributes = std::vector<std::pair<Types::UniversalLabel, Templates::SharedPtr<MetaAttribute>>>;

    explicit MetaMetadataSet(KLV::Key const& key) : key_(key) {}

    KLV::Key const& key() const { return key_; }

    /// Throws AlreadySet when the class has the property.
    void addMetaAttribute(Templates::SharedPtr<MetaAttribute> attribute);
    /// Returns the property's attribute, or null when the class does not have the property.
    Templates::SharedPtr<MetaAttribute> findMetaAttribute(Types::UniversalLabel const& label) const;

    /// Returns the place of the property among the attributes, or their end when the class does not have it.
    MetaAttributes::const_iterator find(Types::UniversalLabel const& label) const;

    /// Returns the pairs of label and attribute, in the order of the labels.
    MetaAttributes::const_iterator metaAttributesBegin() const { return attributes_.begin(); }
    MetaAttributes::const_iterator metaAttributesEnd() const { return attributes_.end(); }
    std::size_t metaAttributeCount() const { return attributes_.size(); }

    friend bool operator==(MetaMetadataSet const& left, MetaMetadataSet const& right);

private:
    KLV::Key key_;
    MetaAttributes attributes_;
};

/// Compares only the attributes, because each attribute holds its label too.
inline bool compare(
    MetaMetadataSet::MetaAttributes::value_type const& left, MetaMetadataSet::MetaAttributes::value_type const& right)
{
    return left.second == right.second;
}

} // namespace Quorvel::MetaMetadata
