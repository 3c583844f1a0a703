#pragma once

#include <Quorvel/XMLUtils/Xerces.h>

#include <string>

/// These functions read and write XML documents. They throw ParseError for what cannot be parsed or written, and
/// BadAlloc when memory runs out.
namespace Quorvel::XMLUtils {

/// EncodingType is the encoding of a written document, which its XML declaration names.
enum class EncodingType : int {
    UTF16 = 0, ///< little-endian
    UTF16_LE = 1,
    UTF16_BE = 2,
    UTF8 = 3,
};

// Reading resolves namespaces and internal entities but opens no other file: external entities are refused, external
// DTDs are skipped. Entities may expand 1000 times and elements nest 256 deep, each with at most 256 attributes and all
// that are open with 4096. A document may have about 40,000 different names and namespaces and 10,000 attributes of
// type ID, and its DTD may declare 256 attributes and 1000 other things. A document that exceeds a limit ends in
// ParseError, and so does one that entities or default attributes make much larger than it is.

/// Returns null when the file cannot be read. The document belongs to the caller, who releases it.
xercesc::DOMDocument* loadDocumentFromFile(wchar_t const* path);
/// Returns null when the file cannot be read. The document belongs to the parser, whose filter and error handler are
/// taken off.
xercesc::DOMDocument* loadDocumentFromFile(wchar_t const* path, xercesc::DOMLSParser& parser);
/// The document belongs to the caller, who releases it.
xercesc::DOMDocument* loadDocumentFromBuffer(unsigned char const* bytes, unsigned long size);
/// The document belongs to the parser, whose filter and error handler are taken off.
xercesc::DOMDocument* loadDocumentFromBuffer(
    unsigned char const* bytes, unsigned long size, xercesc::DOMLSParser& parser);

/// Removes the texts below the node that begin with a line feed and have siblings: the layout between elements.
void cleanEmptyTextNodes(xercesc::DOMNode& node);

void domToTarget(xercesc::DOMNode const* node, xercesc::XMLFormatTarget& target, EncodingType encoding);
/// Appends the bytes to the buffer, two in each unit as they follow in memory. The last unit of an odd number of bytes,
/// which only UTF-8 may have, ends in a zero byte.
void domToBuffer(xercesc::DOMNode const* node, std::u16string& buffer, EncodingType encoding);
/// Replaces the file. Throws IOError when not all of it can be written.
void domToFile(xercesc::DOMNode const* node, wchar_t const* path, EncodingType encoding);
/// Appends the text to `out`. Its XML declaration names UTF-16, so that parsers refuse the text when it is saved as
/// UTF-8: `domToFile` writes files.
void domToString(xercesc::DOMNode const* node, std::wstring& out);

/// Makes a document and returns its root, which is named `prefix` and `suffix` (":Name") and declares the prefix. The
/// caller releases the document.
xercesc::DOMElement* createXmlDocument(
    char16_t const* prefix, char16_t const* namespaceURI, std::wstring const& suffix);

} // namespace Quorvel::XMLUtils
