/*
 * Makes parsers whose memory counts against the limit of the thread, and loads files with a given
 * parser.
 */
#include <Quorvel/XMLUtils/Parser.h>

#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/XMLUtils/Documents.h>
#include <Quorvel/XMLUtils/Initializer.h>
#include <Quorvel/XMLUtils/XmlPal.h>

namespace Quorvel::XMLUtils {

using namespace xercesc;

Released<DOMLSParser> makeParser()
{
    Initializer const& initializer = Initializer::instance();
    return translateErrors([&] {
        return Released<DOMLSParser>(initializer.xqillaImplementation()->createLSParser(
            DOMImplementationLS::MODE_SYNCHRONOUS, nullptr, initializer.defaultMemoryManager(), nullptr));
    });
}

// Turns the null of an unreadable file into an exception. The document belongs to the parser, so
// the reference must not be used after the parser is gone.
DOMDocument& loadDocument(std::wstring const& path, DOMLSParser& parser)
{
    DOMDocument* const document = loadDocumentFromFile(path.c_str(), parser);
    if (!document)
        QUORVEL_THROW(IOError, path + L" file Not Found!");
    return *document;
}

} // namespace Quorvel::XMLUtils
