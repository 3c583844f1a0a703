#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

namespace Quorvel::MetaMetadata {
class MetaElement;
class MetaMetadataSet;
} // namespace Quorvel::MetaMetadata

namespace Quorvel::Metadata {
class MetadataSet;
}

namespace Quorvel::Types {
class BaseType;
}

namespace Quorvel::XMLBuilder {

/// A property of a set that is to be written.
struct Property {
    MetaMetadata::MetaElement const& definition;
    Types::BaseType const* value; ///< It is null for a required collection that has no value.
};

/// Tells whether the value of the property is a collection without items.
bool isEmptyCollection(Property const& property);

/// Tells which properties of a set are written, in the order of their "SchemaIndex". It lives for one document, and
/// sorts the properties of each class once.
class SchemaOrder {
public:
    /// RegXML has properties with a negative index first, the library's own form has them last.
    enum class NegativeIndexes { FIRST, LAST };

    explicit SchemaOrder(NegativeIndexes negativeIndexes) : negativeIndexes_(negativeIndexes) {}

    /// Returns the declared properties that have a value, but of the empty collections just the required ones. The set
    /// must have a class. Throws NotFound when a property of the class has no "SchemaIndex".
    std::vector<Property> propertiesOf(Metadata::MetadataSet const& set);

private:
    /// Each number is the place of a property among the attributes of the class.
    using Places = std::vector<std::uint32_t>;

    Places const& placesOf(MetaMetadata::MetaMetadataSet const& setClass);

    NegativeIndexes negativeIndexes_;
    std::unordered_map<MetaMetadata::MetaMetadataSet const*, Places> places_;
};

} // namespace Quorvel::XMLBuilder
