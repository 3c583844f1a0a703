/*
 * Builds a DOM document from a sequence of calls that open, fill and close nodes. The open element
 * serves as a cursor: startNode moves it down to the new element and endNode back up to the
 * parent, and it is null before the root is opened and after the root is closed. Each namespace is
 * declared on the root element when it is first used and has to keep the prefix that it had then.
 */
#include <Quorvel/XMLBuilder/XMLDocumentSerializer.h>

#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/XMLBuilder/Nodes.h>
#include <Quorvel/XMLBuilder/TextForms.h>
#include <Quorvel/XMLBuilder/Vocabulary.h>
#include <Quorvel/XMLUtils/Initializer.h>
#include <Quorvel/XMLUtils/Released.h>
#include <Quorvel/XMLUtils/UnicodeString.h>

#include <xercesc/dom/DOM.hpp>

namespace Quorvel::XMLBuilder {

using namespace xercesc;

namespace {

bool isEmpty(wchar_t const* text) { return !text || !*text; }

std::wstring qualified(wchar_t const* prefix, wchar_t const* name)
{
    return isEmpty(prefix) ? name : std::wstring(prefix) + L':' + name;
}

// Empty text leaves the node without children, so setText still accepts that node afterwards.
void setContentUnlessEmpty(DOMNode& node, wchar_t const* text)
{
    if (!isEmpty(text))
        node.setTextContent(utf16Of(text).c_str());
}

} // namespace

XMLDocumentSerializer::XMLDocumentSerializer()
{
    // Xerces has to be initialised before the registry is asked for an implementation. The
    // document is handed back through Release because Xerces documents are not to be deleted
    // directly.
    XMLUtils::Initializer::instance();
    document_.reset(DOMImplementationRegistry::getDOMImplementation(u"Core")->createDocument(), XMLUtils::Release());
}

void XMLDocumentSerializer::startNode(wchar_t const* name, wchar_t const* namespaceURI, wchar_t const* prefix)
{
    currentElement_ = &addElement(name, namespaceURI, prefix);
}

void XMLDocumentSerializer::endNode()
{
    DOMNode* const parent = currentElement().getParentNode();
    // The parent of the root is the document node, which is no element, so closing the root leaves
    // no element open.
    currentElement_ = parent->getNodeType() == DOMNode::ELEMENT_NODE ? static_cast<DOMElement*>(parent) : nullptr;
}

void XMLDocumentSerializer::appendNode(
    wchar_t const* name, wchar_t const* namespaceURI, wchar_t const* prefix, wchar_t const* value)
{
    DOMElement& element = addElement(name, namespaceURI, prefix);
    setContentUnlessEmpty(element, value);
    // The new element is normally complete and the cursor stays where it was. With no element
    // open, the new one is the root and remains open, so that later nodes have a parent.
    if (!currentElement_)
        currentElement_ = &element;
}

void XMLDocumentSerializer::startAttribute(wchar_t const* name, wchar_t const* namespaceURI, wchar_t const* prefix)
{
    currentAttribute_ = &addAttribute(name, namespaceURI, prefix);
}

void XMLDocumentSerializer::appendAttribute(
    wchar_t const* name, wchar_t const* namespaceURI, wchar_t const* prefix, wchar_t const* value)
{
    setContentUnlessEmpty(addAttribute(name, namespaceURI, prefix), value);
}

void XMLDocumentSerializer::setTextValue(wchar_t const* text) { setText(utf16Of(text).c_str()); }

void XMLDocumentSerializer::setTextValue(char const* text) { setText(XMLUtils::UnicodeString(text).utf16()); }

void XMLDocumentSerializer::setText(char16_t const* text)
{
    // An attribute that has been started takes the text before the open element does.
    DOMNode& node = currentAttribute_ ? *currentAttribute_ : currentElement();
    // setTextContent replaces all children, so without this check it would silently drop elements
    // or text added earlier.
    QUORVEL_ENFORCE(InvalidElement, !node.hasChildNodes(), "!currentNode -> hasChildNodes ()",
        "Cannot set text value to the node that has children.");
    node.setTextContent(text);
}

// Guards the calls that need an open element: before the root is opened or after it is closed they
// throw OperationNotAllowed.
DOMElement& XMLDocumentSerializer::currentElement() const
{
    if (!currentElement_)
        QUORVEL_THROW(OperationNotAllowed, "XMLDocumentSerializer has no open element.");
    return *currentElement_;
}

DOMElement& XMLDocumentSerializer::addElement(wchar_t const* name, wchar_t const* namespaceURI, wchar_t const* prefix)
{
    DOMElement* const element = isEmpty(namespaceURI)
                                    ? document_->createElement(utf16Of(name).c_str())
                                    : createElementNS(document_.get(), namespaceURI, qualified(prefix, name).c_str());
    if (currentElement_)
        currentElement_->appendChild(element);
    else
        document_->appendChild(element);
    // Must follow the insertion. The declaration goes onto the document element, and for the very
    // first node that is the element just appended.
    if (!isEmpty(namespaceURI))
        declare(namespaceURI, prefix);
    return *element;
}

DOMNode& XMLDocumentSerializer::addAttribute(wchar_t const* name, wchar_t const* namespaceURI, wchar_t const* prefix)
{
    DOMElement& element = currentElement();
    // The element is already in the tree, so this can come first here. A conflicting prefix then
    // throws before the attribute is created.
    if (!isEmpty(namespaceURI))
        declare(namespaceURI, prefix);
    DOMAttr* const attribute = isEmpty(namespaceURI)
                                   ? document_->createAttribute(utf16Of(name).c_str())
                                   : createAttributeNS(document_.get(), namespaceURI, qualified(prefix, name).c_str());
    // Takes the place of an attribute that already has this name.
    element.setAttributeNode(attribute);
    return *attribute;
}

void XMLDocumentSerializer::declare(wchar_t const* namespaceURI, wchar_t const* prefix)
{
    // A null prefix and an empty one both mean the default namespace and must compare as equal.
    std::wstring_view const wanted = prefix ? prefix : L"";
    auto const found = prefixesByURI_.find(std::wstring_view(namespaceURI));
    if (found == prefixesByURI_.end()) {
        auto const& [uri, declared] = *prefixesByURI_.emplace(namespaceURI, wanted).first;
        addDeclaration(*document_->getDocumentElement(), declared, uri);
        return;
    }
    // Known namespaces are not declared again. If a URI was first used with prefix "a", a later
    // request with "b" throws InvalidElement.
    QUORVEL_ENFORCE(InvalidElement, found->second == wanted, "it.first -> second == prefix",
        L"XMLDocumentSerializer received request to use different prefix '" + std::wstring(wanted) +
            L"' for namespace '" + namespaceURI +
            L"' while it had previously been already associated with another prefix '" + found->second + L"'.");
}

} // namespace Quorvel::XMLBuilder
