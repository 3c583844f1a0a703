#pragma once

#include <Quorvel/Utils/ClassAllocation.h>
#include <Quorvel/XMLUtils/Xerces.h>

#include <map>
#include <memory>
#include <string>

namespace Quorvel::XMLBuilder {

/// Builds a DOM document from front to back, and declares each namespace once, on the root element.
///
/// A node whose namespace URI is null or empty has no namespace, and its prefix is not used. A second prefix for one
/// namespace throws InvalidElement. What needs a current element throws OperationNotAllowed when there is none. The
/// exceptions of Xerces, as for a name that XML does not allow, pass unchanged.
class XMLDocumentSerializer {
public:
    QUORVEL_CLASS_ALLOCATION;

    XMLDocumentSerializer();
    XMLDocumentSerializer(XMLDocumentSerializer const&) = delete;
    XMLDocumentSerializer& operator=(XMLDocumentSerializer const&) = delete;

    /// The document lives as long as the serializer or any of these pointers.
    std::shared_ptr<xercesc::DOMDocument> document() const { return document_; }

    /// Adds an element to the current one, or as the root, and makes it the current element.
    void startNode(wchar_t const* name, wchar_t const* namespaceURI, wchar_t const* prefix);
    /// Makes the parent of the current element the current one.
    void endNode();
    /// Adds an element with its text. The current element stays what it is, unless the new one is the root.
    void appendNode(wchar_t const* name, wchar_t const* namespaceURI, wchar_t const* prefix, wchar_t const* value);

    /// Adds an attribute to the current element. Until `endAttribute`, text goes into that attribute.
    void startAttribute(wchar_t const* name, wchar_t const* namespaceURI, wchar_t const* prefix);
    void endAttribute() { currentAttribute_ = nullptr; }
    /// Adds an attribute with its value to the current element.
    void appendAttribute(wchar_t const* name, wchar_t const* namespaceURI, wchar_t const* prefix, wchar_t const* value);

    /// Sets the text of the open attribute, or else of the current element. Throws InvalidElement when that has
    /// content.
    void setTextValue(wchar_t const* text);
    /// The narrow text is in the local code page.
    void setTextValue(char const* text);

private:
    xercesc::DOMElement& currentElement() const;
    xercesc::DOMElement& addElement(wchar_t const* name, wchar_t const* namespaceURI, wchar_t const* prefix);
    xercesc::DOMNode& addAttribute(wchar_t const* name, wchar_t const* namespaceURI, wchar_t const* prefix);
    void declare(wchar_t const* namespaceURI, wchar_t const* prefix);
    void setText(char16_t const* text);

    std::shared_ptr<xercesc::DOMDocument> document_;
    xercesc::DOMElement* currentElement_ = nullptr;
    xercesc::DOMNode* currentAttribute_ = nullptr;
    std::map<std::wstring, std::wstring, std::less<>> prefixesByURI_;
};

} // namespace Quorvel::XMLBuilder
