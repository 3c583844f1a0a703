/*
 * Starts Xerces on first use and registers the XPath implementation with it.
 */
#include <Quorvel/XMLUtils/Initializer.h>

#include <Quorvel/XMLUtils/MemoryLimit.h>
#include <Quorvel/XMLUtils/XPathImplementation.h>

#include <xercesc/util/PlatformUtils.hpp>

namespace Quorvel::XMLUtils {

Initializer& Initializer::instance()
{
    // Never deleted, so Xerces is not shut down at exit while static objects may still use it.
    static Initializer& initializer = *new Initializer;
    return initializer;
}

Initializer::Initializer()
{
    // Must come first, as the registration already uses Xerces.
    xercesc::XMLPlatformUtils::Initialize();
    xpathImplementation_ = &registerXPathImplementation();
}

Initializer::~Initializer() { xercesc::XMLPlatformUtils::Terminate(); }

xercesc::MemoryManager* Initializer::defaultMemoryManager() const { return &limitedMemory(); }

} // namespace Quorvel::XMLUtils
