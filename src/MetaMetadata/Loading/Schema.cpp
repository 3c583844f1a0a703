/*
 * Indexes a parsed XSD document and answers lookups on it, converting the UTF-16 text of the DOM
 * to std::wstring on the way. The constructor takes the root element, then its namespace prefixes,
 * then fills maps of the top-level types and elements, which the find methods read. The maps hold
 * plain pointers into the DOM, so the document must outlive the Schema. The free functions at the
 * end run XPath queries relative to a given element and serve the loaders as well.
 */
#include <Quorvel/MetaMetadata/Loading/Schema.h>

#include <Quorvel/MetaMetadata/Loading/XSDLoaderUtils.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/XMLUtils/Query.h>
#include <Quorvel/XMLUtils/UnicodeString.h>

namespace Quorvel::MetaMetadata::Loading {

using xercesc::DOMElement;

namespace {

// A null text gives an empty string, so callers can't tell an absent value from an empty one.
std::wstring wide(char16_t const* text)
{
    std::wstring wideText;
    if (text)
        XMLUtils::utf16ToWstring(text, wideText);
    return wideText;
}

DOMElement const& rootOf(xercesc::DOMDocument const& document)
{
    DOMElement const* const root = document.getDocumentElement();
    QUORVEL_ENFORCE(
        ParseError, root, "document->getDocumentElement()", "Unable to retrieve root element from document!");
    return *root;
}

// An attribute xmlns:ff="urn:a" yields the pair (ff, urn:a). A default xmlns="urn:a" has no prefix
// of its own and is left out.
std::vector<std::pair<std::wstring, std::wstring>> prefixesOf(DOMElement const& root)
{
    std::vector<std::pair<std::wstring, std::wstring>> prefixes;
    auto const& attributes = *root.getAttributes();
    for (XMLSize_t i = 0; i < attributes.getLength(); ++i) {
        xercesc::DOMNode const& attribute = *attributes.item(i);
        if (wide(attribute.getPrefix()) == L"xmlns")
            prefixes.emplace_back(wide(attribute.getLocalName()), wide(attribute.getNodeValue()));
    }
    return prefixes;
}

DOMElement const* find(std::map<std::wstring, DOMElement const*> const& declarations, std::wstring const& name)
{
    auto const found = declarations.find(name);
    return found == declarations.end() ? nullptr : found->second;
}

} // namespace

// prefixes_ is computed from root_, so the class must declare root_ first. emplace keeps the first
// entry, so of two declarations with the same name the earlier one wins.
Schema::Schema(xercesc::DOMDocument const& document) : root_(rootOf(document)), prefixes_(prefixesOf(root_))
{
    for (DOMElement const* type : elements(root_, u"/xs:schema/xs:complexType"))
        types_.emplace(attribute(*type, u"name"), type);
    for (DOMElement const* element : elements(root_, u"/xs:schema/xs:element")) {
        elements_.emplace(attribute(*element, u"name"), element);
        // The key is the type attribute as written, prefix included. Several elements may share a
        // type; the first one in the document is kept.
        elementsByType_.emplace(attribute(*element, u"type"), element);
    }
}

// Gives an empty string for a prefix that the root element does not declare.
std::wstring Schema::namespaceOf(std::wstring const& qualifiedName) const
{
    std::wstring const prefix = XSDLoaderUtils::getPrefix(qualifiedName);
    for (auto const& [declared, uri] : prefixes_)
        if (declared == prefix)
            return uri;
    return {};
}

// The prefix is dropped before the lookup, so a match says nothing about the namespace; callers
// that care compare namespaceOf themselves.
DOMElement const* Schema::findType(std::wstring const& name) const
{
    return find(types_, XSDLoaderUtils::getLocalName(name));
}

DOMElement const* Schema::findElement(std::wstring const& name) const { return find(elements_, name); }

DOMElement const* Schema::findElementOfType(std::wstring const& type) const { return find(elementsByType_, type); }

std::wstring attribute(DOMElement const& element, char16_t const* name) { return wide(element.getAttribute(name)); }

// The source is put between single quotes in the XPath, so it must not contain one itself.
std::wstring annotation(DOMElement const& declaration, char16_t const* source)
{
    return XMLUtils::firstText(
        declaration, (u"./xs:annotation/xs:appinfo[@source='" + std::u16string(source) + u"']/text()").c_str());
}

// The cast is unchecked: the path must select elements, not attributes or text nodes.
std::vector<DOMElement const*> elements(DOMElement const& context, std::u16string const& path)
{
    std::vector<DOMElement const*> found;
    for (xercesc::DOMNode const* node : XMLUtils::all(context, path.c_str()))
        found.push_back(static_cast<DOMElement const*>(node));
    return found;
}

std::vector<DOMElement const*> annotatedElements(
    DOMElement const& context, char16_t const* path, char16_t const* source)
{
    return elements(context, path + (u"[./xs:annotation/xs:appinfo/@source='" + std::u16string(source) + u"']"));
}

// The path should end in an attribute or text(), since the DOM gives elements a null node value,
// which would come back as an empty string.
std::vector<std::wstring> texts(DOMElement const& context, char16_t const* path)
{
    std::vector<std::wstring> found;
    for (xercesc::DOMNode const* node : XMLUtils::all(context, path))
        found.push_back(wide(node->getNodeValue()));
    return found;
}

} // namespace Quorvel::MetaMetadata::Loading
