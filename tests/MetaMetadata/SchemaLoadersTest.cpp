/*
 * Loads schemas with both generations of the schema loader and compares the dictionaries and the
 * failures that result. The schemas come from one example: SchemaLoaders::write replaces texts in
 * it and puts the result in a temporary folder, so that a faulty schema differs from the sound one
 * only where the test says so. loadFirst reads properties and sets in one go, while loadSecond
 * needs loadDictionary for the properties before loadScheme for the sets that refer to them.
 * Dictionaries are compared as the text made by listing, failures as the text made by
 * Tests::failureOf.
 */
#include "Fixtures.h"
#include "Listing.h"

#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Quorvel/MetaMetadata/Loading/BinaryWriter.h>
#include <Quorvel/MetaMetadata/Loading/XSDDictionaryLoader.h>
#include <Quorvel/MetaMetadata/Loading/XSDDictionaryLoader2.h>
#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/MetaMetadata/Visitors.h>
#include <Support/Failure.h>
#include <Support/Paths.h>
#include <Support/TemporaryFolder.h>

#include <gmock/gmock.h>

#include <algorithm>

using namespace Quorvel;
using namespace Quorvel::MetaMetadata;
using Loading::XSDDictionaryLoader;
using Loading::XSDDictionaryLoader2;
using testing::ElementsAre;

namespace {

constexpr auto DOTTED = Types::DOTTED_HEXADECIMAL_REPRESENTATION;

struct Change {
    std::string text;
    std::string replacement;
};

/// Schemas made from the example by replacing texts wherever they stand.
class SchemaLoaders : public testing::Test {
protected:
    // Returns the path of the new schema. A schema written earlier under the same name is
    // replaced, and the text starts from the unchanged example again.
    std::wstring write(std::wstring const& name, std::vector<Change> const& changes) const
    {
        std::string schema = Tests::readString(Tests::dataFile(L"example.xsd"));
        // The changes build on one another, as a later one searches the text that the earlier ones
        // have left. Where one searched text contains another, the longer has to come first.
        for (auto const& [text, replacement] : changes) {
            std::size_t at = schema.find(text);
            // Without this check, a text that no longer stands in the example would leave the
            // schema as it was, and the test would examine the wrong thing.
            EXPECT_NE(at, std::string::npos) << text;
            // The search goes on behind the replacement. A replacement may thus contain the text
            // it replaces, as the one for "targetNamespace=" does further down, without being
            // found again for ever.
            for (; at != std::string::npos; at = schema.find(text, at + replacement.size()))
                schema.replace(at, text.size(), replacement);
        }
        Tests::writeString(folder_ / name, schema);
        return folder_ / name;
    }

