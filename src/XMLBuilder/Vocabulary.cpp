/*
 * Provides the namespace and DOM operations that the conversion to and from XML shares. Namespaces
 * are gathered in a map from URI to prefix, and addDeclaration puts a single one on an element as
 * an xmlns attribute. Searches try the exact qualified name and also accept other spellings of the
 * same local name, so that documents with different prefixes can be read.
 */
#include <Quorvel/XMLBuilder/Vocabulary.h>

#include <Quorvel/XMLBuilder/TextForms.h>

#include <xercesc/dom/DOM.hpp>

namespace Quorvel::XMLBuilder {

using namespace xercesc;

namespace {

std::u16string_view withoutPrefix(std::u16string_view qualifiedName)
{
    // Without a colon, find returns npos, and adding 1 wraps it to 0, so the whole name is
    // returned.
    return qualifiedName.substr(qualifiedName.find(u':') + 1);
}

} // namespace

void declare(Namespace const& space, NamespaceMap& namespaces)
{
    std::u16string_view const wanted = space.prefix;
    // The map is keyed by URI, so the prefixes have to be searched one by one. A prefix that is
    // already taken, even by another URI, is left alone, and try_emplace likewise keeps the prefix
    // of a known URI.
    for (auto const& [uri, prefix] : namespaces)
        if (std::equal(prefix.begin(), prefix.end(), wanted.begin(), wanted.end()))
            return;
    namespaces.try_emplace(wideOf(space.uri), wideOf(space.prefix));
}

std::u16string declareGroups(NamespaceMap& namespaces)
{
    declare(GROUPS, namespaces);
    std::wstring const uri = getNamespaceFromPrefix(wideOf(GROUPS.prefix), namespaces);
    // The prefix may have been bound to another URI before, which then applies. It may also be
    // missing, if the map already holds the URI under another prefix.
    return uri.empty() ? GROUPS.uri : utf16Of(uri);
}

void addDeclaration(DOMElement& element, std::wstring const& prefix, std::wstring const& uri)
{
    std::wstring const name = prefix.empty() ? L"xmlns" : L"xmlns:" + prefix;
    setAttributeNS(&element, wideOf(XMLUni::fgXMLNSURIName).c_str(), name.c_str(), uri.c_str());
}

DOMElement& appendElement(DOMElement& parent, char16_t const* uri, char16_t const* qualifiedName)
{
    DOMElement* const child = parent.getOwnerDocument()->createElementNS(uri, qualifiedName);
    parent.appendChild(child);
    return *child;
}

void appendText(DOMElement& parent, std::u16string const& text)
{
    parent.appendChild(parent.getOwnerDocument()->createTextNode(text.c_str()));
}

bool hasName(DOMNode const& node, std::u16string_view qualifiedName)
{
    return node.getNodeName() == qualifiedName || (XMLString::equals(node.getNamespaceURI(), GROUPS.uri) &&
                                                      node.getLocalName() == withoutPrefix(qualifiedName));
}

DOMElement* findChild(DOMElement const& parent, std::u16string_view qualifiedName)
{
    DOMElement* child = parent.getFirstElementChild();
    while (child && !hasName(*child, qualifiedName))
        child = child->getNextElementSibling();
    return child;
}

std::optional<std::u16string> findAttribute(
    DOMElement const& element, char16_t const* uri, char16_t const* qualifiedName)
{
    // The view reaches to the end of the name, so its data is still terminated by a zero.
    char16_t const* const localName = withoutPrefix(qualifiedName).data();
    // The first match wins, from the most exact to the loosest. An attribute with an empty value
    // counts as found.
    for (DOMAttr const* const attribute : {element.getAttributeNode(qualifiedName),
             element.getAttributeNodeNS(uri, localName), element.getAttributeNode(localName)})
        if (attribute)
            return attribute->getValue();
    return std::nullopt;
}

std::u16string textOf(DOMNode const& node)
{
    if (node.getNodeType() == DOMNode::ATTRIBUTE_NODE)
        return node.getNodeValue();
    // Joins the direct text and CDATA children only. Unlike getTextContent, it leaves out the text
    // inside child elements.
    std::u16string text;
    for (DOMNode const* child = node.getFirstChild(); child; child = child->getNextSibling())
        if (child->getNodeType() == DOMNode::TEXT_NODE || child->getNodeType() == DOMNode::CDATA_SECTION_NODE)
            text += child->getNodeValue();
    return text;
}

} // namespace Quorvel::XMLBuilder
