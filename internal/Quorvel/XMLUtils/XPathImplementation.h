#pragma once

#include <Quorvel/XMLUtils/Xerces.h>

namespace Quorvel::XMLUtils {

/// Makes Xerces find a DOM implementation under "XPath2 3.0" whose documents evaluate XPath, and returns it. Needed
/// once after each start of Xerces.
xercesc::DOMImplementation& registerXPathImplementation();

} // namespace Quorvel::XMLUtils
