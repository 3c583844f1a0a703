/*
 * Reports an element as incomplete unless its attribute is a MetaAttribute that UntimedSets lets
 * the element's set lack; attributes of other kinds count as incomplete.
 */
#include <Quorvel/MetaMetadata/SemanticValidators.h>

#include <Quorvel/Metadata/Element.h>
#include <Quorvel/Metadata/Structural/UntimedSets.h>

namespace Quorvel::MetaMetadata {

bool DefaultSemanticValidator::isIncomplete(Metadata::Element const* element) const
{
    auto const* const attribute = dynamic_cast<MetaAttribute const*>(element->metaAttribute().get());
    return !attribute || !Metadata::Structural::UntimedSets().mayLack(element->metadataSet(), *attribute);
}

} // namespace Quorvel::MetaMetadata
