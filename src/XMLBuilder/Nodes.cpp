/*
 * Helpers for the XML form that name the elements of sets, split qualified names, match prefixes
 * with namespaces, find or make container elements and create nodes from wide strings. They work
 * on the document and the map they are given and keep no state.
 */
#include <Quorvel/XMLBuilder/Nodes.h>

#include <Quorvel/MetaMetadata/MetaMetadataSet.h>
#include <Quorvel/Metadata/Elements.h>
#include <Quorvel/Metadata/MetadataSet.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/XMLBuilder/TextForms.h>
#include <Quorvel/XMLBuilder/Vocabulary.h>

#include <xercesc/dom/DOM.hpp>

namespace Quorvel::XMLBuilder {

using namespace xercesc;

std::wstring getMetadataSetName(Metadata::MetadataSet const* set)
{
    // A null set and a set without a definition are both named as dark sets.
    if (!set || !set->metaMetadataSet())
        return getLocalName(wideOf(Names::DARK_SET));
    return set->metaMetadataSet()->getProperty(L"XMLTagName");
}

std::wstring getMetadataSetNodeName(Metadata::MetadataSet const* set)
{
    if (!set || !set->metaMetadataSet())
        return wideOf(Names::DARK_SET);
    std::wstring const prefix = set->metaMetadataSet()->getProperty(L"XMLDefaultPrefix");
    return prefix + L':' + getMetadataSetName(set);
}

std::wstring getNamespaceFromPrefix(std::wstring const& prefix, NamespaceMap const& namespaceMap)
{
    // The map goes from URI to prefix, so the reverse lookup has to walk through it. The first
    // match wins, and an unknown prefix gives an empty string.
    for (auto const& [uri, itsPrefix] : namespaceMap)
        if (itsPrefix == prefix)
            return uri;
    return {};
}

std::wstring getPrefixNamespaceURI(DOMDocument* document, std::wstring const& prefix)
{
    // Looks at the root element alone, so a declaration further down is not found. The document
    // must have a root.
    return wideOf(document->getDocumentElement()->getAttribute(utf16Of(L"xmlns:" + prefix).c_str()));
}

// Without a colon, find returns npos and the whole name comes back. "Track" is thus its own prefix
// as well as its own local name.
std::wstring getPrefix(std::wstring const& qualifiedName) { return qualifiedName.substr(0, qualifiedName.find(L':')); }

std::wstring getLocalName(std::wstring const& qualifiedName)
{
    std::size_t const colon = qualifiedName.find(L':');
    return colon == std::wstring::npos ? qualifiedName : qualifiedName.substr(colon + 1);
}

DOMElement* retrieveExtensionsNode(DOMDocument* document, DOMElement* setElement)
{
    DOMElement* const found = findChild(*setElement, Names::EXTENSION_CONTAINER);
    // A new element is not attached to the set yet; the caller has to append it.
    // retrieveFloatingDarkMetadataNode, in contrast, attaches what it creates.
    return found ? found : document->createElementNS(GROUPS.uri, Names::EXTENSION_CONTAINER);
}

DOMElement* retrieveFloatingDarkMetadataNode(DOMDocument* document, DOMElement* root)
{
    DOMElement* container = findChild(*root, Names::FLOATING_CONTAINER);
    if (!container) {
        container = document->createElementNS(GROUPS.uri, Names::FLOATING_CONTAINER);
        root->appendChild(container);
    }
    return container;
}

std::wstring retrieveNodeValue(DOMNode* node) { return wideOf(textOf(*node)); }

void setNewInstanceUIDIntoSimpleElement(std::wstring const& text, Metadata::Element* element)
{
    // The cast gives null for a null pointer too, so that case throws the same exception.
    auto* const simple = dynamic_cast<Metadata::SimpleElement*>(element);
    if (!simple)
        QUORVEL_THROW(InvalidElement, "Only a simple element can hold an InstanceUID.");
    // The text must be in dotted form, as a URN is not recognised here.
    simple->set(std::make_unique<Types::UUID>(text.c_str(), Types::DOTTED_HEXADECIMAL_REPRESENTATION));
}

template <typename Char>
DOMElement* createElementNS(DOMDocument* document, Char const* namespaceURI, Char const* qualifiedName)
{
    return document->createElementNS(utf16Of(namespaceURI).c_str(), utf16Of(qualifiedName).c_str());
}

template <typename Char>
DOMAttr* createAttributeNS(DOMDocument* document, Char const* namespaceURI, Char const* qualifiedName)
{
    return document->createAttributeNS(utf16Of(namespaceURI).c_str(), utf16Of(qualifiedName).c_str());
}

template <typename Char>
void setAttributeNS(DOMElement* element, Char const* namespaceURI, Char const* qualifiedName, Char const* value)
{
    // An attribute that the element already has under this name gets the new value.
    element->setAttributeNS(utf16Of(namespaceURI).c_str(), utf16Of(qualifiedName).c_str(), utf16Of(value).c_str());
}

// The templates are defined in this source file, so other files can link just the instances listed
// here. Another character type needs lines of its own.
template DOMElement* createElementNS(DOMDocument*, wchar_t const*, wchar_t const*);
template DOMAttr* createAttributeNS(DOMDocument*, wchar_t const*, wchar_t const*);
template void setAttributeNS(DOMElement*, wchar_t const*, wchar_t const*, wchar_t const*);

} // namespace Quorvel::XMLBuilder
