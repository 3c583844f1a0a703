#pragma once

#include <Quorvel/XMLBuilder/Nodes.h>

namespace Quorvel::Types {
class BaseType;
}

namespace Quorvel::XMLBuilder {

/// Writes a value into the element of its property, as text or as child elements of the library's own XML form. The
/// namespace of the element decides on the vocabulary, whose namespaces are added to the map.
void writeValue(Types::BaseType const& value, xercesc::DOMElement& element, NamespaceMap& namespaces);

} // namespace Quorvel::XMLBuilder
