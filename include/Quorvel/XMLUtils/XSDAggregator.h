#pragma once

#include <Quorvel/Utils/ClassAllocation.h>
#include <Quorvel/XMLUtils/Xerces.h>

#include <set>
#include <string>

namespace Quorvel::XMLUtils {

/// XSDAggregator merges a schema and all that it imports, directly or not, into one document.
class XSDAggregator {
public:
    QUORVEL_CLASS_ALLOCATION;

    /// The file name may contain folders.
    XSDAggregator(wchar_t const* folder, wchar_t const* fileName);
    virtual ~XSDAggregator() = default;

    /// Returns the schema with the top-level content of its imports behind its own and without the import elements.
    /// Each declaration that has a "UL Designator" gets the target namespace of its file as "XMLNamespaceURI".
    ///
    /// Imported schemas are told apart by their "file_id" and taken in once in the life of the aggregator. The document
    /// belongs to the parser, which must have XPath and loses the documents that it had before.
    xercesc::DOMDocument* createStandAloneSchemaDocument(xercesc::DOMLSParser& parser);

private:
    void resolveImportDirectives(
        xercesc::DOMDocument& document, std::wstring const& basePath, xercesc::DOMLSParser& parser);
    bool documentAlreadyImported(xercesc::DOMDocument const& document);

    std::wstring folder_;
    std::wstring fileName_;
    std::set<std::wstring> imported_;
};

} // namespace Quorvel::XMLUtils
