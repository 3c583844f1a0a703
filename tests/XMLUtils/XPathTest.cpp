/*
 * Runs path expressions against one small schema and compares what they select, in document order.
 * The fixture parses the schema anew for each test, and select turns the nodes found into a short
 * string that a table of cases can hold. Other tests cover the shortcuts for the first match and
 * the expressions that are refused.
 */
#include <Quorvel/XMLUtils/Query.h>

#include <Quorvel/XMLUtils/Documents.h>
#include <Quorvel/XMLUtils/Released.h>
#include <Quorvel/XMLUtils/UnicodeString.h>
#include <Quorvel/XMLUtils/XPath.h>

#include <gtest/gtest.h>

#include <string_view>

using namespace Quorvel::XMLUtils;

namespace {

// The n attributes serve as labels for the results. The document binds s, not xs, to the schema
// namespace, so queries with xs: match by namespace and not by the prefix written here.
constexpr std::string_view SCHEMA = R"(<s:schema xmlns:s='http://www.w3.org/2001/XMLSchema' xmlns:o='other' n='0'>
  <s:element n='1' a='x'><s:note>one</s:note></s:element>
  <s:element n='2' a='y'><s:note k='v'>t<i n='3'>w</i>o</s:note><s:element n='4'/></s:element>
  <o:element n='5' o:a='x'>&lt;it's></o:element>
  <element n='6'/>
</s:schema>)";

class XPath : public testing::Test {
protected:
    Released<xercesc::DOMDocument> const document_{
        loadDocumentFromBuffer(reinterpret_cast<unsigned char const*>(SCHEMA.data()), SCHEMA.size())};

    /// The "n" of each selected element, and the values of other nodes.
    std::wstring select(char16_t const* expression) const
    {
        std::wstring found;
        for (xercesc::DOMNode const* node : all(*document_, expression)) {
            // Attributes and text nodes fail this cast and give their own value instead of a
            // label.
            auto const* const element = dynamic_cast<xercesc::DOMElement const*>(node);
            utf16ToWstring(element ? element->getAttribute(u"n") : node->getNodeValue(), found);
            found += L' ';
        }
        return found;
    }
};

TEST_F(XPath, SelectsInDocumentOrder)
{
    // Predicates apply from left to right. [@a][2] counts only elements that have a, while
    // [2][@a='x'] takes the second element first and finds a='y', so nothing is left. A comparison
    // with a missing attribute is false even for !=, so @a!='x' leaves out 5, whose a is in
    // another namespace, and 6. The note equals 'two' because the text of its <i> counts: t, w, o.
    struct {
        char16_t const* expression;
        wchar_t const* found;
    } const cases[] = {
        {u"*/*", L"1 2 5 6 "},
        {u"/xs:schema/xs:element", L"1 2 "},
        {u"/s:schema/./o:element/@n", L"5 "},
        {u"*/element", L"6 "},
        {u"*/*:element", L"1 2 5 6 "},
        {u"//*:element", L"1 2 4 5 6 "},
        {u".//xs:element", L"1 2 4 "},
        {u"*/xs:element/xs:note/text()", L"one t o "},
        {u"*/@*", L"0 "},
        {u"*/*/@a", L"x y "},
        {u"*/*:element [ 2 ]", L"2 "},
        {u"*/*[@a][2]", L"2 "},
        {u"*/*[2][@a='x']", L""},
        {u"*/*[@a='x' or @n=\"6\"]", L"1 6 "},
        {u"*/*[(@a) and not(@a='x')]", L"2 "},
        {u"*/*[@a!='x']", L"2 "},
        {u"*/*[@n!='1' and @n!='5']", L"2 6 "},
        {u"*/*[./xs:note/@k='v']", L"2 "},
        {u"*/*[xs:note='two']", L"2 "},
        {u"*/*[.='<it''s>']", L"5 "},
        {u"*/*[@a=/*/xs:element/@a]", L"1 2 "},
    };
    for (auto const& [expression, found] : cases)
        EXPECT_EQ(select(expression), found) << UnicodeString::transcode(expression);
}

TEST_F(XPath, FirstEndsAtTheFirst)
{
    EXPECT_EQ(firstText(*document_, u"*/xs:element/@n"), L"1");
    // The path starts at the root element here, not at the document, and the entity comes back as
    // a plain "<".
    EXPECT_EQ(firstText(*document_->getDocumentElement(), u"./o:element/text()"), L"<it's>");
    // No match gives an empty string from firstText and a null pointer from first.
    EXPECT_EQ(firstText(*document_, u"*/xs:none/@n"), L"");
    EXPECT_EQ(first(*document_, u"*/xs:none"), nullptr);
}

// Some of these are correct XPath, such as "..", "/" and count(a), but lie outside the supported
// subset. They must throw, not quietly select nothing.
TEST_F(XPath, RefusesWhatItDoesNotKnow)
{
    for (char16_t const* expression : {u"", u"/", u"a b", u"a[", u"a[1", u"a[1b]", u"a['x]", u"a[(b]", u"a[not b]",
             u"none:a", u"..", u"a//b/c", u"//a[1]", u"count(a)", u"a[@b<'c']"})
        EXPECT_THROW(first(*document_, expression), XPathError) << UnicodeString::transcode(expression);
}

} // namespace
