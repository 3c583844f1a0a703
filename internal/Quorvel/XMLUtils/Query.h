#pragma once

#include <xercesc/dom/DOM.hpp>

#include <string>
#include <vector>

/// XPath queries on documents of the parsers that Initializer::xqillaImplementation() makes. They know the prefix xs of
/// XML Schema and those that the root of the document declares.
namespace Quorvel::XMLUtils {

/// Null when the expression selects nothing.
xercesc::DOMNode* first(xercesc::DOMNode const& context, char16_t const* expression);
/// The value of the first text or attribute that the expression selects, empty when there is none.
std::wstring firstText(xercesc::DOMNode const& context, char16_t const* expression);
/// What the expression selects, in the order of the document.
std::vector<xercesc::DOMNode*> all(xercesc::DOMNode const& context, char16_t const* expression);

} // namespace Quorvel::XMLUtils
