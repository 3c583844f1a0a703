/*
 * Loads documents from buffers and files, tidies their whitespace and writes them back, checking
 * results and the type of each failure. Most tests go through parse, whose Document releases the
 * tree at the end of its scope, and read content back with textOf. Broken or overgrown input has
 * to end in ParseError, exhausted memory in BadAlloc and an unwritable target in IOError. The
 * writing tests also fix the exact bytes of each encoding.
 */
#include <Quorvel/XMLUtils/Documents.h>

#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/XMLUtils/Initializer.h>
#include <Quorvel/XMLUtils/Released.h>
#include <Quorvel/XMLUtils/UnicodeString.h>

#include <Support/Essence.h>
#include <Support/Failure.h>
#include <Support/ScarceMemory.h>
#include <Support/TemporaryFolder.h>

#include <gtest/gtest.h>

#include <xercesc/dom/DOM.hpp>

#include <string_view>

using namespace Quorvel::Exceptions;
using namespace Quorvel::XMLUtils;
using namespace Quorvel::Tests;

namespace {

using Document = Released<xercesc::DOMDocument>;

// The size is passed along with the data, so text with zero bytes inside reaches the parser whole.
// The raw document returned is owned by Document from here on.
Document parse(std::string const& text)
{
    return Document(loadDocumentFromBuffer(reinterpret_cast<unsigned char const*>(text.data()), text.size()));
}

std::wstring textOf(xercesc::DOMNode const& node)
{
    std::wstring text;
    utf16ToWstring(node.getTextContent(), text);
    return text;
}

TEST(Documents, RefuseWhatIsNotWellFormedOrHostile)
{
    // Each entity stands for ten of the one before: e1 is 10 characters, e2 is 100, and e6 would
    // grow to 1000000 from a few hundred bytes of input.
    std::string entities = "<!ENTITY e0 'x'>";
    for (int i = 1; i < 7; ++i)
        entities += "<!ENTITY e" + std::to_string(i) + " '" + times(10, "&e" + std::to_string(i - 1) + ";") + "'>";
    // Besides plain syntax errors there are an undeclared prefix, a byte that is not UTF-8,
    // entities that point to a file, and input that would swell. The default attribute of 1000000
    // characters would be repeated on 1000 elements, about a billion characters in all.
    std::string const cases[] = {
        "",
        "garbage",
        "<a>",
        "<a><b></a>",
        "<p:a/>",
        "<a>\xff</a>",
        "<?xml version='1.0'" + std::string(20, '\0'), // ends before there is a document
        "<!DOCTYPE a [<!ENTITY e SYSTEM '/etc/hostname'>]><a>&e;</a>",
        "<!DOCTYPE a [<!ENTITY % e SYSTEM '/etc/hostname'> %e;]><a/>",
        "<!DOCTYPE a [" + entities + "]><a>&e6;</a>",
        "<!DOCTYPE a [<!ATTLIST b c CDATA '" + std::string(1000000, 'x') + "'>]><a>" + times(1000, "<b/>") + "</a>",
        times(100000, "<a>"),
    };
    // Some cases are huge, so a failure prints only their first 100 characters.
    for (std::string const& text : cases)
        EXPECT_THROW(parse(text), ParseError) << text.substr(0, 100);
    EXPECT_EQ(
        failureOf([] { parse("<a>\n<b></a>"); }), L"ParseError: expected end of tag 'b' in bufID, line 2, column 6");
}

TEST(Documents, ComeFromOneParserHoweverManyNamespacesTheyHaveTogether)
{
    // One parser serves all 2000 rounds, and each brings a namespace it has not met before, so
    // whatever it gathers per namespace adds up across the documents.
    Released<xercesc::DOMLSParser> const parser(Initializer::instance().xqillaImplementation()->createLSParser(
        xercesc::DOMImplementationLS::MODE_SYNCHRONOUS, nullptr));
    for (int i = 0; i < 2000; ++i) {
        std::string const text = "<a xmlns='urn:" + std::to_string(i) + "'/>";
        loadDocumentFromBuffer(reinterpret_cast<unsigned char const*>(text.data()), text.size(), *parser);
    }
}

TEST(Documents, TellWhenMemoryRunsOut)
{
    // Whatever allocation fails, the caller must see BadAlloc and no other failure, hence a set
    // with a single member.
    EXPECT_EQ(failuresWithScarceMemory([] { parse("<a b='c'>d</a>"); }), std::set<std::wstring>{L"BadAlloc"});

    // Declared before the parser, which allocates from it: locals are destroyed in reverse order,
    // so the memory outlives the parser.
    ScarceMemory memory;
    memory.failAfter(200);
    Released<xercesc::DOMLSParser> const parser(Initializer::instance().xqillaImplementation()->createLSParser(
        xercesc::DOMImplementationLS::MODE_SYNCHRONOUS, nullptr, &memory, nullptr));
    std::string const text = "<a>" + times(100000, "<b/>") + "</a>";
    auto const parse = [&] {
        loadDocumentFromBuffer(reinterpret_cast<unsigned char const*>(text.data()), text.size(), *parser);
    };
    // The same parser is used twice. The first run reports the lack of memory, and after that the
    // parser is spent and answers with ParseError, so a caller needs a new one.
    EXPECT_THROW(parse(), BadAlloc);
    EXPECT_THROW(parse(), ParseError);
}

TEST(Documents, ResolveInternalEntitiesAndSkipExternalDTDs)
{
    // No none.dtd is supplied, yet parsing succeeds and the entity from the internal subset is
    // still replaced. The first child alone gives "abc".
    Document const document = parse("<!DOCTYPE a SYSTEM 'none.dtd' [<!ENTITY e 'b'>]><a>a&e;c</a>");
    EXPECT_EQ(textOf(*document->getDocumentElement()->getFirstChild()), L"abc");
}

TEST(Documents, LoadFromFiles)
{
    TemporaryFolder const folder;
    writeFile(folder / L"\u00e9.xml", {'<', 'a', '/', '>'});
    EXPECT_TRUE(Document(loadDocumentFromFile((folder / L"\u00e9.xml").c_str())));
    // A file that cannot be opened gives a null document, whereas an existing but empty one is a
    // ParseError. Callers have to handle both.
    EXPECT_FALSE(loadDocumentFromFile((folder / L"none.xml").c_str()));
    EXPECT_FALSE(loadDocumentFromFile((folder / L"").c_str()));
    writeFile(folder / L"empty.xml", {});
    EXPECT_THROW(loadDocumentFromFile((folder / L"empty.xml").c_str()), ParseError);
}

TEST(Documents, LoseTheLineFeedsOfTheirLayout)
{
    // Each row puts a line feed and two spaces before a <b> that holds just a line feed. The last
    // row has <c> with the texts "\nx" and " y" around <d/>.
    std::string const row = "\n  <b>\n</b>";
    Document const document = parse("<a>" + times(50000, row) + "\n<c>\nx<d/> y</c></a>");
    cleanEmptyTextNodes(*document);
    xercesc::DOMNode const& root = *document->getDocumentElement();
    // 50000 <b> and one <c> remain, as the layout between them is gone. The line feed in <b> stays
    // because it is the only child there. In <c> the text that starts with a line feed goes, even
    // with its x, while " y" stays.
    EXPECT_EQ(root.getChildNodes()->getLength(), 50001u);
    EXPECT_EQ(textOf(*root.getFirstChild()), L"\n");
    EXPECT_EQ(textOf(*root.getLastChild()), L" y");
}

TEST(Documents, LoseTheLineFeedsOfTheirLayoutHoweverDeep)
{
    // Built by DOM calls as 300000 elements, each inside the one before. Cleaning that called
    // itself once per level could exhaust the stack.
    Document const document(Initializer::instance().xqillaImplementation()->createDocument());
    xercesc::DOMNode* parent = document.get();
    for (int i = 0; i < 300000; ++i)
        parent = parent->appendChild(document->createElement(u"a"));
    // The line feed needs a sibling to count as layout, so <b> follows it. Only <b> is left
    // afterwards.
    parent->appendChild(document->createTextNode(u"\n"));
    parent->appendChild(document->createElement(u"b"));
    cleanEmptyTextNodes(*document);
    EXPECT_EQ(parent->getChildNodes()->getLength(), 1u);
}

TEST(Documents, AreWrittenInTheEncodingAsked)
{
    Document const document = parse("<a>\u20ac</a>");
    auto const written = [&](int encoding) {
        // The buffer starts with a character of its own, which shows that domToBuffer appends and
        // does not overwrite.
        std::u16string buffer = u"?";
        domToBuffer(document.get(), buffer, EncodingType(encoding));
        return buffer;
    };
    auto const expected = [](std::string const& name) {
        return "?<?xml version=\"1.0\" encoding=\"" + name + "\" standalone=\"no\" ?>\n<a>\u20ac</a>\n";
    };
    std::u16string const littleEndian(UnicodeString(expected("UTF-16LE").c_str()).utf16());
    // Values 0 and 1 both mean little-endian UTF-16.
    EXPECT_EQ(written(0), littleEndian);
    EXPECT_EQ(written(1), littleEndian);
    // In big-endian output the two bytes of each unit are swapped when read as little-endian, so
    // '<' (0x3C) appears as 0x3C00. Index 1 skips the leading "?".
    EXPECT_EQ(written(2)[1], u'<' << 8);
    std::string utf8 = expected("UTF-8");
    // UTF-8 bytes are packed two to a char16_t after the "?", which itself takes two bytes, so its
    // zero byte is put in here. That makes 69 bytes, and the next line pads them to 70 to fill the
    // last unit.
    utf8.insert(1, 1, '\0');
    utf8.resize((utf8.size() + 1) / 2 * 2);
    EXPECT_EQ(std::string_view(reinterpret_cast<char const*>(written(3).data()), utf8.size()), utf8);
    for (int encoding : {-1, 4})
        EXPECT_EQ(failureOf([&] { written(encoding); }), L"Assertion: Invalid encoding type");

    // domToString appends too, and the declaration names UTF-16LE although the result is a wide
    // string.
    std::wstring text = L">";
    domToString(document.get(), text);
    EXPECT_EQ(text, UnicodeString((">" + expected("UTF-16LE").substr(1)).c_str()).wchar());
}

TEST(Documents, AreWrittenToFiles)
{
    TemporaryFolder const folder;
    std::wstring const path = folder / L"a.xml";
    // The old file is longer than the new document. Were it not cut to length, zero bytes would
    // trail the root and the load below would fail.
    writeFile(path, std::vector<std::uint8_t>(1000));
    Document const document = parse("<a>b</a>");
    domToFile(document.get(), path.c_str(), EncodingType::UTF8);
    EXPECT_EQ(textOf(*Document(loadDocumentFromFile(path.c_str()))->getDocumentElement()), L"b");
}

TEST(Documents, TellWhenTheyCannotBeWritten)
{
    Document const document = parse("<a>b</a>");
    auto const write = [&](wchar_t const* path) { domToFile(document.get(), path, EncodingType::UTF8); };
    // Opening fails here because the folder does not exist. /dev/full can be opened, but writing
    // to it fails for lack of space.
    EXPECT_THROW(write(L"/none/a.xml"), IOError);
    EXPECT_THROW(write(L"/dev/full"), IOError);
    // A short text may sit in a buffer until the end, whereas a million characters are likely to
    // meet the error midway. Both must be reported.
    document->getDocumentElement()->setTextContent(std::u16string(1000000, u'x').c_str());
    EXPECT_THROW(write(L"/dev/full"), IOError);
    document->getDocumentElement()->setTextContent(u"\x01"); // XML has no such character
    // /dev/null takes everything, so the failure can come only from turning the tree into text.
    EXPECT_THROW(write(L"/dev/null"), ParseError);
}

TEST(Documents, BeginWithANamespacedRoot)
{
    // What comes back is the root element, not the document. The document is reached through it
    // and handed to Document on the next line, which keeps root valid until the end of the test.
    xercesc::DOMElement const& root = *createXmlDocument(u"p", u"urn:a", L":Name");
    Document const document(root.getOwnerDocument());
    EXPECT_EQ(root.getNamespaceURI(), std::u16string_view(u"urn:a"));
    // The name is given with its colon, and the prefix is simply put in front: "p" and ":Name"
    // make "p:Name".
    EXPECT_EQ(root.getTagName(), std::u16string_view(u"p:Name"));
    EXPECT_EQ(root.getAttribute(u"xmlns:p"), std::u16string_view(u"urn:a"));
}

} // namespace
