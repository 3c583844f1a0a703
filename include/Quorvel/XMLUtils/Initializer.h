#pragma once

#include <Quorvel/XMLUtils/Xerces.h>

namespace Quorvel::XMLUtils {

/// Initializer starts Xerces and the library's XPath on it, and ends them when it is destroyed.
class Initializer {
public:
    /// Returns the initializer of the process, made at the first call and never destroyed, so that the documents and
    /// parsers of static objects last to the end of the process.
    static Initializer& instance();

    Initializer();
    Initializer(Initializer const&) = delete;
    Initializer& operator=(Initializer const&) = delete;
    ~Initializer();

    /// Returns the implementation that makes the parsers whose documents evaluate XPath.
    xercesc::DOMImplementation* xqillaImplementation() const { return xpathImplementation_; }
    /// Returns Xerces's memory manager. A parser that has it cannot be made to take memory without end.
    xercesc::MemoryManager* defaultMemoryManager() const;

private:
    xercesc::DOMImplementation* xpathImplementation_;
};

} // namespace Quorvel::XMLUtils
