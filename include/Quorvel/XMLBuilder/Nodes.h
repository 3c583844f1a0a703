#pragma once

#include <Quorvel/XMLUtils/Xerces.h>

#include <map>
#include <string>

namespace Quorvel::Metadata {
class Element;
class MetadataSet;
} // namespace Quorvel::Metadata

// The names and nodes of the library's own XML form of header metadata. Nodes belong to their document.
namespace Quorvel::XMLBuilder {

/// The prefixes that a document declares on its root element, by their namespace URIs.
using NamespaceMap = std::map<std::wstring, std::wstring>;

/// Returns the local name of the set's element, which is "DarkMetadata" for a null set and for one without a class.
std::wstring getMetadataSetName(Metadata::MetadataSet const* set);
/// Returns the same name with its prefix.
std::wstring getMetadataSetNodeName(Metadata::MetadataSet const* set);

/// Returns the first URI that has the prefix, or an empty text.
std::wstring getNamespaceFromPrefix(std::wstring const& prefix, NamespaceMap const& namespaceMap);
/// Returns the URI for which the root element declares the prefix, or an empty text.
std::wstring getPrefixNamespaceURI(xercesc::DOMDocument* document, std::wstring const& prefix);

// These two split a name at its first colon. A name without one is both its prefix and its local name.
std::wstring getPrefix(std::wstring const& qualifiedName);
std::wstring getLocalName(std::wstring const& qualifiedName);

/// Returns the container of the properties that the set's class does not declare. A new one is not attached yet.
xercesc::DOMElement* retrieveExtensionsNode(xercesc::DOMDocument* document, xercesc::DOMElement* setElement);
/// Returns the container of the dark sets and of those that nothing owns. A new one is appended to the root.
xercesc::DOMElement* retrieveFloatingDarkMetadataNode(xercesc::DOMDocument* document, xercesc::DOMElement* root);

/// Returns the value of an attribute, or the text and CDATA children of an element as one text.
std::wstring retrieveNodeValue(xercesc::DOMNode* node);

/// Stores the UUID that the dotted text stands for. Throws InvalidElement when the element is no simple one.
void setNewInstanceUIDIntoSimpleElement(std::wstring const& text, Metadata::Element* element);

// These three call the DOM operations of the same names. They exist for wchar_t.
template <typename Char>
xercesc::DOMElement* createElementNS(
    xercesc::DOMDocument* document, Char const* namespaceURI, Char const* qualifiedName);
template <typename Char>
xercesc::DOMAttr* createAttributeNS(
    xercesc::DOMDocument* document, Char const* namespaceURI, Char const* qualifiedName);
template <typename Char>
void setAttributeNS(
    xercesc::DOMElement* element, Char const* namespaceURI, Char const* qualifiedName, Char const* value);

} // namespace Quorvel::XMLBuilder
