/*
 * Connects the XPath class to Xerces. The registered Implementation creates documents that
 * evaluate expressions with XPath, and parsers that build such documents. A parser finds the
 * implementation through the registry by its feature string. While it parses, it counts
 * declarations, attributes and names and throws once a limit is passed, before Xerces does the
 * work for the item.
 */
#include <Quorvel/XMLUtils/XPathImplementation.h>

#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/ClassAllocation.h>
#include <Quorvel/XMLUtils/XPath.h>

#include <xercesc/dom/impl/DOMDocumentImpl.hpp>
#include <xercesc/dom/impl/DOMImplementationImpl.hpp>
#include <xercesc/parsers/DOMLSParserImpl.hpp>

#include <string_view>

namespace Quorvel::XMLUtils {

using namespace xercesc;

namespace {

// The parser asks the registry for this string and Implementation answers to it, so both must use
// the same one.
constexpr char16_t FEATURE[] = u"XPath2 3.0";

/// The nodes that an expression selected. All of its types work alike; the first one begins at the first node.
class Result : public DOMXPathResult {
public:
    QUORVEL_CLASS_ALLOCATION;

    // Only points to the nodes, so the document has to outlive the result. For the first type
    // there is a current node at once; for others iterateNext() has to be called before.
    Result(std::vector<DOMNode*> nodes, ResultType type) : nodes_(std::move(nodes)), type_(type)
    {
        if (type == FIRST_RESULT_TYPE)
            iterateNext();
    }

    void release() override { delete this; }

    ResultType getResultType() const override { return type_; }
    bool isNode() const override { return current_; }
    DOMNode* getNodeValue() const override
    {
        if (!current_)
            fail(DOMXPathException::NO_RESULT_ERROR);
        return current_;
    }
    // Shares the current node with snapshotItem(). Past the end it returns false and leaves no
    // current node.
    bool iterateNext() override { return snapshotItem(next_++); }
    // The nodes were collected before the iteration began, so it does not depend on the later
    // shape of the tree.
    bool getInvalidIteratorState() const override { return false; }
    bool snapshotItem(XMLSize_t index) override
    {
        current_ = index < nodes_.size() ? nodes_[index] : nullptr;
        return current_;
    }
    XMLSize_t getSnapshotLength() const override { return nodes_.size(); }

    DOMTypeInfo const* getTypeInfo() const override { return nullptr; }
    // An expression selects nodes only, so this and the other plain values are type errors.
    bool getBooleanValue() const override { fail(DOMXPathException::TYPE_ERR); }
    int getIntegerValue() const override { fail(DOMXPathException::TYPE_ERR); }
    double getNumberValue() const override { fail(DOMXPathException::TYPE_ERR); }
    XMLCh const* getStringValue() const override { fail(DOMXPathException::TYPE_ERR); }

private:
    [[noreturn]] static void fail(short code) { throw DOMXPathException(code, 0, XMLPlatformUtils::fgMemoryManager); }

    std::vector<DOMNode*> const nodes_;
    ResultType const type_;
    DOMNode* current_ = nullptr;
    std::size_t next_ = 0;
};

class Expression : public DOMXPathExpression {
public:
    QUORVEL_CLASS_ALLOCATION;

    // The expression is parsed here, so one with an error throws before anything is evaluated.
    Expression(XMLCh const* text, DOMXPathNSResolver const* resolver) : path_(text, resolver) {}

    void release() override { delete this; }

    DOMXPathResult* evaluate(
        DOMNode const* context, DOMXPathResult::ResultType type, DOMXPathResult* replaced) const override
    {
        // For the first node alone the walk can stop at the first match.
        std::size_t const limit = type == DOMXPathResult::FIRST_RESULT_TYPE ? 1 : XPath::ALL;
        auto* const result = new Result(path_.select(const_cast<DOMNode&>(*context), limit), type);
        // Released only after the new result exists: if the evaluation throws, the caller still
        // has the old one.
        if (replaced)
            replaced->release();
        return result;
    }

private:
    XPath const path_;
};

class Document : public DOMDocumentImpl {
public:
    using DOMDocumentImpl::DOMDocumentImpl;

    DOMXPathExpression* createExpression(XMLCh const* text, DOMXPathNSResolver const* resolver) override
    {
        return new Expression(text, resolver);
    }

    DOMXPathResult* evaluate(XMLCh const* text, DOMNode const* context, DOMXPathNSResolver const* resolver,
        DOMXPathResult::ResultType type, DOMXPathResult* replaced) override
    {
        // The expression may go at once, as its result holds just pointers to nodes.
        return Expression(text, resolver).evaluate(context, type, replaced);
    }

    /// Returns how many names Xerces may have to compare with this one. Its hash table never grows.
    std::size_t namesLike(XMLCh const* name) const
    {
        // Names with the same hash share one chain, and its length is the number of comparisons
        // that a lookup may need.
        std::size_t count = 0;
        for (auto const* entry = fNameTable[XMLString::hash(name, fNameTableSize)]; entry; entry = entry->fNext)
            ++count;
        return count;
    }
};

// The limit itself is still allowed: with a limit of 256, item 257 throws.
void limit(std::size_t count, std::size_t most, char const* message)
{
    if (count > most)
        QUORVEL_THROW(ParseError, message);
}

/// Refuses documents for which Xerces would take quadratic time. Documents.cpp limits their depth, their expansions and
/// the memory for them.
class Parser : public DOMLSParserImpl {
public:
    using DOMLSParserImpl::DOMLSParserImpl;

