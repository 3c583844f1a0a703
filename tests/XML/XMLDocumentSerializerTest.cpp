/*
 * Drives the serializer through whole documents and checks both the tree it leaves and the calls
 * it refuses. Nodes and attributes are opened, given text and closed in nesting order, and the
 * append calls put in a finished node or attribute at once. The result is compared as compacted
 * text, so layout does not count.
 */
#include "Fixtures.h"

#include <Quorvel/Utils/Text.h>
#include <Quorvel/XMLBuilder/XMLDocumentSerializer.h>
#include <Quorvel/XMLUtils/Documents.h>

#include <xercesc/dom/DOM.hpp>

namespace Quorvel::Tests {
namespace {

using testing::HasSubstr;
using XMLBuilder::XMLDocumentSerializer;

TEST(XMLDocumentSerializer, BuildsADocumentThatOutlivesIt)
{
    std::shared_ptr<xercesc::DOMDocument> built;
    {
        XMLDocumentSerializer serializer;
        serializer.appendNode(L"root", L"urn:a", L"a", L"");
        serializer.startNode(L"child", L"urn:b", L"b");
        serializer.startAttribute(L"first", L"urn:c", L"c");
        serializer.setTextValue(L"1");
        serializer.endAttribute();
        // With a null namespace the prefix is ignored: the attribute comes out as plain
        // second="2". The empty namespace of "plain" below works likewise.
        serializer.appendAttribute(L"second", nullptr, L"unused", L"2");
        serializer.setTextValue("narrow");
        serializer.endNode();
        serializer.appendNode(L"plain", L"", L"unused", L"text");
        serializer.appendNode(L"empty", L"urn:b", L"b", L"");
        // The serializer dies at the end of this block, so the shared pointer alone must keep the
        // document alive.
        built = serializer.document();
    }
    std::wstring text;
    XMLUtils::domToString(built->getDocumentElement(), text);
    EXPECT_THAT(compact(Utils::wstringToString(text)),
        HasSubstr(R"(<a:root xmlns:a="urn:a" xmlns:b="urn:b" xmlns:c="urn:c">)"
                  R"(<b:child c:first="1" second="2">narrow</b:child><plain>text</plain><b:empty/></a:root>)"));
}

TEST(XMLDocumentSerializer, RefusesASecondPrefixAndASecondText)
{
    XMLDocumentSerializer serializer;
    serializer.startNode(L"root", L"urn:a", L"a");
    EXPECT_THAT(failureOf([&] { serializer.appendNode(L"child", L"urn:a", L"b", L""); }),
        HasSubstr(L"different prefix 'b' for namespace 'urn:a' while it had previously been already associated with "
                  L"another prefix 'a'."));
    EXPECT_THAT(failureOf([&] { serializer.setTextValue(L"text"); }), HasSubstr(L"node that has children."));
    serializer.endNode();
    // The root is closed already, so no open node is left to end.
    EXPECT_EQ(exceptionOf([&] { serializer.endNode(); }), L"OperationNotAllowed");
}

} // namespace
} // namespace Quorvel::Tests
