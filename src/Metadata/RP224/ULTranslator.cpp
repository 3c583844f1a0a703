/*
 * Loads a register of labels from a workbook in XML and looks labels up in it. load checks that
 * the worksheet has the expected layout and then passes each row to add, which stores the usable
 * ones. The entries are keyed by the label with its version byte set to zero, so both lookups find
 * a label whatever its version and compare the full label where the version matters. findAll gives
 * the path from the widest node down to the label, findLeaf only an exact leaf.
 */
#include <Quorvel/Metadata/RP224/ULTranslator.h>

#include <Quorvel/Metadata/RP224/TranslatorSingleton.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/XMLUtils/Parser.h>
#include <Quorvel/XMLUtils/Query.h>
#include <Quorvel/XMLUtils/XmlPal.h>

#include <algorithm>
#include <optional>
#include <sstream>

namespace Quorvel::Metadata::RP224 {

namespace {

constexpr std::size_t DESIGNATOR_LENGTH = 23; // of 8 bytes as "06.0e.2b.34.04.01.01.01"

using Nodes = std::vector<xercesc::DOMNode*>;

/// Null when there is no such node. The position counts from 1.
xercesc::DOMNode const* at(Nodes const& nodes, int position)
{
    return position > 0 && static_cast<std::size_t>(position) <= nodes.size() ? nodes[position - 1] : nullptr;
}

// The worksheet index counts from 1. The returned pointers lead into the document, so they are
// good only while it exists.
Nodes rowsOf(xercesc::DOMDocument const& document, int worksheetIndex)
{
    Nodes const worksheets = XMLUtils::all(document, u"/*:Workbook/*:Worksheet");
    auto const* const worksheet = at(worksheets, worksheetIndex);
    QUORVEL_ENFORCE(ParseError, worksheet, "worksheetNode != 0",
        "Unable to find Labels Dictionary worksheet of given document at given position.");
    return XMLUtils::all(*worksheet, u"./*:Table/*:Row");
}

// Columns are positions among the cell elements of the row, from 1. A cell that isn't there gives
// an empty text, so short rows need no special care.
template <std::size_t N>
std::array<std::wstring, N> textsOf(xercesc::DOMNode const& row, std::array<int, N> const& columns)
{
    Nodes const cells = XMLUtils::all(row, u"./*:Cell");
    std::array<std::wstring, N> texts;
    std::transform(columns.begin(), columns.end(), texts.begin(), [&](int column) {
        auto const* const cell = at(cells, column);
        return cell ? XMLUtils::firstText(*cell, u"./*:Data/text()") : std::wstring();
    });
    return texts;
}

/// The second row tells which columns are normative; only a register has these words there, in the order of Column.
template <std::size_t N>
void checkFlags(Nodes const& rows, std::array<int, N> const& columns)
{
    // The entries must keep the order of the columns array, since both are read with the same
    // index. A smaller N doesn't compile, as there would be too many entries.
    static constexpr struct {
        wchar_t const* flag;
        char const* message;
    } EXPECTED[N] = {
        {L"Nrm", "Value for typeColumnIndex at first row is not 'Nrm'."},
        {L"Normative", "Value for registryDesignatorColumnIndex at first row is not 'Normative'."},
        {L"Normative", "Value for itemDesignatorColumnIndex at first row is not 'Normative'."},
        {L"Nrm", "Value for versionColumnIndex at first row is not 'Nrm'."},
        {L"Normative", "Value for referenceNameColumnIndex at first row is not 'Normative'."},
        {L"Normative", "Value for descriptionColumnIndex at first row is not 'Normative'."},
        {L"Normative", "Value for standardsColumnIndex at first row is not 'Normative'."},
    };
    auto const* const row = at(rows, 2);
    QUORVEL_ENFORCE(
        ParseError, row, "firstRowNode != 0", "Unable to read the first row from the Labels Dictionary worksheet.");
    auto const flags = textsOf(*row, columns);
    for (std::size_t i = 0; i < N; ++i)
        QUORVEL_ENFORCE(
            ParseError, flags[i] == EXPECTED[i].flag, "expectedValue == nodeString.c_str ()", EXPECTED[i].message);
}

std::optional<ULTranslator::ULTranslation::Type> typeOf(std::wstring const& text)
{
    if (text == L"Leaf")
        return ULTranslator::ULTranslation::Leaf;
    if (text == L"Node")
        return ULTranslator::ULTranslation::Node;
    if (text == L"Depr")
        return ULTranslator::ULTranslation::Deprecated;
    // Heading rows and empty rows end up here too, and add then leaves them out.
    return std::nullopt;
}

// Text that doesn't start with a number gives 0, as a failed extraction stores zero. "12" gives
// 12.
int numberOf(std::wstring const& text)
{
    int number = 0;
    std::wistringstream(text) >> number;
    return number;
}

/// The first bytes of the label without its version byte, followed by zeros.
Types::UniversalLabel startOf(Types::UniversalLabel const& label, int length)
{
    // The length may be 16 at most. With 10, bytes 0 to 6, 8 and 9 are kept, while byte 7 and
    // bytes 10 to 15 are zero.
    std::uint8_t bytes[16] = {};
    std::copy_n(label.rawBuffer(), length, bytes);
    bytes[7] = 0;
    return Types::UniversalLabel(bytes);
}

} // namespace

void ULTranslator::load(wchar_t const* path)
{
    try {
        XMLUtils::translateErrors([&] {
            // Declared before the rows, so it outlives the pointers into the document.
            auto const parser = XMLUtils::makeParser();
            Nodes const rows = rowsOf(XMLUtils::loadDocument(path, *parser), worksheet_);
            checkFlags(rows, columns_);
            auto const* const root = at(rows, rootNodeLine_);
            QUORVEL_ENFORCE(ParseError, root, "rootElementRowNode != 0",
                "Unable to read the root element row from the Labels Dictionary worksheet.");
            // A wrong worksheet or column setting shows here, before any row has been added.
            QUORVEL_ENFORCE(ParseError, textsOf(*root, columns_)[ITEM_DESIGNATOR] == L"00.00.00.00.00.00.00.00",
                "expectedValue == nodeString.c_str ()",
                "Value for itemDesignatorColumnIndex at rootNodeLine is not '00.00.00.00.00.00.00.00'.");

            for (auto const* const row : rows)
                add(textsOf(*row, columns_));
        });
    } catch (Exceptions::IOError const&) {
        throw;
    } catch (Exceptions::BadAlloc const&) {
        throw;
    } catch (Exceptions::BaseException const& exception) {
        QUORVEL_THROW(ParseError, std::wstring(L"BaseException caught!\n") + exception.what());
    }
}

void ULTranslator::add(Row const& row)
{
    auto const type = typeOf(row[TYPE]);
    if (!type)
        return;
    // Done before the designators are looked at, so a row with unusable designators still counts
    // for the version of the document.
    documentVersion_ = std::max(documentVersion_, numberOf(row[VERSION]));
    auto const& first = row[REGISTRY_DESIGNATOR];
    auto const& second = row[ITEM_DESIGNATOR];
    if (first.size() != DESIGNATOR_LENGTH || second.size() != DESIGNATOR_LENGTH)
        return;
    // Two texts of 23 characters and a dot between them make 47 characters, which is 16 bytes in
    // dotted form.
    Types::UniversalLabel const label((first + L'.' + second).c_str(), Types::DOTTED_HEXADECIMAL_REPRESENTATION);
    ULTranslation const translation{
        *type, row[VERSION], first, second, row[REFERENCE_NAME], row[DESCRIPTION], row[STANDARDS]};
    // The first row wins when two have labels that differ only in the version byte; try_emplace
    // leaves an existing entry alone.
    entries_.try_emplace(startOf(label, label.size()), Entry{label, translation});
}

// Tries ever longer starts of the label, from 8 bytes to all. For an item designator
// 01.02.00.00.00.00.00.00, length 8 finds the root, 9 finds 01 and 10 finds 01.02; longer ones
// give the same key as 10. Lengths without an entry leave a gap in the chain and don't end it. The
// pointers lead into entries_.
std::vector<ULTranslator::ULTranslation const*> ULTranslator::findAll(Types::UniversalLabel const& label) const
{
    std::vector<ULTranslation const*> chain;
    for (int length = 8; length <= label.size(); ++length) {
        auto const found = entries_.find(startOf(label, length));
        if (found == entries_.end())
            continue;
        auto const& [entryLabel, translation] = found->second;
        if (!chain.empty()) {
            // Below the first entry, a leaf belongs in the chain only if it is the label itself,
            // version byte included.
            if (translation.type == ULTranslation::Leaf && entryLabel != label)
                continue;
            if (translation.itemDesignator == chain.back()->itemDesignator) // found before, as its last bytes are zero
                continue;
            // Only a node can have something below it, so a leaf or deprecated entry gives way to
            // the longer match.
            if (chain.back()->type != ULTranslation::Node)
                chain.pop_back();
        }
        chain.push_back(&translation);
    }
    return chain;
}

ULTranslator::ULTranslation const* ULTranslator::findLeaf(Types::UniversalLabel const& label) const
{
    // The key leaves out the version byte, so the stored label is compared as well before the
    // entry counts as a match.
    auto const found = entries_.find(startOf(label, label.size()));
    bool const isLeaf = found != entries_.end() && found->second.label == label &&
                        found->second.translation.type == ULTranslation::Leaf;
    return isLeaf ? &found->second.translation : nullptr;
}

ULTranslator& TranslatorSingleton::instance()
{
    // Made at the first call and never destroyed, so it can still be used while other static
    // objects are being destroyed.
    static ULTranslator& translator = *new ULTranslator;
    return translator;
}

} // namespace Quorvel::Metadata::RP224