    void startDocument() override
    {
        // A parser can be used for several documents, and each starts from zero.
        declaredAttributes_ = declarations_ = identifiers_ = 0;
        DOMLSParserImpl::startDocument();
    }

    void attDef(DTDElementDecl const& element, DTDAttDef const& attribute, bool isIgnored) override
    {
        // Adds up over the whole document type, not for each element: 200 attributes for one
        // element and 57 for another are too many.
        limit(++declaredAttributes_, MOST_ATTRIBUTES, "The document declares too many attributes");
        DOMLSParserImpl::attDef(element, attribute, isIgnored);
    }
    void startAttList(DTDElementDecl const& element) override
    {
        // A list counts as one declaration, however many attributes it has; attDef() counts those.
        countDeclaration();
        DOMLSParserImpl::startAttList(element);
    }
    void elementDecl(DTDElementDecl const& element, bool isIgnored) override
    {
        countDeclaration();
        DOMLSParserImpl::elementDecl(element, isIgnored);
    }
    void entityDecl(DTDEntityDecl const& entity, bool isParameter, bool isIgnored) override
    {
        countDeclaration();
        DOMLSParserImpl::entityDecl(entity, isParameter, isIgnored);
    }
    void notationDecl(XMLNotationDecl const& notation, bool isIgnored) override
    {
        countDeclaration();
        DOMLSParserImpl::notationDecl(notation, isIgnored);
    }

    void startElement(XMLElementDecl const& declaration, unsigned int uriID, XMLCh const* prefix,
        RefVectorOf<XMLAttr> const& attributes, XMLSize_t attributeCount, bool isEmpty, bool isRoot) override
    {
        // Xerces passes attributes with default values along with the written ones, so they count
        // too.
        limit(attributeCount, MOST_ATTRIBUTES, "An element has too many attributes");
        for (XMLSize_t i = 0; i < attributeCount; ++i)
            identifiers_ += attributes.elementAt(i)->getType() == XMLAttDef::ID;
        limit(identifiers_, MOST_IDENTIFIERS, "The document has too many attributes of type ID");
        DOMLSParserImpl::startElement(declaration, uriID, prefix, attributes, attributeCount, isEmpty, isRoot);
    }

protected:
    DOMElement* createElementNS(
        XMLCh const* uri, XMLCh const* prefix, XMLCh const* localName, XMLCh const* name) override
    {
        // Both strings go into the name table of the document, so both are checked, and before the
        // base class adds them.
        checkName(uri);
        checkName(name);
        return DOMLSParserImpl::createElementNS(uri, prefix, localName, name);
    }
    DOMAttr* createAttrNS(XMLCh const* uri, XMLCh const* prefix, XMLCh const* localName, XMLCh const* name) override
    {
        checkName(uri);
        checkName(name);
        return DOMLSParserImpl::createAttrNS(uri, prefix, localName, name);
    }

private:
    static constexpr std::size_t MOST_ATTRIBUTES = 256;
    static constexpr std::size_t MOST_DECLARATIONS = 1000;
    static constexpr std::size_t MOST_IDENTIFIERS = 10000;
    static constexpr std::size_t MOST_NAMES_ALIKE = 200; // which some 40,000 different names reach

    void countDeclaration()
    {
        limit(++declarations_, MOST_DECLARATIONS, "The document type has too many declarations");
    }
    void checkName(XMLCh const* name)
    {
        // The cast is right only because createLSParser() made the parser use our implementation,
        // whose documents are all of this class.
        limit(static_cast<Document*>(getDocument())->namesLike(name), MOST_NAMES_ALIKE,
            "The document has too many different names");
    }

    std::size_t declaredAttributes_ = 0;
    std::size_t declarations_ = 0;
    std::size_t identifiers_ = 0;
};

/// What Xerces does, with documents of our own. As a source it answers to its own feature only, so that "LS" and "Core"
/// stay with Xerces.
class Implementation : public DOMImplementationImpl {
public:
    // The document takes its memory from the manager it is given. For a parser from makeParser()
    // that is the limited one.
    DOMDocument* createDocument(MemoryManager* manager) override { return new (manager) Document(this, manager); }
    DOMDocument* createDocument(
        XMLCh const* uri, XMLCh const* name, DOMDocumentType* type, MemoryManager* manager) override
    {
        return new (manager) Document(uri, name, type, this, manager);
    }
    DOMLSParser* createLSParser(
        DOMImplementationLSMode, XMLCh const*, MemoryManager* manager, XMLGrammarPool* grammars) override
    {
        auto* const parser = new (manager) Parser(nullptr, manager, grammars);
        // Without this the parser would build plain Xerces documents, which know nothing of our
        // XPath, and checkName() would cast them wrongly.
        parser->useImplementation(FEATURE);
        return parser;
    }
    DOMImplementation* getDOMImplementation(XMLCh const* features) const override
    {
        // Null tells the registry to ask its next source.
        return std::u16string_view(features) == FEATURE ? const_cast<Implementation*>(this) : nullptr;
    }
};

} // namespace

DOMImplementation& registerXPathImplementation()
{
    // Never deleted, because the registry keeps the pointer. Each call would add the source again,
    // so the constructor of Initializer calls this once, after Xerces has been initialized.
    static Implementation& implementation = *new Implementation;
    DOMImplementationRegistry::addSource(&implementation);
    return implementation;
}

} // namespace Quorvel::XMLUtils
