// Writes the dictionary that two schemas describe in its binary form, and once more with the table for RegXML applied:
// compile PROPERTIES SETS REGXML_TABLE BINARY REGXML_BINARY

#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/MetaMetadata/Loading/BinaryWriter.h>
#include <Quorvel/MetaMetadata/Loading/XSDDictionaryLoader2.h>
#include <Quorvel/Templates/Enforcement.h>
#include <Quorvel/Utils/Text.h>

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <sstream>

using namespace Quorvel;
using namespace Quorvel::MetaMetadata;

namespace {

constexpr auto DOTTED = Types::DOTTED_HEXADECIMAL_REPRESENTATION;

/// The words of one line of the table. The first one tells the kind of the line.
class Line {
public:
    explicit Line(std::string const& text)
    {
        // Words are split at white space of any length, so no prefix, URI or name in the table can
        // hold a space.
        std::wistringstream words(Utils::stringToWstring(text));
        words_.assign(std::istream_iterator<std::wstring, wchar_t>(words), {});
    }

    // Only a `#` that begins the first word makes a comment; further on it belongs to a word.
    bool isBlankOrComment() const { return words_.empty() || words_.front().starts_with(L'#'); }
    bool has(std::size_t index) const { return index < words_.size(); }

    std::wstring const& operator[](std::size_t index) const
    {
        // `RegXMLTable::apply` catches this and adds the path and the number of the line.
        if (!has(index))
            QUORVEL_THROW(InvalidFormat, "A word is missing.");
        return words_[index];
    }

    /// Tells whether one of the nodes that a line of a namespace lists stands behind the first 8 bytes of the label.
    bool covers(std::wstring_view dottedLabel) const
    {
        // The words before it are the kind, the prefix and the URI.
        constexpr std::size_t FIRST_NODE = 3;
        // The 24 characters are cut off without a look at them, so the labels of properties and of
        // classes can differ there.
        dottedLabel.remove_prefix(std::wstring_view(L"06.0e.2b.34.01.01.01.01.").size());
        return has(FIRST_NODE) && std::any_of(words_.begin() + FIRST_NODE, words_.end(),
                                      [&](std::wstring const& node) { return dottedLabel.starts_with(node); });
    }

private:
    std::vector<std::wstring> words_;
};

struct Namespace {
    std::wstring prefix;
    std::wstring uri;

    void giveTo(PropertyMap& entry) const
    {
        entry.addProperty(L"XMLDefaultPrefix", prefix.c_str());
        entry.addProperty(L"XMLNamespaceURI", uri.c_str());
    }
};

/// Applies the lines of regxml.txt, whose head describes them, to a dictionary.
class RegXMLTable {
public:
    // The dictionary must be loaded by now, as both maps are filled here. The properties are
    // reached through pointers, so a change to one shows in the dictionary at once, while changed
    // classes wait for the end of `apply`.
    explicit RegXMLTable(Dictionary& dictionary)
        : dictionary_(dictionary),
          properties_(dictionary.metaElementBegin(), dictionary.metaElementEnd()),
          classes_(dictionary.metaMetadataSetBegin(), dictionary.metaMetadataSetEnd())
    {
    }

    void apply(char const* path)
    {
        std::ifstream file(path);
        if (!file)
            QUORVEL_THROW(IOError, Utils::stringToWstring(path) + L" cannot be read.");
        // Blank lines and comments count too, so the number in a message is the one an editor
        // shows.
        int number = 1;
        for (std::string text; std::getline(file, text); ++number) {
            try {
                apply(Line(text));
            } catch (Exceptions::BaseException const& failure) {
                // Whatever a line does wrong ends the run as InvalidFormat, with the place in
                // front, as in `regxml.txt:3: ...`.
                QUORVEL_THROW(InvalidFormat,
                    Utils::stringToWstring(path) + L":" + std::to_wstring(number) + L": " + failure.message());
            }
        }
        // Classes and new types reach the dictionary only when every line has been applied, so a
        // bad line leaves both out.
        for (auto const& [key, setClass] : classes_)
            dictionary_.add(key, setClass);
        for (auto const& [name, type] : types_)
            dictionary_.add(type.key(), type);
    }

private:
    void apply(Line const& line)
    {
        if (line.isBlankOrComment())
            return;
        // The order of the lines matters. A `types` line sets the namespace for the `type` lines
        // after it, a `value` belongs to the latest `type`, and a type must stand before the lines
        // that name it.
        if (line[0] == L"properties")
            giveNamespaceToProperties(line);
        else if (line[0] == L"classes")
            giveNamespaceToClasses(line);
        else if (line[0] == L"types")
            typeNamespace_ = {line[1], line[2]};
        else if (line[0] == L"type")
            addType(line);
        else if (line[0] == L"value")
            addEnumerationValue(line);
        else if (line[0] == L"property")
            describeProperty(line);
        else if (line[0] == L"unique")
            markUniqueIdentifier(line);
        else
            QUORVEL_THROW(InvalidFormat, L"No line begins with " + line[0]);
    }

