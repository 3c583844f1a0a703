/*
 * Loads XML into Xerces document trees under limits and writes trees back as text. The loaders end
 * in parse(), which puts a ParseGuard on the parser, runs the parse and then throws the first
 * error that the guard kept. Loaders without a parser argument make one for a single use and
 * detach the document from it, so that the caller owns the result; with the others it stays with
 * the parser. The writers go through domToTarget(), whose target appends to a buffer or passes the
 * bytes on to a sink.
 */
#include <Quorvel/XMLUtils/Documents.h>

#include <Quorvel/DataIO/File/FileDataSink.h>
#include <Quorvel/DataIO/File/FileDataSource.h>
#include <Quorvel/DataIO/File/FlushOrThrow.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/XMLUtils/Initializer.h>
#include <Quorvel/XMLUtils/MemoryLimit.h>
#include <Quorvel/XMLUtils/Parser.h>
#include <Quorvel/XMLUtils/Traversal.h>
#include <Quorvel/XMLUtils/UnicodeString.h>
#include <Quorvel/XMLUtils/XmlPal.h>

#include <xercesc/dom/DOM.hpp>
#include <xercesc/framework/MemBufInputSource.hpp>
#include <xercesc/framework/Wrapper4InputSource.hpp>
#include <xercesc/framework/XMLFormatter.hpp>
#include <xercesc/parsers/AbstractDOMParser.hpp>
#include <xercesc/util/SecurityManager.hpp>
#include <xercesc/util/XMLUni.hpp>

#include <bit>
#include <cstring>
#include <vector>

namespace Quorvel::XMLUtils {

using namespace xercesc;

namespace {

// The parser in XPathImplementation.cpp limits the declarations, attributes and names of a document.
constexpr XMLSize_t MOST_EXPANSIONS = 1000;
constexpr int MOST_LEVELS = 256;
constexpr XMLSize_t MOST_OPEN_ATTRIBUTES = 4096;

/// More than Xerces takes for any document that is what it seems: 66 bytes for each byte of small elements, and 160 MB
/// for the expansions. Those within a DTD, which it does not count, end here too.
constexpr std::uint64_t mostMemoryFor(std::size_t documentSize) { return 256'000'000 + 100 * documentSize; }

/// Sets a parser up for one parse, keeps the first error, which the parser would pass over, and ends the parse of a
/// document that is nested too deep for Xerces, whose copying and writing take stack for each level.
class ParseGuard : DOMErrorHandler, DOMLSParserFilter, SecurityManager {
public:
    // The size is in bytes and sets the allowance for memory: a document of 1,000,000 bytes may
    // take 356,000,000.
    ParseGuard(DOMLSParser& parser, std::size_t documentSize)
        : parser_(parser),
          memoryLimit_(mostMemoryFor(documentSize))
    {
        setEntityExpansionLimit(MOST_EXPANSIONS);
        DOMConfiguration& configuration = *parser.getDomConfig();
        configuration.setParameter(XMLUni::fgDOMNamespaces, true);
        // References to entities are replaced by their content, so the tree holds no nodes for
        // them.
        configuration.setParameter(XMLUni::fgDOMEntities, false);
        configuration.setParameter(XMLUni::fgXercesSchema, false);
        configuration.setParameter(XMLUni::fgDOMValidateIfSchema, false);
        // With this and the next setting the parser opens no other file or address that a document
        // names.
        configuration.setParameter(XMLUni::fgXercesLoadExternalDTD, false);
        configuration.setParameter(XMLUni::fgXercesDisableDefaultEntityResolution, true);
        watch(this);
    }
    // The parser may live on after the guard, so its error handler, security manager and filter
    // must not keep pointing here.
    ~ParseGuard() override
    {
        if (!parser_.getBusy()) // else memory has run out, and it will never work again
            watch(nullptr);
    }

    void throwFirstError() const
    {
        if (!error_.empty())
            QUORVEL_THROW(ParseError, error_);
    }

private:
    // Xerces takes these two parameters as void pointers. The casts choose the right base class;
    // without them it would read the address of the whole guard as that of one base.
    void watch(ParseGuard* guard)
    {
        DOMConfiguration& configuration = *parser_.getDomConfig();
        configuration.setParameter(XMLUni::fgDOMErrorHandler, static_cast<DOMErrorHandler*>(guard));
        configuration.setParameter(XMLUni::fgXercesSecurityManager, static_cast<SecurityManager*>(guard));
        parser_.setFilter(guard);
    }

    bool handleError(DOMError const& error) override
    {
        if (error.getSeverity() == DOMError::DOM_SEVERITY_WARNING)
            return true;
        if (error_.empty()) {
            DOMLocator const& place = *error.getLocation();
            utf16ToWstring(error.getMessage(), error_);
            error_ += L" in ";
            utf16ToWstring(place.getURI(), error_);
            error_ += L", line " + std::to_wstring(place.getLineNumber()) + L", column " +
                      std::to_wstring(place.getColumnNumber());
        }
        return false;
    }

