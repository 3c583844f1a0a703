/*
 * Runs XPath expressions from a context node and returns nodes or text. The nodes belong to the
 * document, so they outlast the result object that is released here.
 */
#include <Quorvel/XMLUtils/Query.h>

#include <Quorvel/XMLUtils/Released.h>
#include <Quorvel/XMLUtils/UnicodeString.h>

#include <xercesc/validators/schema/SchemaSymbols.hpp>

namespace Quorvel::XMLUtils {

using namespace xercesc;

namespace {

Released<DOMXPathResult> evaluate(DOMNode const& context, char16_t const* expression, DOMXPathResult::ResultType type)
{
    DOMDocument* document = context.getOwnerDocument();
    if (!document) // it is the document
        document = const_cast<DOMDocument*>(static_cast<DOMDocument const*>(&context));
    // Expressions can use the prefixes that are in scope at the root element, and "xs"; one
    // declared further down is unknown to them.
    Released<DOMXPathNSResolver> const resolver(document->createNSResolver(document->getDocumentElement()));
    resolver->addNamespaceBinding(u"xs", SchemaSymbols::fgURI_SCHEMAFORSCHEMA);
    return Released<DOMXPathResult>(document->evaluate(expression, &context, resolver.get(), type, nullptr));
}

} // namespace

DOMNode* first(DOMNode const& context, char16_t const* expression)
{
    auto const result = evaluate(context, expression, DOMXPathResult::FIRST_RESULT_TYPE);
    // Asks first, since getNodeValue() throws when nothing was selected.
    return result->isNode() ? result->getNodeValue() : nullptr;
}

std::wstring firstText(DOMNode const& context, char16_t const* expression)
{
    std::wstring text;
    DOMNode const* const node = first(context, expression);
    // Elements have no node value, so the expression should end in text() or an attribute; else
    // the text stays empty.
    if (node && node->getNodeValue())
        utf16ToWstring(node->getNodeValue(), text);
    return text;
}

std::vector<DOMNode*> all(DOMNode const& context, char16_t const* expression)
{
    auto const result = evaluate(context, expression, DOMXPathResult::ITERATOR_RESULT_TYPE);
    std::vector<DOMNode*> nodes;
    while (result->iterateNext())
        nodes.push_back(result->getNodeValue());
    return nodes;
}

} // namespace Quorvel::XMLUtils