    // properties PREFIX URI NODE...
    void giveNamespaceToProperties(Line const& line)
    {
        for (auto const& [label, property] : properties_)
            if (line.covers(label.toString(DOTTED)))
                Namespace{line[1], line[2]}.giveTo(*property);
    }

    // classes PREFIX URI NODE...
    void giveNamespaceToClasses(Line const& line)
    {
        for (auto& [key, setClass] : classes_)
            if (line.covers(key.toString(DOTTED)))
                Namespace{line[1], line[2]}.giveTo(setClass);
    }

    // type LABEL NAME [ITEM]
    void addType(Line const& line)
    {
        auto const [entry, isNew] = types_.try_emplace(line[2], KLV::Key(line[1].c_str(), DOTTED));
        if (!isNew)
            QUORVEL_THROW(InvalidFormat, L"There is already a type " + line[2]);
        // The pointer stays valid while more types are added, because a `std::map` does not move
        // its entries. Another container could break the `value` lines.
        lastType_ = &entry->second;
        typeNamespace_.giveTo(*lastType_);
        lastType_->addProperty(L"XMLTagName", line[2].c_str());
        lastType_->addProperty(L"name", line[2].c_str());
        // An item is stored by the label of its type, not by its name.
        if (line.has(3))
            lastType_->addProperty(L"BaseType", labelOfType(line[3]).c_str());
    }

    // value NUMBER NAME
    void addEnumerationValue(Line const& line)
    {
        if (!lastType_)
            QUORVEL_THROW(InvalidFormat, "No type stands before the value.");
        // This stays empty for the first value of a type.
        wchar_t const* facets = L"";
        lastType_->getOptionalProperty(L"EnumFacets", facets);
        // Every value adds its two words to the text so far, each behind a comma: `value 1 Red`
        // and `value 2 Blue` give `,1,Red,2,Blue`.
        lastType_->addProperty(L"EnumFacets", (facets + (L"," + line[1] + L"," + line[2])).c_str());
    }

    // property LABEL NAME [TYPE]
    void describeProperty(Line const& line)
    {
        MetaElement& described = property(line[1]);
        described.addProperty(L"XMLTagName", line[2].c_str());
        if (line.has(3))
            described.addProperty(L"Type", labelOfType(line[3]).c_str());
    }

    // unique LABEL NAME
    void markUniqueIdentifier(Line const& line)
    {
        // The lookup also makes sure that the dictionary knows the label. Every class that has the
        // property is then marked, not just the first.
        Types::UniversalLabel const& label = property(line[1]).universalLabel();
        for (auto& [key, setClass] : classes_)
            if (setClass.findMetaAttribute(label))
                setClass.addProperty(L"UniqueID", line[1].c_str());
    }

    // The map is constant but what it points to is not, so callers can change the dictionary's own
    // property through the result.
    MetaElement& property(std::wstring const& label) const
    {
        auto const found = properties_.find(Types::UniversalLabel(label.c_str(), DOTTED));
        if (found == properties_.end())
            QUORVEL_THROW(NotFound, L"There is no property " + label);
        return *found->second;
    }

    std::wstring labelOfType(std::wstring const& name) const
    {
        // Only types from the table are found here, and only those whose line has been read.
        auto const found = types_.find(name);
        if (found == types_.end())
            QUORVEL_THROW(NotFound, L"There is no type " + name);
        return found->second.key().toString(DOTTED);
    }

    Dictionary& dictionary_;
    Dictionary::MetaElements const properties_;
    Dictionary::MetaMetadataSets classes_; // These are copies, which replace the dictionary's own in the end.
    // The key is the type's name in the table.
    std::map<std::wstring, MetaMetadataSet> types_;
    Namespace typeNamespace_;
    // Null until the first `type` line.
    MetaMetadataSet* lastType_ = nullptr;
};

} // namespace

int main(int argc, char* argv[])
{
    // The program's own name is counted as well. A wrong call returns 2, a failure while working
    // 1.
    if (argc != 6) {
        std::fprintf(stderr, "usage: %s PROPERTIES SETS REGXML_TABLE BINARY REGXML_BINARY\n", argv[0]);
        return 2;
    }
    try {
        Dictionary dictionary;
        Loading::XSDDictionaryLoader2 loader;
        loader.loadDictionary(Utils::stringToWstring(argv[1]).c_str(), dictionary);
        loader.loadScheme(Utils::stringToWstring(argv[2]).c_str(), dictionary);
        // This has to come before the table, which changes the same dictionary. If the table
        // fails, this first file is already written and the second is not.
        Loading::BinaryWriter().write(Utils::stringToWstring(argv[4]).c_str(), dictionary);
        RegXMLTable(dictionary).apply(argv[3]);
        Loading::BinaryWriter().write(Utils::stringToWstring(argv[5]).c_str(), dictionary);
    } catch (Exceptions::BaseException const& failure) {
        std::fprintf(stderr, "%s\n", Utils::wstringToString(failure.what()).c_str());
        return 1;
    }
}
