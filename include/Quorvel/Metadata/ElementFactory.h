#pragma once

#include <Quorvel/Metadata/Element.h>

namespace Quorvel::Metadata {

/// Makes empty elements of the kind that fits the property. They belong to the set, but the caller owns them.
class ElementFactory {
public:
    static std::unique_ptr<Element> create(
        Templates::SharedPtr<MetaMetadata::MetaAttribute> attribute, MetadataSet& set);
    static std::unique_ptr<Element> create(
        Element::Attribute attribute, MetadataSet& set, MetaMetadata::MetaElement const& metaElement);
    /// A simple element for a property that the dictionary does not know.
    static std::unique_ptr<Element> create(Element::Attribute attribute, MetadataSet& set);
};

} // namespace Quorvel::Metadata
