/*
 * Evaluates a small part of XPath. The parser descends through the grammar and turns an expression
 * into steps, each with an axis, a test and predicates that are function objects. select() then
 * walks the tree step by step through visit() and visitAxis(), and stops as soon as the limit is
 * reached. Paths within conditions are XPath objects of their own, which start from the node under
 * test. As a '//' step must be the last, nodes come in document order and none comes twice.
 */
#include <Quorvel/XMLUtils/XPath.h>

#include <Quorvel/XMLUtils/Traversal.h>

#include <xercesc/util/XMLUni.hpp>

#include <algorithm>
#include <optional>
#include <string_view>
#include <utility>

namespace Quorvel::XMLUtils {

using Node = xercesc::DOMNode;
using Text = std::u16string;

namespace {

std::u16string_view view(char16_t const* text) { return text ? text : std::u16string_view(); }

bool isText(Node const& node)
{
    return node.getNodeType() == Node::TEXT_NODE || node.getNodeType() == Node::CDATA_SECTION_NODE;
}

/// The value that comparisons see: for an element all the text in it.
Text valueOf(Node const& node)
{
    if (node.getNodeType() != Node::ELEMENT_NODE)
        return Text(view(node.getNodeValue()));
    Text value;
    // Goes through all levels in document order, so "<a>x<b>y</b>z</a>" gives "xyz".
    for (Node const* inner = nextBelow(node, node); inner; inner = nextBelow(node, *inner))
        if (isText(*inner))
            value += view(inner->getNodeValue());
    return value;
}

bool isDigit(char16_t c) { return c >= u'0' && c <= u'9'; }

// Takes every unit from 0x80 on, surrogates included, without the finer rules of XML. The colon is
// left out because nameTest() splits prefix and name there.
bool isNameCharacter(char16_t c)
{
    return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z') || isDigit(c) || c == u'_' || c == u'-' || c == u'.' ||
           c >= 0x80;
}

} // namespace

/// Reads an expression from left to right and makes a function of each condition in it.
class XPath::Parser {
public:
    Parser(char16_t const* expression, xercesc::DOMXPathNSResolver const* resolver)
        : expression_(expression),
          rest_(expression_),
          resolver_(resolver)
    {
    }

    XPath parse()
    {
        XPath result = path();
        skipSpace();
        // A path ends where no further step follows; what is left then is an error.
        if (!rest_.empty())
            fail(u"Unexpected text");
        return result;
    }

private:
    using Condition = std::function<bool(Node&)>;
    using Values = std::function<std::vector<Text>(Node&)>;

    XPath path()
    {
        XPath result;
        // Only the very first '/' or '//' makes the path start at the document. A '/' alone is
        // refused, since a step has to follow.
        Axis axis = take(u"//") ? Axis::DESCENDANT : Axis::CHILD;
        result.isAbsolute_ = axis == Axis::DESCENDANT || take(u"/");
        for (;;) {
            result.steps_.push_back(step(axis));
            // What follows is left to the caller: for "//a/b", parse() finds "/b" and fails.
            if (axis == Axis::DESCENDANT) // a step behind it could leave the order of the document
                return result;
            // Has to be tried before the single slash, which would match as well.
            if (take(u"//"))
                axis = Axis::DESCENDANT;
            else if (!take(u"/"))
                return result;
        }
    }

    Step step(Axis axis)
    {
        // Attributes can be selected directly but not behind '//': "//@id" fails because a name is
        // expected there.
        Step result{axis, {}, {}};
        if (axis == Axis::CHILD && take(u"."))
            result = {Axis::SELF, [](Node const&) { return true; }, {}};
        else if (axis == Axis::CHILD && take(u"@"))
            result = {Axis::ATTRIBUTE, nameTest(), {}};
        else
            result.test = take(u"text()") ? isText : nameTest();
        while (take(u"[")) {
            result.predicates.push_back(predicate(axis));
            expect(u"]");
        }
        return result;
    }

