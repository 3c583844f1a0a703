/*
 * Loads a register of labels from an XML workbook and checks the names that a ULTranslator finds
 * for a label. A small register stands in REGISTER as rows of text; worksheet() turns rows into
 * XML, and load() puts them into a temporary file for the translator to read. The tests cover the
 * path from the root to a leaf, other positions of columns, rows and worksheets, and the failures
 * for input that is no register. Since the column and line settings steer the reading, they have
 * to be set before the load.
 */
#include <Quorvel/Metadata/RP224/TranslatorSingleton.h>

#include <Support/Failure.h>
#include <Support/ScarceMemory.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

using namespace Quorvel;
using namespace Quorvel::Metadata::RP224;
using namespace Quorvel::Tests;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// The cells of a row.
using Row = std::vector<std::string>;

// The second row holds the marks by which the translator checks its columns, and the fourth is the
// root. Two leaves share the item 0d.01.02 and differ in the version byte of the label, 05 and 06.
// Later rows test what is passed over: a label that is too short, and a type that is no entry.
std::vector<Row> const REGISTER = {
    {"Type", "Registry", "Item", "Version", "Name", "Description", "Standards"},
    {"Nrm", "Normative", "Normative", "Nrm", "Normative", "Normative", "Normative"},
    {},
    {"Node", "06.0e.2b.34.04.01.01.01", "00.00.00.00.00.00.00.00", "1", "Labels"},
    {"Node", "06.0e.2b.34.04.01.01.01", "0d.00.00.00.00.00.00.00", "1", "Organisations"},
    {"Depr", "06.0e.2b.34.04.01.01.03", "0d.01.00.00.00.00.00.00", "3", "Old"},
    {"Leaf", "06.0e.2b.34.04.01.01.05", "0d.01.02.00.00.00.00.00", "5", "Pattern", "A pattern", "ST 1"},
    {"Leaf", "06.0e.2b.34.04.01.01.06", "0d.01.02.00.00.00.00.00", "6", "Same label"},
    {"Leaf", "06.0e.2b.34.04.01.01.1", "0d.01.03.00.00.00.00.00", "12", "Malformed"},
    {"Other", "06.0e.2b.34.04.01.01.01", "0d.01.04.00.00.00.00.00", "99", "Comment"},
};

std::string worksheet(std::vector<Row> const& rows)
{
    std::string text = "<Worksheet><Table>";
    for (Row const& row : rows) {
        text += "<Row>";
        // Cells go into the XML as they are, so they must not contain characters that XML
        // reserves. Short rows simply give fewer cells.
        for (std::string const& cell : row)
            text += "<Cell><Data>" + cell + "</Data></Cell>";
        text += "</Row>";
    }
    return text + "</Table></Worksheet>";
}

/// Loads a workbook with these worksheets.
void load(ULTranslator& translator, std::string const& worksheets)
{
    // Has to live until the translator has read the file in it.
    TemporaryFolder const folder;
    std::string const text = "<Workbook xmlns='urn:workbook'>" + worksheets + "</Workbook>";
    writeString(folder / L"register.xml", text);
    translator.load((folder / L"register.xml").c_str());
}

/// With the version and the item in the label of a register entry.
Types::UniversalLabel label(std::wstring const& version, std::wstring const& item)
{
    // Seven fixed bytes, one of version, three of item and five zeros make the 16 bytes of a
    // label.
    return {(L"06.0e.2b.34.04.01.01." + version + L'.' + item + L".00.00.00.00.00").c_str(),
        Types::DOTTED_HEXADECIMAL_REPRESENTATION};
}

std::vector<std::wstring> namesOf(ULTranslator const& translator, Types::UniversalLabel const& label)
{
    std::vector<std::wstring> names;
    for (auto const* const translation : translator.findAll(label))
        names.push_back(translation->referenceName);
    return names;
}

TEST(ULTranslator, TellsWhenMemoryRunsOut)
{
    // Builds everything anew in each run, so that no run profits from what another one loaded. The
    // one failure expected is BadAlloc; a ParseError, which load gives for bad input, would hide
    // the real cause.
    auto const loadRegister = [] {
        ULTranslator translator;
        load(translator, worksheet(REGISTER));
    };
    EXPECT_THAT(failuresWithScarceMemory(loadRegister), ElementsAre(L"BadAlloc"));
}

