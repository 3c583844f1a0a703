/*
 * Checks the XML form of single values, one type at a time. dictionaryWith builds a tiny
 * dictionary whose Preface has one property V of the wanted type, holding fills it from bytes, and
 * formIn or wireBytesIn reduces the result to a short string or back to bytes. The table FORMS
 * drives the export to both XML forms and the import from the library's own form. The later tests
 * skip the export and import hand-written content, some of it odd but accepted, some refused, and
 * end with values that RegXML cannot name.
 */
#include "Fixtures.h"

#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/Metadata/MetadataKeys.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Utils/Text.h>
#include <Support/Essence.h>

#include <regex>

namespace Quorvel::Tests {
namespace {

using namespace MetaMetadata;
namespace Type = Types::Identifiers;
using testing::EndsWith;
using testing::StartsWith;

constexpr wchar_t PLAIN_URI[] = L"urn:SMPTE:Elements:MXF";
// The namespace of the definitions selects the vocabulary: with this one identifiers become URNs
// and the parts of a compound value move to a namespace for types.
constexpr wchar_t ST434_URI[] = L"http://www.smpte-ra.org/schemas/434/2014/elements/335/2012";
constexpr wchar_t AUID_TYPE[] = L"06.0e.2b.34.01.04.01.01.01.03.01.00.00.00.00.00";

// The constructor is implicit, so a table row can give a bare type or, for an array or batch, a
// pair in braces. The item type is used for those two alone.
struct Kind {
    Kind(Type::Identifier type, Type::Identifier itemType = Type::Unknown) : type(type), itemType(itemType) {}