    /// Only elements and attributes have local names.
    std::function<bool(Node const&)> nameTest()
    {
        // An empty optional lets anything pass. So "a" wants no namespace at all, even where the
        // document has a default one, "p:a" wants that of the prefix, "*:a" takes any namespace,
        // and "*" any name too.
        std::optional<Text> uri = u"";
        std::optional<Text> name;
        if (take(u"*")) {
            uri.reset();
            if (take(u":"))
                name = takeName();
        } else {
            name = takeName();
            if (take(u":")) {
                uri = namespaceOf(*name);
                name = takeName();
            }
        }
        // Text nodes have no local name and fail here. The test holds copies of both strings, so
        // it does not need the parser or the resolver later.
        return [uri, name](Node const& node) {
            return node.getLocalName() && (!name || *name == node.getLocalName()) &&
                   (!uri || *uri == view(node.getNamespaceURI()));
        };
    }

    Text namespaceOf(Text const& prefix)
    {
        auto const uri = view(resolver_ ? resolver_->lookupNamespaceURI(prefix.c_str()) : nullptr);
        if (uri.empty())
            fail(u"Prefix without a namespace");
        return Text(uri);
    }

    Predicate predicate(Axis axis)
    {
        skipSpace();
        if (rest_.empty() || !isDigit(rest_[0]))
            return [condition = disjunction()](Node& node, std::size_t) { return condition(node); };
        // "//a[1]" means the first one within each parent, but visit() would count through the
        // whole walk.
        if (axis == Axis::DESCENDANT)
            fail(u"Position behind '//'");
        std::size_t wanted = 0;
        for (; !rest_.empty() && isDigit(rest_[0]); rest_.remove_prefix(1))
            wanted = wanted * 10 + (rest_[0] - u'0');
        // Positions start at 1, so "[0]" selects nothing.
        return [wanted](Node&, std::size_t position) { return position == wanted; };
    }

    // Binds weaker than "and": "a or b and c" is read as "a or (b and c)".
    Condition disjunction()
    {
        Condition left = conjunction();
        // The function copies the left side before it replaces it, so a chain of words nests to
        // the left.
        while (takeWord(u"or"))
            left = [left, right = conjunction()](Node& node) { return left(node) || right(node); };
        return left;
    }

    Condition conjunction()
    {
        Condition left = condition();
        while (takeWord(u"and"))
            left = [left, right = condition()](Node& node) { return left(node) && right(node); };
        return left;
    }

    Condition condition()
    {
        bool const isNegated = takeWord(u"not");
        // "not" has to be followed by a parenthesis, so an element of that name cannot begin a
        // condition.
        if (isNegated || startsWith(u"(")) {
            expect(u"(");
            Condition const inner = disjunction();
            expect(u")");
            // Comparing with the flag turns the result around only for "not".
            return [inner, isNegated](Node& node) { return inner(node) != isNegated; };
        }
        Values const left = operand();
        if (take(u"!="))
            return comparison(left, operand(), std::not_equal_to<>());
        if (take(u"="))
            return comparison(left, operand(), std::equal_to<>());
        // A path alone asks whether it selects anything: "[@id]" holds even if the attribute is
        // empty.
        return [left](Node& node) { return !left(node).empty(); };
    }

    /// Holds when it does for any pair of values.
    template <typename Compare>
    static Condition comparison(Values const& left, Values const& right, Compare compare)
    {
        // Without values on one side there is no pair, so both comparisons fail: "[@x != 'a']"
        // does not hold for a node without x, while "[not(@x = 'a')]" does.
        return [left, right, compare](Node& node) {
            auto const rightValues = right(node);
            return std::ranges::any_of(left(node), [&](Text const& leftValue) {
                return std::ranges::any_of(
                    rightValues, [&](Text const& rightValue) { return compare(leftValue, rightValue); });
            });
        };
    }

    Values operand()
    {
        for (char16_t const* quote : {u"'", u"\""})
            if (take(quote))
                return [values = std::vector{takeQuoted(*quote)}](Node&) { return values; };
        // The path is parsed once, here, and evaluated anew for each node.
        return [path = path()](Node& node) {
            std::vector<Text> values;
            for (Node const* selected : path.select(node, ALL))
                values.push_back(valueOf(*selected));
            return values;
        };
    }

    /// A quote in the text is written twice.
    Text takeQuoted(char16_t quote)
    {
        // Reads up to a quote and goes on if another one follows directly: 'it''s' gives "it",
        // then the quote, then "s". Spaces in the text are kept.
        Text text;
        for (;;) {
            std::size_t const end = rest_.find(quote);
            if (end == rest_.npos)
                fail(u"Unclosed text");
            text += rest_.substr(0, end);
            rest_.remove_prefix(end + 1);
            if (!rest_.starts_with(quote))
                return text;
            text += quote;
            rest_.remove_prefix(1);
        }
    }