    FilterAction startElement(DOMElement* element) override
    {
        // Counts the elements that are open now: 256 levels pass, and the next one throws.
        if (++depth_ > MOST_LEVELS)
            QUORVEL_THROW(ParseError, "Elements are nested too deep");
        // Xerces looks for the namespace of each prefix among the attributes of all open elements.
        openAttributes_ += element->getAttributes()->getLength();
        if (openAttributes_ > MOST_OPEN_ATTRIBUTES)
            QUORVEL_THROW(ParseError, "Nested elements have too many attributes");
        return FILTER_ACCEPT;
    }
    // Runs when an element is complete and takes back what startElement() added for it, so
    // siblings do not add up.
    FilterAction acceptNode(DOMNode* element) override
    {
        --depth_;
        openAttributes_ -= element->getAttributes()->getLength();
        return FILTER_ACCEPT;
    }
    // acceptNode() relies on this: other kinds of nodes have no attribute map, and they would
    // upset the depth.
    DOMNodeFilter::ShowType getWhatToShow() const override { return DOMNodeFilter::SHOW_ELEMENT; }

    DOMLSParser& parser_;
    MemoryLimit const memoryLimit_;
    std::wstring error_;
    int depth_ = 0;
    XMLSize_t openAttributes_ = 0;
};

/// An encoding that is given here holds whatever the document declares.
DOMDocument* parse(unsigned char const* bytes, std::size_t size, char16_t const* name, DOMLSParser& parser,
    char16_t const* encoding = nullptr)
{
    return translateErrors([&] {
        // Stands before the sources so that it outlives them and the parse; the limit on memory
        // ends with it.
        ParseGuard const guard(parser, size);
        MemBufInputSource source(bytes, size, name);
        if (encoding)
            source.setEncoding(encoding);
        // The wrapper must not adopt the source, which lives on the stack.
        Wrapper4InputSource const input(&source, false);
        DOMDocument* const document = parser.parse(&input);
        // A parse that was stopped by an error may still return, so its result counts only after
        // this check.
        guard.throwFirstError();
        return document;
    });
}

/// Loads with a parser of its own, which leaves the document to the caller.
template <typename Load>
DOMDocument* loadAlone(Load load)
{
    auto const parser = makeParser();
    // Without adoptDocument() the document would go with the parser at the end of this function. A
    // null from the load, as for a file that cannot be read, is passed on.
    return load(*parser) ? dynamic_cast<AbstractDOMParser&>(*parser).adoptDocument() : nullptr;
}

char16_t const* nameOf(EncodingType encoding)
{
    switch (encoding) {
    case EncodingType::UTF16:
    // UTF16 without a byte order means little-endian.
    case EncodingType::UTF16_LE:
        return u"UTF-16LE";
    case EncodingType::UTF16_BE:
        return u"UTF-16BE";
    case EncodingType::UTF8:
        return u"UTF-8";
    }
    QUORVEL_THROW(Assertion, "Invalid encoding type");
}

class BufferFormatTarget : public XMLFormatTarget {
public:
    // What the buffer already holds stays in front of the output.
    explicit BufferFormatTarget(std::u16string& buffer) : buffer_(buffer), start_(buffer.size()) {}

    void writeChars(XMLByte const* bytes, XMLSize_t count, XMLFormatter*) override
    {
        // Bytes may come in odd numbers, so the units are rounded up: with 3 bytes written and 2
        // more to come, (3 + 2 + 1) / 2 gives 3 units, the last one half filled. The next call
        // goes on at byte 5.
        buffer_.resize(start_ + (size_ + count + 1) / sizeof(char16_t));
        std::memcpy(reinterpret_cast<XMLByte*>(buffer_.data() + start_) + size_, bytes, count);
        size_ += count;
    }

private:
    std::u16string& buffer_;
    std::size_t const start_;
    std::size_t size_ = 0; // in bytes
};

class FileFormatTarget : public XMLFormatTarget {
public:
    explicit FileFormatTarget(DataIO::DataSink& sink) : sink_(sink) {}

