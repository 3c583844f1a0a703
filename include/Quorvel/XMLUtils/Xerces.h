#pragma once

/// These are the classes of Xerces-C++ that the library's interface names. Only a host that uses them needs their own
/// headers.
namespace xercesc_3_2 {

class DOMAttr;
class DOMDocument;
class DOMElement;
class DOMImplementation;
class DOMLSParser;
class DOMNode;
class MemoryManager;
class XMLFormatTarget;

} // namespace xercesc_3_2

namespace xercesc = xercesc_3_2;