    // googletest makes a new fixture object for each test, so tests can use the same file names
    // without meeting each other's schemas.
    Tests::TemporaryFolder const folder_;
};

// Makes a new loader for each call, because a loader of this generation does nothing when it is
// asked to load a second time.
Dictionary loadFirst(std::wstring const& path)
{
    Dictionary dictionary;
    XSDDictionaryLoader().load(path.c_str(), dictionary);
    return dictionary;
}

// Takes the loader as an rvalue so that a test can set options on it first; by default it is a new
// one without options. The properties must be loaded first, since a set that refers to a property
// missing from the dictionary is refused.
Dictionary loadSecond(std::wstring const& properties, std::wstring const& sets, XSDDictionaryLoader2&& loader = {})
{
    Dictionary dictionary;
    loader.loadDictionary(properties.c_str(), dictionary);
    loader.loadScheme(sets.c_str(), dictionary);
    return dictionary;
}

TEST_F(SchemaLoaders, AgreeOnTheStandardDictionary)
{
    // The binary dictionary is the common measure: both schema loaders have to arrive at the same
    // listing.
    Dictionary binary;
    Loading::BinaryLoader().load(Tests::dictionaryFile().c_str(), binary);
    std::wstring const sets = Tests::sourceFile(L"dictionary/mxf-groups.xsd");
    EXPECT_EQ(listing(loadFirst(sets)), listing(binary));
    EXPECT_EQ(listing(loadSecond(Tests::sourceFile(L"dictionary/mxf-elements.xsd"), sets)), listing(binary));

    // Writing what was loaded must give the original file byte for byte, so the binary form loses
    // nothing and has a fixed order.
    Loading::BinaryWriter().write((folder_ / L"again").c_str(), binary);
    EXPECT_EQ(Tests::readFile(folder_ / L"again"), Tests::readFile(Tests::dictionaryFile()));
}

TEST_F(SchemaLoaders, LoadPropertiesSetsAndTags)
{
    // Properties come first, then the sets with their attributes, then the local tags. Attributes
    // are listed by label, not by the number in front, which is why Package Set shows 0, 2, 1. Tag
    // 3c.0a is declared in both sets for the same label and stands once at the end; attributes
    // without a tag add no line there.
    std::string const expected = R"(06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.01 Instance ID ex:InstanceUID UUID
06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.02 Component Length ex:Duration Length
06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.03 Essence Containers ex:Formats Batch of UL
06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.04 Package Tracks ex:Tracks Array of StrongReference
  to 06.0e.2b.34.02.53.01.01.00.00.00.00.00.00.00.03
06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.05 Source Package ex:Source WeakReference
  to 06.0e.2b.34.02.53.01.01.00.00.00.00.00.00.00.02
06.0e.2b.34.02.53.01.01.00.00.00.00.00.00.00.02 Package Set
  0 06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.01 Req tag 3c.0a
  2 06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.03 Opt
  1 06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.04 Req tag 44.03
06.0e.2b.34.02.53.01.01.00.00.00.00.00.00.00.03 Track Set
  0 06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.01 Req tag 3c.0a
  1 06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.02 B.Effort tag 02.02 255 255 255 255 255 255 255 255 to be validated
  2 06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.05 Opt
02.02 06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.02
3c.0a 06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.01
44.03 06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.04
)";
    std::wstring example = Tests::dataFile(L"example.xsd");
    EXPECT_EQ(listing(loadSecond(example, example)), expected);
    // The first loader has to accept backslashes in the path as well, so the path is rewritten
    // before its turn.
    std::replace(example.begin(), example.end(), L'/', L'\\');
    EXPECT_EQ(listing(loadFirst(example)), expected);
}

