#pragma once

#include <Quorvel/XMLUtils/Released.h>

#include <xercesc/dom/DOM.hpp>

#include <cstdint>
#include <string>

namespace Quorvel::XMLUtils {

/// A parser that owns the documents it reads, which evaluate XPath.
Released<xercesc::DOMLSParser> makeParser();

/// While it lives, the parsers of `makeParser` take no more memory than this on the thread, counting what they have
/// given back. The first one that wants more throws ParseError.
class MemoryLimit {
public:
    explicit MemoryLimit(std::uint64_t bytes);
    MemoryLimit(MemoryLimit const&) = delete;
    MemoryLimit& operator=(MemoryLimit const&) = delete;
    ~MemoryLimit();
};

/// Throws IOError when the file cannot be read.
xercesc::DOMDocument& loadDocument(std::wstring const& path, xercesc::DOMLSParser& parser);

} // namespace Quorvel::XMLUtils
