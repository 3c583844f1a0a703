/*
 * Builds small partitions in memory, takes them through the library's XML exporters and importer,
 * and turns the results into text that tests can compare. The builders work together: addSet()
 * creates a set, put() loads raw bytes into a property, and refer() links sets by their
 * InstanceUIDs. For comparison, xpath() asks xmllint about a document, and listing() walks a whole
 * partition with a Lister. A Lister keeps its numbering and its text as state, so it serves for a
 * single listing.
 */
#include "Fixtures.h"

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/Metadata/ForEachValue.h>
#include <Quorvel/Metadata/MetadataKeys.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Types/Strings.h>
#include <Quorvel/Utils/Dotted.h>
#include <Quorvel/Utils/Text.h>
#include <Quorvel/XML/RegXMLSerializer.h>
#include <Quorvel/XML2Partition/XML2Partition.h>
#include <Quorvel/XMLBuilder/Partition2XML.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <regex>

namespace Quorvel::Tests {

namespace {

std::string dotted(auto const& identifier) { return Utils::wstringToString(Utils::dotted(identifier)); }

/// Numbers the sets in the order in which references lead to them.
class Lister {
public:
    explicit Lister(PartitionMetadata const& metadata) : metadata_(metadata) {}

    std::string listAll()
    {
        // Starting at the Preface gives it number 0 and numbers what it leads to in a repeatable
        // order. A partition without a Preface makes at(0) throw.
        listFrom(*metadata_.find(Metadata::MetadataKeys::preface()).at(0));
        // Picks up the sets that no reference from the Preface reaches. For a set already listed,
        // listFrom() finds its number and adds nothing.
        for (auto const& [key, set] : metadata_)
            listFrom(*set);
        // Dark sets are not walked for references but printed as the bytes they are written with.
        for (auto dark = metadata_.darkBegin(); dark != metadata_.darkEnd(); ++dark)
            text_ += "dark " + testing::PrintToString(written(**dark)) + "\n";
        return text_;
    }

private:
    // A new set gets the current size of sets_ as its number and is then appended, so a number is
    // also the index of its set in sets_.
    std::size_t numberOf(MetadataSet const& set)
    {
        if (numbers_.try_emplace(&set, sets_.size()).second)
            sets_.push_back(&set);
        return numbers_.at(&set);
    }

    void listFrom(MetadataSet const& first)
    {
        // The vector grows while the loop runs, because describe() numbers the targets it meets.
        // Hence the loop uses an index, which stays valid when the vector reallocates. If set 0
        // refers to two new sets, they become 1 and 2, and new targets of set 1 follow from 3.
        // Circular references end the walk normally, since a set is numbered once.
        for (numberOf(first); listed_ < sets_.size(); ++listed_) {
            text_ += "set " + std::to_string(listed_) + " " + dotted(sets_[listed_]->key()) + "\n";
            forEachValue(*sets_[listed_], true, [&](Metadata::Element const& element) { list(element); });
        }
    }

    // Builds the values first, so that an empty collection, which yields no text, gets no line.
    // The InstanceUID is passed over too, as it may change in a round trip. Elements without a
    // meta element are dark and have to be ruled out before the label is compared.
    void list(Metadata::Element const& element)
    {
        std::string values;
        if (auto const* const items = dynamic_cast<Types::Collection const*>(element.value()))
            for (std::uint32_t i = 0; i < items->size(); ++i)
                values += describe(items->at(i));
        else if (!element.metaElement() || !(element.metaElement()->universalLabel() == instanceUID_))
            values = describe(dynamic_cast<Types::SimpleDataType const&>(*element.value()));
        if (!values.empty())
            text_ += "  " + nameOf(element) + values + "\n";
    }

    std::string nameOf(Metadata::Element const& element) const
    {
        if (element.metaElement())
            return dotted(element.metaElement()->universalLabel());
        // A dark element is named by the label its local tag resolves to, if there is one, because
        // tags can be assigned differently in another partition. The bare tag is the fallback.
        auto const& tag = dynamic_cast<MetaMetadata::UnknownAttribute const&>(*element.metaAttribute()).localTag();
        Types::UniversalLabel const* const label = metadata_.partitionDictionary()->resolve(tag, false).label;
        return "dark " + (label ? dotted(*label) : dotted(tag));
    }

    std::string describe(Types::SimpleDataType const& value)
    {
        if (auto const* const reference = dynamic_cast<Types::Reference const*>(&value)) {
            // Calling numberOf() here is what queues the target for listFrom(). A reference
            // without a target is printed as "nothing", which tests can search for.
            MetadataSet const* const target = metadata_.findFirst(instanceUID_, reference->uuid());
            return target ? " -> " + std::to_string(numberOf(*target)) : " -> nothing";
        }
        Bytes bytes = written(value);
        // Drops the zeros that pad a text, so that 00 41 00 00 is listed like 00 41.
        while (dynamic_cast<Types::UTF16String const*>(&value) && !bytes.empty() && bytes.back() == 0)
            bytes.pop_back();
        return " " + testing::PrintToString(std::string(bytes.begin(), bytes.end()));
    }