TEST_F(SchemaLoaders, RefuseFaultyDeclarations)
{
    std::string const label = "06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.01";
    std::string const key = "06.0e.2b.34.02.53.01.01.00.00.00.00.00.00.00.03";
    // Each row changes one text of the example. Where the two failures differ, the loaders differ
    // in what they check or in how they word it.
    struct {
        Change change;
        // An empty text means that the loader accepts the schema.
        std::wstring firstFailure;
        // An example is the row that gives the Track Set the key ending in 02, which the Package
        // Set already has: the second loader refuses the duplicate, the first one loads the schema
        // without complaint.
        std::wstring secondFailure;
    } const cases[] = {
        {{label, "06.0e"}, L"InvalidULDesignator: 06.0e", L"InvalidULDesignator: 06.0e"},
        {{"\"UL Designator\">" + label, "\"\">"},
            L"InvalidMetaElementDeclaration: MetaElement Declaration with no UL Designator in InstanceUID", L""},
        {{"ElementUL\">" + label, "ElementUL\">"}, L"",
            L"InvalidMetaElementDeclaration: MetaElement without UniversalLabel."},
        {{"00.02</xs:appinfo>\n    <xs:appinfo source=\"urn:SMPTE:MXF:XMLInterface:Dictionary",
             "00.01</xs:appinfo>\n    <xs:appinfo source=\"urn:SMPTE:MXF:XMLInterface:Dictionary"},
            L"", L"MetaElementAlreadyLoaded: 06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.01"},
        {{"t:UUID", "t:Nothing"},
            L"InvalidMetaElementDeclaration: MetaElement Declaration with unknown data type: InstanceUID",
            L"TypeNotSupportedException: MetaElement type not supported, unknown data type: InstanceUID"},
        {{" type=\"t:UL\"", ""},
            L"InvalidMetaElementDeclaration: MetaElement Declaration of type collection with unknown sub data type: "
            L"Formats",
            L"InvalidMetaElementDeclaration: MetaElement Declaration of type collection with unknown sub data type: "
            L"Formats"},
        {{" name=\"Format\"", ""}, L"InvalidMetaElementDeclaration: Empty name attribute",
            L"InvalidMetaElementDeclaration: Empty name attribute"},
        {{">Instance ID<", "><"}, L"NotFound: Property not found: name",
            L"InvalidMetaElementDeclaration: The property 'name' is required."},
        {{"targetNamespace=\"urn:example\"", ""},
            L"ParseError: !namespaceURI.empty(): Couldn't retrieve node's NamespaceURI: Instance ID",
            L"SchemeDataMissingException: Scheme document without target namespace URI."},
        {{"targetNamespace=\"urn:example\"", "targetNamespace=\"urn:other\""},
            L"ParseError: it != namespace2PrefixMap_.end(): No default prefix defined for namespace: urn:other",
            L"InvalidMetaElementDeclaration: No default prefix defined for namespace: urn:other"},
        {{"Groups:Key\">" + key, "Groups:Key\">"}, L"",
            L"SchemeDataMissingException: MetaMetadataSet without Key declaration."},
        {{key, "06.0e.2b.34.02.53.01.01.00.00.00.00.00.00.00.02"}, L"",
            L"MetaMetadataSetAlreadyLoaded: 06.0e.2b.34.02.53.01.01.00.00.00.00.00.00.00.02"},
        {{">B.Effort<", ">Best<"}, L"NotFound: StatusNotFound: Best", L"NotFound: StatusNotFound: Best"},
        {{">B.Effort<", "><"}, L"NotFound: StatusNotFound: ",
            L"SchemeDataMissingException: MetaMetadataSet without RequiredStatus."},
        {{"ref=\"ex:Duration\"", "ref=\"ex:Other\""}, L"",
            L"NotFound: The ex:Other not MetaElement not found in Dictionary."},
        {{"<xs:complexType name=\"TrackType\"", "<xs:complexType name=\"OtherType\""},
            L"ParseError: The schema does not define the type ex:TrackType",
            L"SchemeDataMissingException: The ex:TrackType declaration was not found"},
        {{"base=\"ex:ObjectType\"", "base=\"ex:OtherType\""},
            L"ParseError: The schema does not define the type ex:OtherType",
            L"SchemeDataMissingException: Type ex:OtherType, base type for ex:PackageType, was not found"},
        {{"base=\"ex:ObjectType\"", "base=\"ex:TrackType\""}, L"ParseError: Type ex:TrackType extends itself",
            L"SchemeDataMissingException: Type ex:TrackType extends itself"},
        // Sound, however odd
        {{"TrackType", "Track'Type"}, L"", L""},
        {{"base=\"ex:ObjectType\"", "base=\"t:ObjectType\""}, L"", L""},
        {{"name=\"Track\"", "name=\"Track\" substitutionGroup=\"ex:Track\""}, L"", L""},
    };
    for (auto const& [change, firstFailure, secondFailure] : cases) {
        // The same file is written anew for every row, so the faults do not add up.
        std::wstring const schema = write(L"schema.xsd", {change});
        // The replacement is added to the message because all rows fail at the same lines and
        // could not be told apart otherwise.
        EXPECT_EQ(Tests::failureOf([&] { loadFirst(schema); }), firstFailure) << change.replacement;
        EXPECT_EQ(Tests::failureOf([&] { loadSecond(schema, schema); }), secondFailure) << change.replacement;
    }
}