    Text takeName()
    {
        skipSpace();
        auto const end = std::ranges::find_if_not(rest_, isNameCharacter);
        Text const name(rest_.begin(), end);
        if (name.empty())
            fail(u"Name expected");
        rest_.remove_prefix(name.size());
        return name;
    }

    // If only spaces are left, the search returns npos, and the minimum removes them all.
    void skipSpace() { rest_.remove_prefix(std::min(rest_.find_first_not_of(u" \t\r\n"), rest_.size())); }

    bool startsWith(std::u16string_view token)
    {
        skipSpace();
        return rest_.starts_with(token);
    }

    // Skips the space in front of the token even if the token is not there.
    bool take(std::u16string_view token)
    {
        bool const isNext = startsWith(token);
        if (isNext)
            rest_.remove_prefix(token.size());
        return isNext;
    }

    bool takeWord(std::u16string_view word)
    {
        // The character behind the word decides, so that "order" is not taken for "or".
        // startsWith() has to run first, as it skips the space that would shift the index.
        return startsWith(word) && (rest_.size() == word.size() || !isNameCharacter(rest_[word.size()])) && take(word);
    }

    void expect(std::u16string_view token)
    {
        if (!take(token))
            fail(Text(token) + u" expected");
    }

    [[noreturn]] void fail(Text const& reason) const { throw XPathError{reason + u" in " + expression_}; }

    // A copy of the text. rest_ points into it, so it must be declared before rest_, and a parser
    // must not be copied.
    Text const expression_;
    std::u16string_view rest_;
    xercesc::DOMXPathNSResolver const* const resolver_;
};

XPath::XPath(char16_t const* expression, xercesc::DOMXPathNSResolver const* resolver)
    : XPath(Parser(expression, resolver).parse())
{
}

std::vector<Node*> XPath::select(Node& context, std::size_t limit) const
{
    // The document itself has no owner, so then the context is already the right start.
    Node* const document = isAbsolute_ ? context.getOwnerDocument() : nullptr;
    std::vector<Node*> selected;
    visit(0, document ? *document : context, [&](Node& node) {
        selected.push_back(&node);
        // The node is added before the check, so a limit of 1 ends the walk at the first match.
        return selected.size() < limit;
    });
    return selected;
}

/// Calls the visitor with each node that the steps from this one on select, until it returns false.
bool XPath::visit(std::size_t index, Node& context, Visitor const& visitor) const
{
    if (index == steps_.size())
        return visitor(context);
    Step const& step = steps_[index];
    // One counter for each predicate, starting anew for each context node. A predicate counts only
    // the nodes that passed those before it: in "a[@x][2]" the second one finds the second a that
    // has an x.
    std::vector<std::size_t> positions(step.predicates.size());
    auto const passes = [&](Node& node) {
        for (std::size_t i = 0; i < positions.size(); ++i)
            if (!step.predicates[i](node, ++positions[i]))
                return false;
        return true;
    };
    // True means go on, so a node that fails is merely passed over. The test comes before the
    // predicates, since positions count matching nodes only.
    return visitAxis(step.axis, context,
        [&](Node& node) { return !step.test(node) || !passes(node) || visit(index + 1, node, visitor); });
}

bool XPath::visitAxis(Axis axis, Node& context, Visitor const& visitor)
{
    if (axis == Axis::SELF)
        return visitor(context);
    if (axis == Axis::ATTRIBUTE) {
        auto const* const attributes = context.getAttributes();
        for (XMLSize_t i = 0; attributes && i < attributes->getLength(); ++i) {
            Node& attribute = *attributes->item(i);
            // For the DOM, namespace declarations are attributes; for XPath they are not.
            bool const declaresNamespace = view(attribute.getNamespaceURI()) == xercesc::XMLUni::fgXMLNSURIName;
            if (!declaresNamespace && !visitor(attribute))
                return false;
        }
        return true;
    }
    auto const following = [&](Node& node) {
        return axis == Axis::CHILD ? node.getNextSibling() : nextBelow(context, node);
    };
    // Children are followed along their siblings, descendants in document order until the walk
    // would leave the context.
    for (Node* node = context.getFirstChild(); node; node = following(*node))
        if (!visitor(*node))
            return false;
    return true;
}

} // namespace Quorvel::XMLUtils
