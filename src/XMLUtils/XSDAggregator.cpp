/*
 * Joins a schema that is spread over several files into one document without import directives.
 * The main document is loaded and its imports are followed depth first, with the top-level nodes
 * of each new document copied to the end of the importing root. The ids in imported_ keep a
 * document that is reached by two routes from being merged twice. The merged tree is then written
 * to text and parsed again, and that second document is the result.
 */
#include <Quorvel/XMLUtils/XSDAggregator.h>

#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Path.h>
#include <Quorvel/XMLUtils/Documents.h>
#include <Quorvel/XMLUtils/Parser.h>
#include <Quorvel/XMLUtils/Query.h>
#include <Quorvel/XMLUtils/UnicodeString.h>
#include <Quorvel/XMLUtils/XmlPal.h>

#include <xercesc/validators/schema/SchemaSymbols.hpp>

namespace Quorvel::XMLUtils {

using namespace xercesc;

namespace {

/// The folder of a path, "." when it names none.
std::wstring extractPath(std::wstring const& path)
{
    // A backslash counts only where there is no forward slash: "a/b.xsd" and "a\b.xsd" both give
    // "a", and "b.xsd" gives ".".
    std::size_t separator = path.rfind(L'/');
    if (separator == path.npos)
        separator = path.rfind(L'\\');
    return separator == path.npos ? L"." : path.substr(0, separator);
}

// Must run before anything is merged into the document. Once a declaration hangs below another
// root, its own targetNamespace can't be read from there, so the stamp carries it along. The path
// reaches annotations of top-level declarations only.
void stampDeclarationsWithNamespace(DOMDocument& document)
{
    char16_t const* const uri = document.getDocumentElement()->getAttribute(SchemaSymbols::fgATT_TARGETNAMESPACE);
    for (DOMNode* annotation : all(document, u"*/*/xs:annotation[./xs:appinfo/@source='UL Designator']")) {
        DOMElement* const stamp = document.createElementNS(SchemaSymbols::fgURI_SCHEMAFORSCHEMA, u"xs:appinfo");
        stamp->setAttribute(u"source", u"XMLNamespaceURI");
        stamp->setTextContent(uri);
        annotation->appendChild(stamp);
    }
}

} // namespace

XSDAggregator::XSDAggregator(wchar_t const* folder, wchar_t const* fileName) : folder_(folder), fileName_(fileName) {}

DOMDocument* XSDAggregator::createStandAloneSchemaDocument(DOMLSParser& parser)
{
    return translateErrors([&] {
        // Releases the documents the parser still holds, so nodes from an earlier call must not be
        // used after this.
        parser.resetDocumentPool();
        DOMDocument& document = loadDocument(folder_ + L"/" + fileName_, parser);
        resolveImportDirectives(document, folder_ + L"/" + extractPath(fileName_), parser);
        document.normalize();

        // Read again, the document has each namespace declared where it is used, and the others can go.
        std::u16string text;
        // The text has to be complete before the next reset, which releases the merged tree and
        // the imported documents with it.
        domToBuffer(&document, text, EncodingType::UTF16);
        parser.resetDocumentPool();
        return loadDocumentFromBuffer(
            reinterpret_cast<unsigned char const*>(text.data()), text.size() * sizeof(char16_t), parser);
    });
}

void XSDAggregator::resolveImportDirectives(DOMDocument& document, std::wstring const& basePath, DOMLSParser& parser)
{
    stampDeclarationsWithNamespace(document);
    for (DOMNode* import : all(document, u"*//xs:import")) {
        std::wstring location;
        utf16ToWstring(static_cast<DOMElement*>(import)->getAttribute(SchemaSymbols::fgATT_SCHEMALOCATION), location);
        // A location is relative to the importing file. With the base "s/." the import
        // "types/a.xsd" is read from "s/./types/a.xsd", and its own imports start from
        // "s/./types".
        DOMDocument& imported = loadDocument(Utils::normalizePath(basePath + L"/" + location), parser);
        // The check also records the id, and does so before the recursion, which therefore ends
        // when schemas import each other.
        if (!documentAlreadyImported(imported)) {
            resolveImportDirectives(imported, basePath + L"/" + extractPath(location), parser);
            // A node belongs to the document that made it and can't be appended to another, hence
            // the deep copy. The source stays unchanged, so the walk along its siblings goes on
            // undisturbed.
            for (DOMNode* node = imported.getDocumentElement()->getFirstChild(); node; node = node->getNextSibling())
                document.getDocumentElement()->appendChild(document.importNode(node, true));
        }
        import->getParentNode()->removeChild(import);
    }
}

bool XSDAggregator::documentAlreadyImported(DOMDocument const& document)
{
    DOMNode const* const fileId = first(document, u"//xs:appinfo[@source='file_id']");
    // The id is the text node below the element. An empty element has no such child and is refused
    // like a missing one.
    char16_t const* const id = fileId && fileId->getFirstChild() ? fileId->getFirstChild()->getNodeValue() : nullptr;
    if (!id)
        QUORVEL_THROW(
            UnIdentifiedDocument, "xs:schema/xs:annotation/xs:appinfo[@source='file_id'] - element is missing");
    std::wstring text;
    utf16ToWstring(id, text);
    // An insertion that fails means the id was there before: the first call for an id returns
    // false, later ones true.
    return !imported_.insert(text).second;
}

} // namespace Quorvel::XMLUtils
