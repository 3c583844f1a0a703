#pragma once

#include <xercesc/dom/DOM.hpp>

#include <map>
#include <string>
#include <utility>
#include <vector>

namespace Quorvel::MetaMetadata::Loading {

/// A schema document with its top-level declarations at hand. The document belongs to the parser that read it.
class Schema {
public:
    /// Throws ParseError for a document without a root.
    explicit Schema(xercesc::DOMDocument const& document);

    xercesc::DOMElement const& root() const { return root_; }
    /// The prefixes that the root declares, with their namespaces.
    std::vector<std::pair<std::wstring, std::wstring>> const& prefixes() const { return prefixes_; }
    /// The namespace of a name's prefix, empty when there is none.
    std::wstring namespaceOf(std::wstring const& qualifiedName) const;

    // Each finds the first such declaration; null when there is none.
    /// Takes the name with or without a prefix.
    xercesc::DOMElement const* findType(std::wstring const& name) const;
    xercesc::DOMElement const* findElement(std::wstring const& name) const;
    /// Takes the type as the declaration names it.
    xercesc::DOMElement const* findElementOfType(std::wstring const& type) const;

private:
    using Declarations = std::map<std::wstring, xercesc::DOMElement const*>;

    xercesc::DOMElement const& root_;
    std::vector<std::pair<std::wstring, std::wstring>> prefixes_;
    Declarations types_;
    Declarations elements_;
    Declarations elementsByType_;
};

/// The value of the attribute, empty when there is none.
std::wstring attribute(xercesc::DOMElement const& element, char16_t const* name);
/// The text of the declaration's annotation with that source, empty when there is none.
std::wstring annotation(xercesc::DOMElement const& declaration, char16_t const* source);

// What an XPath selects, in the order of the document.
std::vector<xercesc::DOMElement const*> elements(xercesc::DOMElement const& context, std::u16string const& path);
/// Only those that have an annotation with that source.
std::vector<xercesc::DOMElement const*> annotatedElements(
    xercesc::DOMElement const& context, char16_t const* path, char16_t const* source);
std::vector<std::wstring> texts(xercesc::DOMElement const& context, char16_t const* path);

} // namespace Quorvel::MetaMetadata::Loading
