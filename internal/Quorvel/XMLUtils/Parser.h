#pragma once

#include <Quorvel/XMLUtils/Released.h>

#include <xercesc/dom/DOM.hpp>

#include <string>

namespace Quorvel::XMLUtils {

/// A parser that owns the documents it reads, which evaluate XPath.
Released<xercesc::DOMLSParser> makeParser();

/// Throws IOError when the file cannot be read.
xercesc::DOMDocument& loadDocument(std::wstring const& path, xercesc::DOMLSParser& parser);

} // namespace Quorvel::XMLUtils