TEST(ULTranslator, NamesALabelFromTheRootOfTheRegisterOn)
{
    ULTranslator translator;
    load(translator, worksheet(REGISTER));
    // Version 12 stands in the row with the malformed label, which thus still counts. The 99 in
    // the row of type Other does not.
    EXPECT_EQ(translator.documentVersion(), 12);

    auto const pattern = label(L"05", L"0d.01.02");
    // The deprecated parent, Old, does not appear in the path of a label that has a leaf.
    EXPECT_THAT(namesOf(translator, pattern), ElementsAre(L"Labels", L"Organisations", L"Pattern"));
    auto const* const leaf = translator.findLeaf(pattern);
    ASSERT_TRUE(leaf);
    EXPECT_EQ(leaf->type, ULTranslator::ULTranslation::Leaf);
    // Joins three fields to check them at once: "A pattern", "ST 1" and "5".
    EXPECT_EQ(leaf->description + leaf->standards + leaf->version, L"A patternST 15");

    auto const otherVersion = label(L"06", L"0d.01.02");
    // The register has a second leaf for this item, with version 06, but the first one stays and
    // the second is not found. The path then ends at the deprecated parent.
    EXPECT_THAT(namesOf(translator, otherVersion), ElementsAre(L"Labels", L"Organisations", L"Old"));
    EXPECT_FALSE(translator.findLeaf(otherVersion));
    // Nothing below the root covers item 0e, so the root alone is left.
    EXPECT_THAT(namesOf(translator, label(L"01", L"0e.01.02")), ElementsAre(L"Labels"));
    EXPECT_THAT(namesOf(ULTranslator(), pattern), IsEmpty());
}

TEST(ULTranslator, ReadsSpreadsheetsOfOtherLayouts)
{
    std::vector<Row> rows = REGISTER;
    rows.insert(rows.begin() + 2, Row());
    for (Row& row : rows) {
        // Rows need their full width before they are turned round. The root has five cells, so
        // without this its type would land in column 5 and not in column 7.
        row.resize(7);
        std::reverse(row.begin(), row.end());
    }
    ULTranslator translator;
    translator.typeColumnIndex(7);
    translator.registryDesignatorColumnIndex(6);
    translator.itemDesignatorColumnIndex(5);
    translator.versionColumnIndex(4);
    translator.referenceNameColumnIndex(3);
    translator.descriptionColumnIndex(2);
    translator.standardsColumnIndex(1);
    translator.rootNodeLine(5);
    // Worksheets count from 1 too; the first one is empty and must be passed over.
    translator.labelsDictionaryWorksheetIndex(2);
    load(translator, worksheet({}) + worksheet(rows));
    EXPECT_EQ(translator.findLeaf(label(L"05", L"0d.01.02"))->description, L"A pattern");
}

TEST(ULTranslator, RefusesWhatIsNoRegister)
{
    // Row and column count from 0 here, unlike in the settings of the translator, and the cell has
    // to exist in REGISTER.
    auto const changed = [](std::size_t row, std::size_t column, std::string const& text) {
        std::vector<Row> rows = REGISTER;
        rows[row][column] = text;
        return worksheet(rows);
    };
    // Breaks one step of the loading per case: finding the worksheet, its first row, the marks of
    // the columns, the root and its item, and the XML itself. Column 45 in the last case comes
    // from 31 characters for the opening tag of the workbook, 11 for that of the worksheet and 2
    // that begin the end tag, whose name does not match.
    struct {
        std::string worksheets;
        std::wstring failure;
    } const cases[] = {
        {"", L"worksheetNode != 0: Unable to find Labels Dictionary worksheet of given document at given position."},
        {worksheet({{}}), L"firstRowNode != 0: Unable to read the first row from the Labels Dictionary worksheet."},
        {changed(1, 0, "Normative"),
            L"expectedValue == nodeString.c_str (): Value for typeColumnIndex at first row is not 'Nrm'."},
        {changed(1, 6, ""),
            L"expectedValue == nodeString.c_str (): Value for standardsColumnIndex at first row is not 'Normative'."},
        {worksheet({{}, REGISTER[1], {}}), L"rootElementRowNode != 0: Unable to read the root element row from the "
                                           L"Labels Dictionary worksheet."},
        {changed(3, 2, "0d.00.00.00.00.00.00.00"),
            L"expectedValue == nodeString.c_str (): Value for itemDesignatorColumnIndex at rootNodeLine is not "
            L"'00.00.00.00.00.00.00.00'."},
        {"<Worksheet>", L"column 45"},
    };
    for (auto const& each : cases) {
        ULTranslator translator;
        std::wstring const failure = failureOf([&] { load(translator, each.worksheets); });
        // Compares the start and the end of the message and leaves open what stands between them.
        EXPECT_TRUE(
            failure.starts_with(L"ParseError: BaseException caught!\nException") && failure.ends_with(each.failure))
            << testing::PrintToString(failure);
    }
    // A file that cannot be opened is told apart from one that cannot be parsed.
    EXPECT_EQ(exceptionOf([] { TranslatorSingleton::instance().load(L"none.xml"); }), L"IOError");
}

} // namespace
