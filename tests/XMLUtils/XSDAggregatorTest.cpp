/*
 * Writes small schemas that import each other into a temporary folder, merges them and checks
 * which declarations arrive and in what order. Each schema declares one element named like its
 * target namespace, so a result such as "main:main t:t" shows both the element and the namespace
 * recorded for it. Schemas are told apart by the file_id in their annotation, not by their path.
 * The last test covers files that are absent, unmarked or malformed.
 */
#include <Quorvel/XMLUtils/XSDAggregator.h>

#include <Quorvel/XMLUtils/Parser.h>
#include <Quorvel/XMLUtils/Query.h>

#include <Support/Failure.h>
#include <Support/ScarceMemory.h>
#include <Support/TemporaryFolder.h>

#include <gtest/gtest.h>

#include <filesystem>

using namespace Quorvel::XMLUtils;
using namespace Quorvel::Tests;

namespace {

class XSDAggregation : public testing::Test {
protected:
    /// Writes a schema of one declaration, named like its target namespace, that imports others.
    void write(std::wstring const& path, std::string const& name, std::vector<std::string> const& imports,
        std::string const& fileId)
    {
        std::string text = "<x:schema xmlns:x='http://www.w3.org/2001/XMLSchema' targetNamespace='" + name + "'>";
        for (std::string const& import : imports)
            text += "<x:import schemaLocation='" + import + "'/>";
        // An empty fileId leaves the annotation out altogether, which is accepted for the main
        // schema but not for an imported one.
        if (!fileId.empty())
            text += "<x:annotation><x:appinfo source='file_id'>" + fileId + "</x:appinfo></x:annotation>";
        text += "<x:element name='" + name + "'><x:annotation><x:appinfo source='UL Designator'/></x:annotation>" +
                "</x:element></x:schema>";
        // Paths may lead into subfolders that do not exist yet.
        std::filesystem::create_directories(std::filesystem::path(folder_ / path).parent_path());
        writeString(folder_ / path, text);
    }

    /// The declarations of the merged schema with their namespaces.
    std::wstring merge(wchar_t const* path)
    {
        XSDAggregator aggregator((folder_ / L"schemas").c_str(), path);
        xercesc::DOMDocument const& document = *aggregator.createStandAloneSchemaDocument(*parser_);
        // Everything has been pulled into one document, so no import may be left in it.
        EXPECT_EQ(first(document, u"//xs:import"), nullptr);
        std::wstring merged;
        // The XMLNamespaceURI note is not among those that write puts in, so it comes from
        // merging. It keeps the namespace an element had before it joined the common schema.
        for (xercesc::DOMNode const* element : all(document, u"xs:schema/xs:element"))
            merged += firstText(*element, u"@name") + L":" +
                      firstText(*element, u"xs:annotation/xs:appinfo[@source='XMLNamespaceURI']/text()") + L" ";
        return merged;
    }

    TemporaryFolder const folder_;
    // googletest makes a new fixture for each test, so this parser is shared by the merges of one
    // test but not between tests.
    Released<xercesc::DOMLSParser> const parser_ = makeParser();
};

TEST_F(XSDAggregation, FollowsImportsFromFolderToFolder)
{
    write(L"schemas/main.xsd", "main", {"types/t.xsd"}, "");
    // An import is resolved from the folder of the file that holds it: from types, ../common leads
    // to schemas/common.
    write(L"schemas/types/t.xsd", "t", {"../common/c.xsd"}, "t");
    write(L"schemas/common/c.xsd", "c", {}, "c");
    EXPECT_EQ(merge(L"main.xsd"), L"main:main t:t c:c ");
    // A roundabout path to the same main schema must give the same result.
    EXPECT_EQ(merge(L"../schemas/types/../main.xsd"), L"main:main t:t c:c ");
}

TEST_F(XSDAggregation, TellsWhenMemoryRunsOut)
{
    write(L"schemas/main.xsd", "main", {"a.xsd"}, "");
    write(L"schemas/a.xsd", "a", {}, "a");
    auto const load = [&] {
        auto const parser = makeParser(); // None works again once it has run out of memory.
        XSDAggregator((folder_ / L"schemas").c_str(), L"main.xsd").createStandAloneSchemaDocument(*parser);
    };
    // Wherever memory runs out, in making the parser or in loading either file, BadAlloc must be
    // the only failure seen.
    EXPECT_EQ(failuresWithScarceMemory(load), std::set<std::wstring>{L"BadAlloc"});
}

// a and b import each other, and the merge still ends because a file_id already taken is not taken
// again. a2.xsd carries the id "a" as well, so it counts as the same schema and its declaration is
// missing from the result.
TEST_F(XSDAggregation, TakesASchemaOnce)
{
    write(L"schemas/main.xsd", "main", {"a.xsd", "b.xsd", "a2.xsd"}, "main");
    write(L"schemas/a.xsd", "a", {"b.xsd"}, "a");
    write(L"schemas/b.xsd", "b", {"a.xsd"}, "b");
    write(L"schemas/a2.xsd", "a2", {}, "a");
    EXPECT_EQ(merge(L"main.xsd"), L"main:main a:a b:b ");
}

// The main schema does not count as taken when the merge starts, so an import that leads back to
// it adds its declaration a second time. Its own import of a is then known already, which ends the
// round.
TEST_F(XSDAggregation, ComesBackToTheMainSchemaOnce)
{
    write(L"schemas/main.xsd", "main", {"a.xsd"}, "main");
    write(L"schemas/a.xsd", "a", {"main.xsd"}, "a");
    EXPECT_EQ(merge(L"main.xsd"), L"main:main a:a main:main ");
}

TEST_F(XSDAggregation, GetsNothingFromAnImportThatIsNoSchema)
{
    write(L"schemas/main.xsd", "main", {"import.xsd"}, "");
    // The root is an import instead of a schema. Neither its content nor its schemaLocation may be
    // used: following it back to main.xsd could add main:main once more.
    std::string const import = "<x:import xmlns:x='http://www.w3.org/2001/XMLSchema' schemaLocation='main.xsd'>"
                               "<x:appinfo source='file_id'>import</x:appinfo></x:import>";
    writeString(folder_ / L"schemas/import.xsd", import);
    EXPECT_EQ(merge(L"main.xsd"), L"main:main ");
}

// Each step mends the fault of the one before and so reaches the next failure: no main file, no
// imported file, an import without file_id, and at last one that is not XML. The messages give the
// full path of the file concerned.
TEST_F(XSDAggregation, TellsWhatIsMissing)
{
    std::wstring const folder = folder_ / L"schemas/";
    EXPECT_EQ(failureOf([&] { merge(L"main.xsd"); }), L"IOError: " + folder + L"main.xsd file Not Found!");
    write(L"schemas/main.xsd", "main", {"a.xsd"}, "");
    EXPECT_EQ(failureOf([&] { merge(L"main.xsd"); }), L"IOError: " + folder + L"a.xsd file Not Found!");
    write(L"schemas/a.xsd", "a", {}, "");
    EXPECT_EQ(failureOf([&] { merge(L"main.xsd"); }),
        L"UnIdentifiedDocument: xs:schema/xs:annotation/xs:appinfo[@source='file_id'] - element is missing");
    writeFile(folder + L"a.xsd", {'<'});
    EXPECT_EQ(failureOf([&] { merge(L"main.xsd"); }),
        L"ParseError: element name expected in " + folder + L"a.xsd, line 1, column 2");
}

} // namespace