    void writeChars(XMLByte const* bytes, XMLSize_t count, XMLFormatter*) override { sink_.write(bytes, count); }

private:
    DataIO::DataSink& sink_;
};

} // namespace

DOMDocument* loadDocumentFromFile(wchar_t const* path)
{
    return loadAlone([&](DOMLSParser& parser) { return loadDocumentFromFile(path, parser); });
}

DOMDocument* loadDocumentFromFile(wchar_t const* path, DOMLSParser& parser)
{
    std::vector<std::uint8_t> bytes;
    try {
        DataIO::File::FileDataSource file(path, 0);
        bytes.resize(file.remaining());
        // Cuts the buffer to the number of bytes that were read.
        bytes.resize(file.read(bytes.data(), bytes.size()));
    } catch (Exceptions::IOError const&) {
        // A file that cannot be read gives null, while one that cannot be parsed throws, as
        // parse() is called outside this block.
        return nullptr;
    }
    // The path serves as the name of the document in error messages. The temporary string lasts
    // until the parse is over.
    return parse(bytes.data(), bytes.size(), UnicodeString(path).utf16(), parser);
}

DOMDocument* loadDocumentFromBuffer(unsigned char const* bytes, unsigned long size)
{
    return loadAlone([&](DOMLSParser& parser) { return loadDocumentFromBuffer(bytes, size, parser); });
}

DOMDocument* loadDocumentFromBuffer(unsigned char const* bytes, unsigned long size, DOMLSParser& parser)
{
    return parse(bytes, size, u"bufID", parser);
}

DOMDocument* loadDocumentFromText(wchar_t const* text)
{
    UnicodeString const units(text);
    auto const* const bytes = reinterpret_cast<unsigned char const*>(units.utf16());
    // Leaves out the terminating null, which is no part of the document: "<a/>" gives 8 bytes.
    std::size_t const size = units.utf16Size() - sizeof(char16_t);
    // The units are in the byte order of this machine, even if the text declares another encoding
    // such as UTF-8.
    char16_t const* const encoding = std::endian::native == std::endian::little ? u"UTF-16LE" : u"UTF-16BE";
    return loadAlone([&](DOMLSParser& parser) { return parse(bytes, size, u"bufID", parser, encoding); });
}

void cleanEmptyTextNodes(DOMNode& node)
{
    for (DOMNode* inner = node.getFirstChild(); inner;) {
        // Has to be found before the node is removed, which cuts its links to the tree.
        DOMNode* const next = nextBelow(node, *inner);
        bool const isLayout = inner->getNodeType() == DOMNode::TEXT_NODE && inner->getNodeValue()[0] == u'\n';
        // A text that is an only child is content and stays, as the line break in an element that
        // holds nothing else.
        if (isLayout && (inner->getPreviousSibling() || inner->getNextSibling()))
            inner->getParentNode()->removeChild(inner);
        inner = next;
    }
}

void domToTarget(DOMNode const* node, XMLFormatTarget& target, EncodingType encoding)
{
    translateErrors([&] {
        DOMImplementation& implementation = *DOMImplementationRegistry::getDOMImplementation(u"LS");
        Released<DOMLSOutput> const output(implementation.createLSOutput());
        output->setEncoding(nameOf(encoding));
        output->setByteStream(&target);
        Released<DOMLSSerializer> const serializer(implementation.createLSSerializer());
        serializer->getDomConfig()->setParameter(XMLUni::fgDOMWRTFormatPrettyPrint, true);
        // The serializer can report failure by its result alone, without an exception.
        if (!serializer->write(node, output.get()))
            QUORVEL_THROW(ParseError, "The document cannot be written");
    });
}

void domToBuffer(DOMNode const* node, std::u16string& buffer, EncodingType encoding)
{
    BufferFormatTarget target(buffer);
    domToTarget(node, target, encoding);
}

void domToFile(DOMNode const* node, wchar_t const* path, EncodingType encoding)
{
    DataIO::File::FileDataSink sink(path, false, -1);
    FileFormatTarget target(sink);
    domToTarget(node, target, encoding);
    // Comes after the last bytes of the serializer, and is not reached if writing the tree has
    // thrown.
    flushOrThrow(sink);
}

void domToString(DOMNode const* node, std::wstring& out)
{
    std::u16string text;
    domToBuffer(node, text, EncodingType::UTF16);
    // Appends to the string and does not clear it first.
    utf16ToWstring(text.c_str(), out);
}

// Returns the root, but the caller owns the whole document and has to release it through the owner
// of the root.
DOMElement* createXmlDocument(char16_t const* prefix, char16_t const* namespaceURI, std::wstring const& suffix)
{
    Initializer::instance();
    return translateErrors([&] {
        DOMImplementation& implementation = *DOMImplementationRegistry::getDOMImplementation(u"Core");
        // The suffix brings the colon along: "w" and ":body" give "w:body".
        std::u16string const name = prefix + std::u16string(UnicodeString(suffix.c_str()).utf16());
        Released<DOMDocument> document(implementation.createDocument(namespaceURI, name.c_str(), nullptr));
        DOMElement* const root = document->getDocumentElement();
        // createDocument() puts the root into the namespace but adds no attribute that declares
        // the prefix.
        root->setAttributeNS(XMLUni::fgXMLNSURIName, (std::u16string(u"xmlns:") + prefix).c_str(), namespaceURI);
        // Gives up ownership without destroying the document. Until here an exception would have
        // released it.
        document.release();
        return root;
    });
}

} // namespace Quorvel::XMLUtils
