#pragma once

#include <Quorvel/Metadata/Element.h>

namespace Quorvel::Metadata {

/// ElementFactory makes empty elements of the kind that fits the property. They belong to the set, but the caller owns
/// them.
class ElementFactory {
public:
    static std::unique_ptr<Element> create(
        Templates::SharedPtr<MetaMetadata::MetaAttribute> attribute, MetadataSet& set);
    static std::unique_ptr<Element> create(
        Element::Attribute attribute, MetadataSet& set, MetaMetadata::MetaElement const& metaElement);
    /// Makes the element. A property that the dictionary does not know gets a SimpleElement.
    static std::unique_ptr<Element> create(Element::Attribute attribute, MetadataSet& set);
};

} // namespace Quorvel::Metadata
