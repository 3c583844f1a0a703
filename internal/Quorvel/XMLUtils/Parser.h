#pragma once

#include <Quorvel/XMLUtils/Released.h>

#include <xercesc/dom/DOM.hpp>

#include <string>

namespace Quorvel::XMLUtils {

/// A parser that owns the documents it reads, which evaluate XPath.
Released<xercesc::DOMLSParser> makeParser();

/// Throws IOError when the file cannot be read.
xercesc::DOMDocument& loadDocument(std::wstring const& path, xercesc::DOMLSParser& parser);

/// Parses text that is already decoded, so the encoding that it declares does not count. The caller releases the
/// document.
xercesc::DOMDocument* loadDocumentFromText(wchar_t const* text);

} // namespace Quorvel::XMLUtils