    PartitionMetadata const& metadata_;
    Types::UniversalLabel const& instanceUID_ = Metadata::MetadataULs::instanceUID();
    std::map<MetadataSet const*, std::size_t> numbers_;
    std::vector<MetadataSet const*> sets_;
    // Sets before this index are already in text_. Those from it on have a number but still wait
    // for their lines.
    std::size_t listed_ = 0;
    std::string text_;
};

} // namespace

Bytes hex(std::string_view digits)
{
    std::string pairs(digits);
    // Blanks and dots go before the digits are paired, so "05 8000" and "05.80.00" both give 05 80
    // 00.
    std::erase_if(pairs, [](char character) { return character == ' ' || character == '.'; });
    Bytes bytes;
    for (std::size_t i = 0; i < pairs.size(); i += 2)
        bytes.push_back(static_cast<std::uint8_t>(std::stoi(pairs.substr(i, 2), nullptr, 16)));
    return bytes;
}

MetadataSet& addSet(PartitionMetadata& metadata, wchar_t const* className)
{
    // An unknown class name leads to an empty result, and at(0) throws. If several classes share
    // the name, the first is taken.
    auto const classes =
        metadata.partitionDictionary()->dictionary()->findMetaMetadataSetProperty(L"XMLTagName", className);
    return *metadata.createMetadataSet(classes.at(0)->key());
}

Metadata::Element& property(MetadataSet& set, wchar_t const* name)
{
    // Searches the elements that this set holds, and asks each one for its meta element, so the
    // set must not contain dark elements.
    for (auto const& [label, element] : set)
        if (element->metaElement()->getProperty(L"XMLTagName") == std::wstring_view(name))
            return *element;
    throw std::invalid_argument("The class has no property " + Utils::wstringToString(name));
}

Types::UniversalLabel labelOf(wchar_t const* name)
{
    return standardDictionary()->findMetaElementProperty(L"XMLTagName", name).at(0)->universalLabel();
}

void put(MetadataSet& set, wchar_t const* name, Bytes const& bytes)
{
    // The bytes are the value alone, without tag or length. For a collection they begin with the
    // item count and the item size, four bytes each.
    DataIO::BorrowedDataSource source(bytes);
    KLV::Value value(source, bytes.size());
    property(set, name).load(value);
}

void refer(Metadata::Element& reference, MetadataSet const& target)
{
    auto const* const list = dynamic_cast<MetaMetadata::MetaCollectionElement const*>(reference.metaElement());
    std::unique_ptr<Types::Reference> value = std::make_unique<Types::StrongReference>(*target.instanceUID());
    // The declared type decides between strong and weak: for a list that of its items, for a
    // single reference that of the property itself.
    if ((list ? list->dataSubType() : reference.metaElement()->dataType()) == Types::Identifiers::WeakReference)
        value = std::make_unique<Types::WeakReference>(*target.instanceUID());
    if (list)
        dynamic_cast<Metadata::CollectionReferenceElement&>(reference).appendUnverifiedReference(std::move(value));
    else
        dynamic_cast<Metadata::ReferenceElement&>(reference).setUnverifiedReference(std::move(value));
}

MetadataSet& addChain(PartitionMetadata& metadata, int length, int timesListed)
{
    Types::UniversalLabel const components = labelOf(L"ComponentObjects");
    MetadataSet& first = addSet(metadata, L"Sequence");
    // The first set counts towards the length, so length 1 gives a lone Sequence without
    // references. With length 3 and timesListed 2, the second set is listed twice by the first and
    // the third twice by the second, so 4 paths lead to the last one. The paths multiply with each
    // level, while the number of sets stays at length.
    for (MetadataSet* last = &first; --length > 0;) {
        MetadataSet* const next = metadata.createMetadataSet(first.key());
        for (int i = 0; i < timesListed; ++i)
            refer(*last->find(components), *next);
        last = next;
    }
    return first;
}

std::string exported(PartitionMetadata& metadata, bool nested, bool structuralOnly)
{
    std::u16string buffer;
    XMLBuilder::partition2XML(&metadata, nested, structuralOnly, XMLUtils::EncodingType::UTF8, buffer);
    // The UTF-8 bytes lie packed in the 16-bit units of the buffer, so they are read as char up to
    // the terminating zero.
    return reinterpret_cast<char const*>(buffer.c_str());
}

Partition imported(std::string const& xml, SharedDictionary const& dictionary)
{
    Partition metadata = emptyPartition(dictionary);
    XML2Partition::getPartitionMetadataFromBuffer(
        reinterpret_cast<unsigned char const*>(xml.data()), static_cast<unsigned int>(xml.size()), metadata.get());
    return metadata;
}

std::string regXML(PartitionMetadata const& metadata, MetadataSet const* root)
{
    XML::RegXMLSerializer serializer;
    serializer.setRootMetadataSet(root);
    auto const slice = serializer.serialize(metadata);
    return {slice->data(), slice->data() + slice->size()};
}

std::string document(std::string const& elements)
{
    // The default namespace is that of the elements, so names without a prefix fall into it,
    // classes such as Filler included. Attributes without a prefix have no namespace.
    return "<root xmlns:s377mGroups='urn:SMPTE:Groups:MXF' xmlns:s377mTypes='urn:SMPTE:Types:MXF' "
           "xmlns:rp210Elements='urn:SMPTE:Elements:MXF' xmlns='urn:SMPTE:Elements:MXF'>" +
           elements + "</root>";
}

// Matches white space that starts with a line break right after a tag, so blanks within one line
// stay.
std::string compact(std::string const& xml) { return std::regex_replace(xml, std::regex(">\n\\s*<"), "><"); }

std::string xpath(std::string const& xml, std::string const& expression)
{
    TemporaryFolder const folder;
    writeString(folder / L"document.xml", xml);
    std::string const whole = std::regex_replace(expression, std::regex("%(\\w+)"), "*[local-name()='$1']");
    std::string found = outputOf("xmllint --xpath \"" + whole + "\" " + shellWord(folder / L"document.xml"));
    if (found.ends_with('\n'))
        found.pop_back();
    return found;
}

std::string listing(PartitionMetadata const& metadata) { return Lister(metadata).listAll(); }

} // namespace Quorvel::Tests
