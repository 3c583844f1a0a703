#pragma once

#include <Quorvel/XMLUtils/Xerces.h>

namespace Quorvel::XMLUtils {

/// Starts Xerces and the library's XPath on it, and ends them when it is destroyed.
class Initializer {
public:
    /// The one of the process, made at the first call. Who keeps a parser calls this first, so that the parser goes
    /// before Xerces does.
    static Initializer& instance();

    Initializer();
    Initializer(Initializer const&) = delete;
    Initializer& operator=(Initializer const&) = delete;
    ~Initializer();

    /// Makes the parsers whose documents evaluate XPath.
    xercesc::DOMImplementation* xqillaImplementation() const { return xpathImplementation_; }
    /// Xerces's own. A parser that has it cannot be made to take memory without end.
    xercesc::MemoryManager* defaultMemoryManager() const;

private:
    xercesc::DOMImplementation* xpathImplementation_;
};

} // namespace Quorvel::XMLUtils