TEST_F(SchemaLoaders, RefuseWhatIsNoXML)
{
    // Without its closing tag the root element stays open, so the text is no well-formed XML.
    std::wstring const schema = write(L"schema.xsd", {{"</xs:schema>", ""}});
    std::wstring const failure = Tests::failureOf([&] { loadSecond(schema, schema); });
    // Only the kind of failure is fixed here, as the rest is the wording of the XML parser. The
    // next line merely asks that both loaders pass on the same wording.
    EXPECT_EQ(failure.find(L"ParseError: "), 0u);
    EXPECT_EQ(Tests::failureOf([&] { loadFirst(schema); }), failure);

    std::wstring const missing = folder_ / L"missing.xsd";
    EXPECT_EQ(Tests::failureOf([&] { loadFirst(missing); }), L"IOError: " + missing + L" file Not Found!");
    EXPECT_EQ(Tests::failureOf([&] { loadSecond(missing, missing); }), L"IOError: " + missing + L" file Not Found!");
}

TEST_F(SchemaLoaders, LoadDescriptionsOnDemand)
{
    std::wstring const example = Tests::dataFile(L"example.xsd");
    Dictionary first;
    XSDDictionaryLoader firstLoader;
    // The options have to be set before loading, because they decide what is kept while the schema
    // is read.
    firstLoader.loadMetaElementDocumentation(true);
    firstLoader.loadMetaElementLengthDescription(true);
    firstLoader.load(example.c_str(), first);
    XSDDictionaryLoader2 secondLoader;
    secondLoader.loadMetaElementDocumentation(true);
    secondLoader.loadMetaElementLengthDescription(true);
    Dictionary const second = loadSecond(example, example, std::move(secondLoader));
    // The braces make a list of copies, so this also relies on the properties surviving a copy of
    // the dictionary.
    for (Dictionary const& dictionary : {first, second}) {
        EXPECT_EQ(dictionary.findMetaElementProperty(L"Documentation", L"How long it is").size(), 1);
        EXPECT_EQ(dictionary.findMetaElementProperty(L"LengthDescription", L"8 bytes").size(), 1);
    }
    // Without the option the text is not stored at all, so searching for it finds nothing.
    EXPECT_TRUE(loadFirst(example).findMetaElementProperty(L"Documentation", L"How long it is").empty());
}

TEST_F(SchemaLoaders, LoadAbstractGroupsOnDemand)
{
    std::wstring const example = Tests::dataFile(L"example.xsd");
    KLV::Key const object(L"06.0e.2b.34.02.53.01.01.00.00.00.00.00.00.00.01", DOTTED);
    KLV::Key const track(L"06.0e.2b.34.02.53.01.01.00.00.00.00.00.00.00.03", DOTTED);
    Dictionary const without = loadSecond(example, example);
    // The abstract group is left out by default. The set that extends it still has the property
    // baseGroupUL, only with an empty value, so reading it does not throw.
    EXPECT_EQ(without.find(object), nullptr);
    EXPECT_STREQ(without.find(track)->getProperty(L"baseGroupUL"), L"");

    XSDDictionaryLoader2 loader;
    loader.loadAbstractGroups(true);
    Dictionary const with = loadSecond(example, example, std::move(loader));
    EXPECT_STREQ(with.find(object)->getProperty(L"abstract"), L"true");
    EXPECT_STREQ(with.find(track)->getProperty(L"abstract"), L"false");
    // Once the abstract group is loaded, the derived set names its key in dotted form. The
    // right-hand side is a std::wstring, so the characters are compared and not the pointers.
    EXPECT_EQ(with.find(track)->getProperty(L"baseGroupUL"), object.toString(DOTTED));
}