    Type::Identifier type;
    Type::Identifier itemType;
};

// The prefix p is fixed because formIn searches for the element p:V.
void giveName(PropertyMap& entry, wchar_t const* tag, wchar_t const* uri)
{
    entry.addProperty(L"XMLTagName", tag);
    entry.addProperty(L"XMLDefaultPrefix", L"p");
    entry.addProperty(L"XMLNamespaceURI", uri);
}

/// Returns a dictionary for both forms whose Preface has the property "V" of that kind. Its only type definition,
/// "Item", serves as the type of V and of its items. A collection has at least one item.
SharedDictionary dictionaryWith(Kind kind, wchar_t const* uri = PLAIN_URI)
{
    SharedDictionary dictionary(new Dictionary);
    MetaMetadataSet type(KLV::Key(AUID_TYPE, Types::DOTTED_HEXADECIMAL_REPRESENTATION));
    giveName(type, L"Item", uri);
    // The type names itself as its BaseType, so a lookup of the item type ends at this same
    // definition and one definition is enough.
    type.addProperty(L"BaseType", AUID_TYPE);
    dictionary->add(type.key(), type);

    MetaMetadataSet preface(Metadata::MetadataKeys::preface());
    giveName(preface, L"Preface", uri);
    // Takes the definition by value, so the names go to a copy, and decltype keeps its class when
    // it is stored. It has to be stored before the attribute is built, which refers to the element
    // found in the dictionary.
    auto const declare = [&](auto definition, wchar_t const* tag) {
        giveName(definition, tag, uri);
        definition.addProperty(L"Type", AUID_TYPE);
        Types::UniversalLabel const& label = definition.universalLabel();
        dictionary->add(label, std::make_unique<decltype(definition)>(definition));
        Templates::SharedPtr<MetaAttribute> const attribute(new MetaAttribute(
            *dictionary->findMetaElement(label), AttributeRequiredStatus::OPTIONAL, nullptr, nullptr));
        attribute->addProperty(L"SchemaIndex", L"0");
        preface.addMetaAttribute(attribute);
    };
    declare(MetaSimpleElement(Metadata::MetadataULs::instanceUID(), Type::UUID), L"ID");
    // V borrows the label of URL whatever its type is. A collection also gets its bounds here, and
    // the lower one of 1 makes an empty collection fail on import.
    if (kind.type == Type::Array || kind.type == Type::Batch)
        declare(MetaCollection(labelOf(L"URL"), {1, 9}, kind.type, kind.itemType), L"V");
    else
        declare(MetaSimpleElement(labelOf(L"URL"), kind.type), L"V");
    // The Preface is added last, when declare has given it both attributes.
    dictionary->add(preface.key(), preface);
    return dictionary;
}

Partition holding(Kind kind, std::string const& wire, wchar_t const* uri = PLAIN_URI)
{
    Partition metadata = emptyPartition(dictionaryWith(kind, uri));
    put(addSet(*metadata, L"Preface"), L"V", hex(wire));
    return metadata;
}

/// Returns the attributes, a bar and the content of the element V. Its children lose their prefixes and closing tags.
std::string formIn(std::string const& xml)
{
    std::smatch match;
    // The match holds iterators into this string, so the string needs a name and must live as long
    // as the match.
    std::string const text = compact(xml);
    // Group 1 takes the attributes and group 3 the content. For an empty element such as <p:V/>
    // group 3 takes no part and reads as an empty string.
    if (!std::regex_search(text, match, std::regex("<p:V ?([^>]*?)(/>|>([^]*)</p:V>)")))
        return "no element";
    std::string const attributes = match[1].length() > 0 ? match.str(1) + "|" : "";
    // A closing tag matches without group 1 and vanishes, while an opening tag keeps its bracket
    // and loses the prefix. So <p:Year>2003</p:Year> becomes <Year>2003.
    return attributes + std::regex_replace(match.str(3), std::regex("</[^>]*>|(<)\\w+:"), "$1");
}

// Looks at the first set alone, so the partition must not be empty. The result tells a property
// without a value from one whose value has no bytes.
std::optional<Bytes> wireBytesIn(PartitionMetadata const& metadata)
{
    Types::BaseType const* const value = property(*metadata.begin()->second, L"V").value();
    return value ? std::optional(written(*value)) : std::nullopt;
}

// The URNs below hold the same sixteen bytes in the same order and differ in their grouping. UMID
// and the table FORMS are built from the earlier strings, and variables in one file are
// initialised in order, so these must stay above them.
std::string const LABEL = "06.0e.2b.34.04.01.01.01.0d.01.03.01.02.7f.01.00";
std::string const LABEL_URN = "urn:smpte:ul:060e2b34.04010101.0d010301.027f0100";
std::string const UUID_URN = "urn:uuid:060e2b34-0401-0101-0d01-0301027f0100";
std::string const UMID = LABEL + "." + LABEL;
std::string const UMID_BODY = "060e2b34.04010101.0d010301.027f0100.060e2b34.04010101.0d010301.027f0100";
// The bar is no XML. It parts attributes from content in what formIn returns and in what
// importedValue accepts.
std::string const ESCAPED = "s377mTypes:escaped=\"true\"|";
std::string const UTF8 = "s377mTypes:utf8=\"true\"|";
std::string const REG_ESCAPED = "reg:escaped=\"true\"|";

// One value in three shapes: its bytes in hexadecimal, the library's own XML and RegXML, both in
// the short notation of formIn. The label just names the row when a check fails.
struct Form {
    char const* label;
    Kind kind;
    std::string wire;
    std::string own;
    std::string regXML;
};

// The two forms often differ. The version 0102 is the number 1 * 256 + 2 = 258 in the first and
// 1.2 in RegXML. A timestamp counts units of 4 ms, so 0a is 10 there but .04 seconds in RegXML. An
// RGBA layout with one used pair is written with five components in the first form and with all
// eight in RegXML. Text after an inner zero is kept as an escape in the first form and dropped in
// RegXML.
Form const FORMS[] = {
    {"true", Type::Boolean, "01", "1", "True"},
    {"false", Type::Boolean, "00", "0", "False"},
    {"Int8", Type::Int8, "fb", "-5", "-5"},
    {"smallest Int64", Type::Int64, "8000000000000000", "-9223372036854775808", "-9223372036854775808"},
    {"largest UInt64", Type::UInt64, "ffffffffffffffff", "18446744073709551615", "18446744073709551615"},
    {"unknown length", Type::Length, "ffffffffffffffff", "-1", "-1"},
    {"version", Type::VersionType, "0102", "258", "1.2"},
    {"rational", Type::Rational, "fffffffe 00000004", "<Numerator>-2<Denominator>4", "-2/4"},
    {"time", Type::TimestampType, "07d3 01 02 03 04 05 00", "<Year>2003<Month>1<Day>2<Hour>3<Minute>4<Second>5<mSec4>0",
        "2003-01-02T03:04:05Z"},
    {"time with 40 ms", Type::TimestampType, "0000 00 00 00 00 00 0a",
        "<Year>0<Month>0<Day>0<Hour>0<Minute>0<Second>0<mSec4>10", "0000-00-00T00:00:00.04Z"},
    {"product version", Type::ProductVersionType, "0001 0002 0003 ffff 0004",
        "<Major>1<Minor>2<Patch>3<Build>65535<Release>4",
        "<Major>1<Minor>2<Tertiary>3<PatchLevel>65535<BuildType>VersionBeta"},
    {"RGBA layout of one pair", Type::RGBALayout, "5208" + times(7, "0000"),
        "<RGBAComponent><Code>82<Depth>8" + times(4, "<RGBAComponent><Code>0<Depth>0"),
        "<RGBAComponent><Code>CompRed<ComponentSize>8" + times(7, "<RGBAComponent><Code>CompNull<ComponentSize>0")},
    {"RGBA layout of eight pairs", Type::RGBALayout, times(8, "da02"), times(8, "<RGBAComponent><Code>218<Depth>2"),
        times(8, "<RGBAComponent><Code>CompColorZ<ComponentSize>2")},
    {"J2K component", Type::J2KPictureComponentType, "070102", "<J2KPictureComponent><Ssizi>7<XRSizi>1<YRSizi>2",
        "<Ssiz>7<XRSiz>1<YRSiz>2"},
    {"J2K coding style", Type::J2KCodingStyleDefault, "01 80000001 0a0b0c0d0e",
        "<J2KCodingStyleDefault><Scod>1<SGcod>2147483649<Spcod>0A0B0C0D0E", "01800000010a0b0c0d0e"},
    {"J2K quantisation", Type::J2KQuantizationDefault, "22 7f", "<J2KQuantizationDefault><Sqcd>34<SPgcd>7F", "227f"},

    {"label", Type::UL, LABEL, LABEL, LABEL_URN},
    {"UUID", Type::UUID, LABEL, LABEL, UUID_URN},
    {"AUID", Type::AUID, LABEL, LABEL, LABEL_URN},
    {"UMID", Type::UMID32, UMID, UMID, "urn:smpte:umid:" + UMID_BODY},
    {"extended UMID", Type::UMID64, UMID + UMID, UMID + "." + UMID, "urn:smpte:umid:" + UMID_BODY + "." + UMID_BODY},
    {"local tag", Type::LocalTag, "3c0a", "3c.0a", "3c.0a"},
    {"data value", Type::DataValue, "0aff00", "0AFF00", "0aff00"},
    {"empty stream", Type::DataStream, "", "", ""},
    {"unknown", Type::Unknown, "0a", "0A", ""},
    {"array", {Type::Array, Type::UInt16}, "00000002 00000002 0001 0002", "<Element>1<Element>2", "<Item>1<Item>2"},
    {"batch of bytes", {Type::Batch, Type::DataStream}, "00000001 00000003 0a0b0c", "<Element>0A0B0C", "<Item>0a0b0c"},

    {"empty text", Type::UTF16CharString, "0000", "", ""},
    {"one blank", Type::UTF16CharString, "0020 0000", " ", " "},
    {"CR LF", Type::UTF16CharString, "000d 000a 0000", "&#xD;\n", "&#xD;\n"},
    {"U+0001 and $", Type::UTF16CharString, "0001 0024 0000", ESCAPED + "$#x1;$#x24;", REG_ESCAPED + "$#x1;$#x24;"},
    {"lone surrogate", Type::UTF16CharString, "d83d 0041 0000", ESCAPED + "$#xD83D;A", REG_ESCAPED + "$#xD83D;A"},
    {"U+FFFF", Type::UTF16CharString, "ffff 0000", ESCAPED + "$#xFFFF;", REG_ESCAPED + "$#xFFFF;"},
    {"U+1F600", Type::UTF16CharString, "d83d de00 0000", "\U0001F600", "\U0001F600"},
    {"what looks like an escape", Type::UTF16CharString, "0024 0023 0078 0031 003b 0000", "$#x1;", "$#x1;"},
    {"inner zero", Type::UTF16CharString, "0041 0000 0042 0000", ESCAPED + "A$#x0;B", "A"},
    {"character", Type::UTF16, "00e9", "é", "é"},
    {"blank character", Type::UTF16, "0020", ESCAPED + "$#x20;", " "},
    {"7-bit text", Type::ISO7bitCharString, "3c 26 00", "&lt;&amp;", "&lt;&amp;"},
    {"8-bit text that is no UTF-8", Type::ISO8CharString, "636166e9", ESCAPED + "caf$#xE9;", REG_ESCAPED + "caf$#xE9;"},
    {"8-bit text in UTF-8", Type::ISO8CharString, "c3a9 01 efbfbe", ESCAPED + "é$#x1;$#xFFFE;",
        REG_ESCAPED + "é$#x1;$#xFFFE;"},
    {"UTF8String of 16-bit units", Type::UTF8CharString, "00e9 0000", "é", "é"},
    {"UTF8String of 11 bytes", Type::UTF8CharString, "68 c3a9 6c6c6f 20 f09f9880", UTF8 + "héllo \U0001F600",
        "héllo \U0001F600"},
};

TEST(XMLValues, HaveTheirFormsAndComeBackByteForByte)
{
    for (Form const& form : FORMS) {
        SCOPED_TRACE(form.label);
        Partition const metadata = holding(form.kind, form.wire);
        std::string const xml = exported(*metadata, NESTED);
        EXPECT_EQ(formIn(xml), form.own);
        // The import uses a new dictionary of the same kind, and the bytes must be equal, not just
        // the meaning. RegXML is checked in one direction only.
        EXPECT_EQ(wireBytesIn(*imported(xml, dictionaryWith(form.kind))), hex(form.wire));
        EXPECT_EQ(formIn(regXML(*metadata)), form.regXML);
    }
}

TEST(XMLValues, ComeBackFromTheVocabularyOfST434)
{
    // Uses the flat form, while the test above covers the nested one.
    auto const inST434 = [](Kind kind, std::string const& wire) {
        return exported(*holding(kind, wire, ST434_URI), FLAT);
    };
    for (Form const& form : FORMS) {
        SCOPED_TRACE(form.label);
        // The import needs the same namespace as the export, otherwise the names in the XML would
        // not match the dictionary.
        EXPECT_EQ(wireBytesIn(*imported(inST434(form.kind, form.wire), dictionaryWith(form.kind, ST434_URI))),
            hex(form.wire));
    }
    // In this vocabulary the same values have URNs, where FORMS expects plain dotted digits for
    // the library's own namespace.
    EXPECT_EQ(formIn(inST434(Type::UUID, LABEL)), UUID_URN);
    EXPECT_EQ(formIn(inST434(Type::UL, LABEL)), LABEL_URN);
    EXPECT_EQ(formIn(inST434(Type::UMID32, UMID)), "urn:smpte:umid:" + UMID_BODY);
    // The element V keeps the namespace of its definition, but the parts of its value take another
    // namespace, with a prefix of its own.
    EXPECT_EQ(xpath(inST434(Type::Rational, "00000001 00000002"),
                  "concat(name(//%Numerator), ' ', namespace-uri(//%Numerator))"),
        "st377Types:Numerator http://www.smpte-ra.org/schemas/434/2014/types/377-1/2012");
}

/// The content may begin with attributes and a bar.
Partition importedValue(Kind kind, std::string const& content)
{
    std::size_t const bar = content.find('|');
    std::string const attributes = bar == content.npos ? "" : content.substr(0, bar);
    // Without a bar, npos + 1 wraps round to 0 and substr returns the whole content. With one, the
    // content begins right after it.
    std::string const element = "<V " + attributes + ">" + content.substr(bar + 1) + "</V>";
    return imported(document("<Preface>" + element + "</Preface>"), dictionaryWith(kind));
}

// Records how loose input is read today, so that a change in parsing does not silently alter the
// bytes of existing documents.
TEST(XMLValues, AreReadLeniently)
{
    // Small integers keep their low byte: 300 - 256 = 44 = 2c. Those of 32 bits stop at their
    // limits instead, so 4294967296 gives ffffffff. Digits are read up to the first other
    // character, and text without digits gives 0. A Boolean is false for 0 or false, with blanks
    // around it allowed, but 00 is true. An empty item of an array is skipped, so three elements
    // give a count of 2, and a missing Numerator is 0.
    struct Row {
        Kind kind;
        std::string content;
        char const* wire; // It is null when the property stays empty.
    } const rows[] = {
        {Type::Boolean, " false\n", "00"},
        {Type::Boolean, " 0", "00"},
        {Type::Boolean, "00", "01"},
        {Type::UInt8, "300", "2c"},
        {Type::Int8, "200", "c8"},
        {Type::Int32, "  -5", "fffffffb"},
        {Type::Int32, "-99999999999999999999999", "80000000"},
        {Type::UInt32, "12abc", "0000000c"},
        {Type::UInt32, "abc", "00000000"},
        {Type::UInt32, "4294967296", "ffffffff"},
        {Type::UInt32, "", nullptr},
        {Type::TimestampType, "", nullptr},
        {Type::UTF16, " x", "0078"},
        {Type::ISO8CharString, "<!--c-->a<![CDATA[<]]>b", "613c62"},
        {Type::DataStream, "0A0b", "0a0b"},
        {Type::Rational, "<Denominator>3</Denominator>", "00000000 00000003"},
        {Type::LocalTag, "3C-0A", "3c0a"},
        {{Type::Array, Type::UInt8}, "<a>1</a><b/><c>2</c>", "00000002 00000001 01 02"},
    };
    // A null in the table stands for a property without a value, which differs from a value of
    // zero bytes.
    for (Row const& row : rows)
        EXPECT_EQ(
            wireBytesIn(*importedValue(row.kind, row.content)), row.wire ? std::optional(hex(row.wire)) : std::nullopt)
            << row.content;
}

TEST(XMLValues, AreRefusedWhenMalformed)
{
    // Complete up to the minute, so a row can add the seconds and reach the check of the last
    // field.
    std::string const time = "<Year>1</Year><Month>1</Month><Day>1</Day><Hour>1</Hour><Minute>1</Minute>";
    // Several rows sit just past a limit. 250 units of 4 ms make 1000 ms, one more than a second
    // can hold. Nine components exceed the eight of an RGBA layout. The escape 100000041 would
    // turn into the letter A if it were cut to 32 bits. D800 is refused in 8-bit text, as UTF-8
    // has no surrogates, though 16-bit text accepts one.
    struct Row {
        Kind kind;
        std::string content;
        wchar_t const* exception;
        wchar_t const* message;
    } const rows[] = {
        {Type::DataStream, "0A0", L"InvalidFormat", L"Value has invalid Length"},
        {Type::DataValue, "0A 0B ", L"InvalidFormat", L"Value contains non Hexadecimal characters"},
        {Type::UUID, LABEL + "\n", L"InvalidLength", L"Not enough data"},
        {Type::UMID64, UMID, L"InvalidLength", L"Not enough data"},
        {Type::TimestampType, "<Year>1</Year>", L"InvalidFormat", L"No 'Second' element in XML metadata"},
        {Type::TimestampType, time + "<Second>1</Second><mSec4>250</mSec4>", L"InvalidValue", L"smaller than 1000"},
        {Type::RGBALayout, times(9, "<RGBAComponent/>"), L"InvalidValue", L"Cannot set in this index"},
        {Type::J2KCodingStyleDefault, "<Scod>1</Scod>", L"InvalidFormat", L"from 'CodingStyleDefault' in XML metadata"},
        {{Type::Array, Type::UTF16CharString}, "<a>ab</a><a>abc</a>", L"InvalidLength", L"with different sizes."},
        {{Type::Array, Type::UInt8}, "", L"InvalidChange", L"less than 1 elements in the collection."},
        {Type::UTF16CharString, ESCAPED + "$", L"InvalidFormat", L"malformed escape"},
        {Type::UTF16CharString, ESCAPED + "$#x;", L"InvalidFormat", L"malformed escape"},
        {Type::UTF16CharString, ESCAPED + "$#x1", L"InvalidFormat", L"malformed escape"},
        {Type::UTF16CharString, ESCAPED + "$#x100000041;", L"InvalidFormat", L"malformed escape"},
        {Type::ISO8CharString, ESCAPED + "$#xD800;", L"InvalidFormat", L"malformed escape"},
    };
    // The type of the exception is compared at the start and the message at the end, so what
    // stands between them is free to change.
    for (Row const& row : rows)
        EXPECT_THAT(failureOf([&] { importedValue(row.kind, row.content); }),
            testing::AllOf(StartsWith(row.exception), EndsWith(row.message)))
            << row.content;
}

// The library's own form writes these codes as numbers, so they fail in RegXML alone, which needs
// a name for each.
TEST(XMLValues, ThatHaveNoNameFailInRegXML)
{
    // The last unit is the build type. In FORMS the value 4 is VersionBeta, but 6 has no name.
    EXPECT_THAT(failureOf([] { regXML(*holding(Type::ProductVersionType, "0001 0002 0003 0004 0006")); }),
        EndsWith(L"Invalid ProductVersion BuildType value '6'."));
    // The layout has its full sixteen bytes, so its length is right and the failure comes from the
    // code 1.
    EXPECT_THAT(failureOf([] { regXML(*holding(Type::RGBALayout, times(8, "0108"))); }),
        EndsWith(L"Invalid RGBAComponent::Code value '1'."));
}

} // namespace
} // namespace Quorvel::Tests
