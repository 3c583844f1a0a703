/*
 * Checks how sets of header metadata look as RegXML and which input the export refuses. Sets are
 * read from a data file or built by hand in an empty partition, regXML turns them into text, and
 * xpath asks that text for one fact at a time. Without a root argument the export starts at the
 * Preface, otherwise at the given set. The % before a name is no XPath syntax, so these
 * expressions work only through the xpath helper. The last test walks the dictionary alone and
 * exports nothing.
 */
#include "Fixtures.h"

#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/Metadata/DarkParsedGroup.h>
#include <Quorvel/Types/IdentifierKinds.h>
#include <Support/Paths.h>
#include <Support/ScarceMemory.h>

namespace Quorvel::Tests {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

TEST(RegXML, DescribesTheHeaderOfAFile)
{
    std::string const umid = "urn:smpte:umid:060a2b34.01010105.01010d00.13ad962a.52947134.18ad962a.00529471.3418ad00";
    std::pair<char const*, std::string> const rows[] = {
        {"concat(local-name(/*), ' ', namespace-uri(/*))", "Preface http://www.smpte-ra.org/reg/395/2014/13/1/aaf"},
        {"count(//%InstanceID)", "27"},
        {"local-name(/*/*[1])", "InstanceID"},
        {"count(//@*[name()='reg:uid'][namespace-uri()='http://www.smpte-ra.org/schemas/2001-2/2013/aaf'])", "3"},
        {"string(//%MaterialPackage/@%uid)", umid},
        {"string(//%FrameLayout)", "FullFrame"},
        {"string(//%ColorSiting)", "UnknownSiting"},
        {"string(//%StoredWidth)", "352"},
        {"string(//%ImageAspectRatio)", "11/9"},
        {"string(//%FormatVersion)", "1.3"},
        {"count(//%EssenceContainers/%AUID)", "3"},
    };
    std::string const xml = regXML(*readHeader(headerOf(dataFile(L"op1a-mpeg2-pcm.mxf")), regXMLDictionary()));
    for (auto const& [expression, expected] : rows)
        EXPECT_EQ(xpath(xml, expression), expected) << expression;
    EXPECT_THAT(xml, StartsWith("\n<"));
    // The last "xmlns:" must stand before the end of the first tag. If there is none, rfind gives
    // npos, the largest value, and the check fails as well.
    EXPECT_LT(xml.rfind("xmlns:"), xml.find('>')) << "Only the root declares namespaces.";
}

TEST(RegXML, TellsWhenMemoryRunsOut)
{
    Partition const metadata = emptyPartition(regXMLDictionary());
    addSet(*metadata, L"Preface");
    EXPECT_THAT(failuresWithScarceMemory([&] { regXML(*metadata); }), ElementsAre(L"BadAlloc"));
}

TEST(RegXML, NamesWeakTargetsByTheirUniqueIdentifiers)
{
    Partition const metadata = emptyPartition(regXMLDictionary());
    MetadataSet& preface = addSet(*metadata, L"Preface");
    MetadataSet& package = addSet(*metadata, L"MaterialPackage");
    refer(property(preface, L"PrimaryPackage"), package);
    // A weak reference is written as the unique identifier of its target, for a package the
    // PackageID. That is still missing here, so the export fails instead of writing a reference
    // that names nothing.
    EXPECT_THAT(
        failureOf([&] { regXML(*metadata); }), AllOf(StartsWith(L"InvalidElement"), HasSubstr(L"UniqueID element")));

    put(package, L"PackageID", Bytes(32, 0xAB));
    EXPECT_THAT(xpath(regXML(*metadata), "string(//%PrimaryPackage)"), StartsWith("urn:smpte:umid:abababab."));
    // The Preface has only a weak reference to the package, so the package is not written inside
    // it. To see it, the next line makes it the root.
    EXPECT_EQ(xpath(regXML(*metadata), "count(//%MaterialPackage)"), "0");
    EXPECT_EQ(xpath(regXML(*metadata, &package), "local-name(/*[@%uid])"), "MaterialPackage");
}

/// Returns a dictionary whose Preface also has "Friends", a batch of weak references with a negative "SchemaIndex".
SharedDictionary dictionaryWithFriends()
{
    using namespace MetaMetadata;
    SharedDictionary dictionary(new Dictionary(*regXMLDictionary()));
    Types::UniversalLabel const label(Bytes(16, 0xFF).data());
    MetaReferenceCollection friends(label, {}, {}, Types::Identifiers::Batch, Types::Identifiers::WeakReference);
    // The assignment reaches the PropertyMap base alone: friends takes the XML properties of
    // EssenceContainers but keeps its own label and types. It replaces the whole map, so
    // XMLTagName must be set after it.
    static_cast<PropertyMap&>(friends) = *dictionary->findMetaElement(labelOf(L"EssenceContainers"));
    friends.addProperty(L"XMLTagName", L"Friends");
    dictionary->add(label, std::make_unique<MetaReferenceCollection>(friends));

    // The attribute is built from the element found in the dictionary, so the element has to be
    // added first.
    Templates::SharedPtr<MetaAttribute> const attribute(
        new MetaAttribute(*dictionary->findMetaElement(label), AttributeRequiredStatus::OPTIONAL, nullptr, nullptr));
    attribute->addProperty(L"SchemaIndex", L"-1");
    MetaMetadataSet preface = *dictionary->findMetaMetadataSetProperty(L"XMLTagName", L"Preface").at(0);
    preface.addMetaAttribute(attribute);
    dictionary->add(preface.key(), preface);
    return dictionary;
}

TEST(RegXML, GivesEachWeakReferenceOfACollectionAnElement)
{
    Partition const metadata = emptyPartition(dictionaryWithFriends());
    MetadataSet& preface = addSet(*metadata, L"Preface");
    for (std::uint8_t const byte : {0x11, 0x22}) {
        MetadataSet& package = addSet(*metadata, L"MaterialPackage");
        put(package, L"PackageID", Bytes(32, byte));
        refer(property(preface, L"Friends"), package);
    }
    EXPECT_THAT(xpath(regXML(*metadata), "string(/*/%Friends/%AUID[2])"), StartsWith("urn:smpte:umid:22222222."));
    // With its SchemaIndex of -1, Friends must come first in RegXML but last in the library's own
    // flat form.
    EXPECT_EQ(xpath(regXML(*metadata), "local-name(/*/*[1])"), "Friends");
    EXPECT_EQ(xpath(exported(*metadata, FLAT), "local-name(//%Preface/*[last()])"), "Friends");
}

TEST(RegXML, FailsForWhatItCannotExpress)
{
    EXPECT_THAT(failureOf([] { regXML(*emptyPartition()); }),
        AllOf(StartsWith(L"OperationNotAllowed"), HasSubstr(L"schema-regxml/mxf_regxml.bin")));

    Partition const metadata = emptyPartition(regXMLDictionary());
    auto const failureAt = [&](MetadataSet const& root) { return failureOf([&] { regXML(*metadata, &root); }); };
    // The partition holds no set yet, so there is no Preface to start from.
    EXPECT_EQ(exceptionOf([&] { regXML(*metadata); }), L"NotFound");

    MetadataSet& descriptor = addSet(*metadata, L"CDCIDescriptor");
    put(descriptor, L"FrameLayout", {255});
    EXPECT_EQ(failureAt(descriptor), L"InvalidValue: Value '255' is invalid for 'LayoutType' enumeration.");

    MetadataSet& track = addSet(*metadata, L"StaticTrack");
    // No set here has sixteen bytes of 01 as its InstanceUID, so this reference has no target.
    put(track, L"TrackSegment", Bytes(16, 1));
    EXPECT_THAT(failureAt(track), AllOf(StartsWith(L"KeyNotFound"), HasSubstr(L"StrongReference referenced")));

    EXPECT_THAT(failureAt(Metadata::DarkParsedGroup(track.key(), nullptr)), HasSubstr(L"Dark MetadataSets"));
}

TEST(RegXML, RepeatsSharedSetsButNotWithoutEnd)
{
    Partition const metadata = emptyPartition(regXMLDictionary());
    // A shared set is written again at each reference: three levels with two references each give
    // 1 + 2 + 4 = 7 elements. Forty levels would give 2^40 - 1, about 10^12, so that export must
    // be refused.
    EXPECT_EQ(xpath(regXML(*metadata, &addChain(*metadata, 3, 2)), "count(//%Sequence)"), "7");
    EXPECT_EQ(exceptionOf([&] { regXML(*metadata, &addChain(*metadata, 40, 2)); }), L"InvalidFormat");

    MetadataSet& cycle = addChain(*metadata, 1, 1);
    refer(property(cycle, L"ComponentObjects"), cycle);
    EXPECT_EQ(exceptionOf([&] { regXML(*metadata, &cycle); }), L"InvalidFormat");
    // Depth alone is no reason to refuse: with one reference each, a chain of 1000 does not
    // multiply.
    EXPECT_EQ(exceptionOf([&] { regXML(*metadata, &addChain(*metadata, 1000, 1)); }), L"");
}

// Gives null for a null entry as well as for a missing property, so that one lookup can feed
// another without a check between them.
MetaMetadata::MetaMetadataSet const* typeNamedBy(MetaMetadata::PropertyMap const* entry, wchar_t const* name)
{
    wchar_t const* label = nullptr;
    if (!entry || !entry->getOptionalProperty(name, label))
        return nullptr;
    return regXMLDictionary()->find(KLV::Key(label, Types::DOTTED_HEXADECIMAL_REPRESENTATION));
}

TEST(RegXMLDictionary, HasATypeForEachCollectionAndCompoundValue)
{
    namespace Type = Types::Identifiers;
    for (auto it = regXMLDictionary()->metaElementBegin(); it != regXMLDictionary()->metaElementEnd(); ++it) {
        MetaMetadata::MetaElement const& definition = *it->second;
        auto const* const list = dynamic_cast<MetaMetadata::MetaCollectionElement const*>(&definition);
        Type::Identifier const kind = list ? list->dataSubType() : definition.dataType();
        bool const isCompound =
            kind == Type::ProductVersionType || kind == Type::RGBALayout || kind == Type::J2KPictureComponentType;
        // A collection needs a type unless it holds strong references, a single value only if it
        // is compound. So an array of UInt16 needs one and a lone UInt16 does not.
        bool const needsType = list ? kind != Type::StrongReference : isCompound;
        auto const* const type = typeNamedBy(&definition, L"Type");
        // The type of a collection must also name a BaseType that the dictionary has. If the type
        // itself is missing, the outer lookup gets null and the check fails too.
        EXPECT_TRUE(!needsType || (list ? typeNamedBy(type, L"BaseType") : type))
            << definition.getProperty(L"XMLTagName") << " needs a line in regxml.txt.";
    }
}

} // namespace
} // namespace Quorvel::Tests