TEST_F(SchemaLoaders, GiveATagToTheLastPropertyThatClaimsIt)
{
    // The first set of the schema, which claims the tag for its tracks, gets the greater key.
    std::wstring const schema =
        write(L"schema.xsd", {{"LocalTag\">02.02", "LocalTag\">44.03"},
                                 {"02.53.01.01.00.00.00.00.00.00.00.02", "02.53.01.01.00.00.00.00.00.00.00.0f"}});
    // Package Set claims 44.03 for its tracks and Track Set, further down, claims it for the
    // duration. Their keys now end in 0f and 03, so going through the sets by key would give the
    // tag to the tracks. That the duration gets it shows that the order in the schema decides.
    Dictionary const dictionary = loadSecond(schema, schema);
    // The pointer leads into the dictionary, which therefore has to outlive it. A missing property
    // makes at(0) throw and fails the test.
    MetaElement const* const length = dictionary.findMetaElementProperty(L"XMLTagName", L"Duration").at(0);
    EXPECT_EQ(*dictionary.find(Types::LocalTag(L"44.03", DOTTED)), length->universalLabel());
}

TEST_F(SchemaLoaders, FindTypesAndReferencesInOtherSchemas)
{
    // Two schemas, each with a set named Package and a type named ObjectType, which the sets of both extend in the
    // second one.
    std::string const namespaces = "xmlns:other=\"urn:other\" targetNamespace=";
    // The first change declares the prefix "other" in front of the target namespace, without which
    // the next two could not use it. The import is put before the first type so that the loader
    // can find the base type in the second file.
    std::wstring const example =
        write(L"example.xsd", {{"targetNamespace=", namespaces}, {"ex:Unknown", "other:Package"},
                                  {"base=\"ex:ObjectType\"", "base=\"other:ObjectType\""},
                                  {"<xs:complexType name=\"ObjectType\">",
                                      "<xs:import namespace=\"urn:other\" "
                                      "schemaLocation=\"other.xsd\"/><xs:complexType name=\"ObjectType\">"}});
    // The keys get 0f as their last byte but one, for otherwise the sets of this schema would
    // collide with those of the first when both are loaded.
    std::wstring const other =
        write(L"other.xsd", {{"targetNamespace=\"urn:example\"", namespaces + "\"urn:other\""},
                                {"02.53.01.01.00.00.00.00.00.00.00", "02.53.01.01.00.00.00.00.00.00.0f"}});

    Dictionary dictionary;
    XSDDictionaryLoader2 loader;
    loader.loadDictionary(example.c_str(), dictionary);
    loader.loadScheme(example.c_str(), dictionary);
    // The same element is looked at again after the next loadScheme, which has to update it in
    // place for this pointer to show the change.
    MetaElement const* const source = dictionary.findMetaElementProperty(L"XMLTagName", L"Source").at(0);
    // The set other:Package is not loaded yet, so the reference waits in this property as local
    // name and namespace.
    EXPECT_STREQ(source->getProperty(L"UnresolvedMetaMetadataSetsRefs"), L"[Package,urn:other];");
    // The attribute comes from the base type in the other schema and keeps the namespace of that
    // schema, although the set itself belongs to the first one.
    EXPECT_STREQ(dictionary.find(key(3))->findMetaAttribute(label(1))->getProperty(L"XMLNamespaceURI"), L"urn:other");
    // Loading the schema with the missing set settles the waiting reference and empties the
    // property.
    loader.loadScheme(other.c_str(), dictionary);
    EXPECT_STREQ(source->getProperty(L"UnresolvedMetaMetadataSetsRefs"), L"");
    Visitors::GetMetaElementVisitor<MetaReferenceHolder> reference;
    source->accept(reference);
    // Both sets are called Package, so only the namespace can have told them apart. Their keys
    // differ in the last byte but one, 00 against 0f.
    EXPECT_THAT(reference.get()->allowedMetadataSets(),
        ElementsAre(KLV::Key(L"06.0e.2b.34.02.53.01.01.00.00.00.00.00.00.00.02", DOTTED),
            KLV::Key(L"06.0e.2b.34.02.53.01.01.00.00.00.00.00.00.0f.02", DOTTED)));
}

TEST_F(SchemaLoaders, PassOverImportsThatNameNoFile)
{
    // The import has no schemaLocation, and taking the name from the base type forces the loader
    // to look for it. The failure must be the usual one for a missing base type, not one about the
    // import.
    std::wstring const schema = write(L"schema.xsd",
        {{"<xs:complexType name=\"ObjectType\">", "<xs:import namespace=\"urn:example\"/><xs:complexType>"}});
    EXPECT_EQ(Tests::failureOf([&] { loadSecond(schema, schema); }),
        L"SchemeDataMissingException: Type ex:ObjectType, base type for ex:PackageType, was not found");
}

TEST_F(SchemaLoaders, LearnTheVocabularyFromAMultiplex)
{
    std::string const st434 = "http://www.smpte-ra.org/schemas/434/";
    // The order matters. "Groups::" has to go before "Groups:", or a stray colon would remain
    // behind the slash, and the last change finds its text only after the colons have become
    // slashes.
    std::wstring const schema =
        write(L"schema.xsd", {{"urn:SMPTE:MXF:XMLInterface:Dictionary:", st434 + "Dictionary/"},
                                 {"urn:SMPTE:MXF:XMLInterface:Groups::", st434 + "Groups/"},
                                 {"urn:SMPTE:MXF:XMLInterface:Groups:", st434 + "Groups/"},
                                 {"MetadataElementRequiredStatus", "PropertyRequiredStatus"},
                                 {"Groups/RequiresSemanticsValidation", "Groups/RequiresSemanticValidation"}});
    // Only the target namespace of the multiplex file matters to these checks, so the example
    // serves with another one put in.
    auto const multiplex = [&](std::string const& uri) {
        return write(L"multiplex.xsd", {{"targetNamespace=\"urn:example\"", "targetNamespace=\"" + uri + "\""}});
    };

    XSDDictionaryLoader2 loader;
    EXPECT_EQ(loader.getTargetNamespace(), L"urn:SMPTE:S377M");
    loader.loadMultiplex(multiplex(st434 + "2006/multiplex/S377M/2004").c_str());
    // The unknown namespace is refused without touching the vocabulary learnt before, as the check
    // after this one shows.
    EXPECT_EQ(Tests::failureOf([&] { loader.loadMultiplex(multiplex("urn:other").c_str()); }),
        L"InvalidValue: Unknown targetNamespace in multiplex file.");
    EXPECT_EQ(loader.getTargetNamespace(), L"http://www.smpte-ra.org/schemas/434/2006/multiplex/S377M/2004");

    Dictionary dictionary;
    loader.loadDictionary(schema.c_str(), dictionary);
    loader.loadScheme(schema.c_str(), dictionary);
    std::wstring const example = Tests::dataFile(L"example.xsd");
    // The schema with the learnt vocabulary must give the same dictionary as the example does with
    // the default one.
    EXPECT_EQ(listing(dictionary), listing(loadSecond(example, example)));
    // This is the default namespace, so the refusal comes from the order of the calls and not from
    // the name.
    EXPECT_EQ(Tests::failureOf([&] { loader.loadMultiplex(multiplex("urn:SMPTE:S377M").c_str()); }),
        L"OperationNotAllowed: loadMultiplex must be called prior to loadDictionary or loadScheme");
}

TEST_F(SchemaLoaders, OfTheFirstGenerationLoadOnce)
{
    Dictionary dictionary;
    XSDDictionaryLoader loader;
    // Even a load that fails uses up the loader.
    EXPECT_NE(Tests::failureOf([&] { loader.load(L"missing.xsd", dictionary); }), L"");
    loader.load(Tests::dataFile(L"example.xsd").c_str(), dictionary);
    // The second call does not throw, it just returns without loading, so a dictionary that stays
    // empty is the only sign.
    EXPECT_EQ(dictionary.metaElementBegin(), dictionary.metaElementEnd());
}

} // namespace
