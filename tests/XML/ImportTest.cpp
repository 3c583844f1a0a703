/*
 * Feeds XML to the importer and checks the sets, bytes and exceptions that come out. Most tests
 * wrap a few elements with document(), import them into an empty partition, and compare written()
 * values with bytes in hexadecimal. The cases run from unknown names and loose references, which
 * are tolerated, to malformed sets and excessive documents, which have to be refused with a
 * particular exception. The last tests read from a path instead of a string.
 */
#include "Fixtures.h"

#include <Quorvel/Metadata/MetadataKeys.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Utils/Text.h>
#include <Quorvel/XML2Partition/XML2Partition.h>
#include <Support/Essence.h>
#include <Support/Paths.h>

namespace Quorvel::Tests {
namespace {

// The dotted form fits into attributes as it is, and hex() passes over the dots when the same key
// is needed as bytes.
std::string const DARK_KEY = "06.0e.2b.34.02.53.01.01.0d.01.01.01.01.7f.01.00";

// The value is the content of the set in hexadecimal digits. The attributes are left to the
// caller, because some tests need them incomplete.
std::string darkSet(std::string const& attributes, std::string const& value)
{
    return "<s377mGroups:FloatingDarkMetadata><Dark s377mGroups:Key='" + DARK_KEY + "' " + attributes + ">" + value +
           "</Dark></s377mGroups:FloatingDarkMetadata>";
}

std::vector<MetadataSet*> importInto(PartitionMetadata& metadata, std::string const& elements)
{
    // The result is copied into a vector so that tests can reach the sets by index.
    auto const sets =
        XML2Partition::getPartitionMetadataFromString(Utils::stringToWstring(document(elements)), &metadata);
    return {sets.begin(), sets.end()};
}

TEST(XMLImport, SkipsWhatItDoesNotKnowAndTakesTheFirstOfTwo)
{
    Partition const metadata = emptyPartition();
    auto const sets = importInto(*metadata,
        "<Unheard><Filler/></Unheard>"
        "<FloatingDarkMetadata><Filler/></FloatingDarkMetadata>" // This container is in another namespace.
        "<x:StaticTrack xmlns:x='urn:other'>"
        "  <x:TrackID>1</x:TrackID><TrackID>2</TrackID><TrackID>3</TrackID><URL>of another class</URL>"
        "  <TrackSegment><Unheard/><Filler/></TrackSegment>"
        "</x:StaticTrack>");
    ASSERT_EQ(sets.size(), 1);
    // Of all the Fillers in the document none may be created, neither under unknown parents nor in
    // TrackSegment.
    EXPECT_EQ(metadata->size(), 1);
    // The value 1 is passed over for its foreign namespace, 2 is taken, and 3 comes too late.
    EXPECT_EQ(written(*property(*sets[0], L"TrackID").value()), hex("00000002"));
    // The property stays empty although a Filler follows the unknown element in it.
    EXPECT_TRUE(property(*sets[0], L"TrackSegment").empty());
    EXPECT_EQ(sets[0]->invalidSize(), 0);
}

TEST(XMLImport, TellsClassesOfTheSameNameByTheirNamespace)
{
    MetaMetadata::MetaMetadataSet const& standard =
        *standardDictionary()->findMetaMetadataSetProperty(L"XMLTagName", L"Person").at(0);
    // A second class named Person, with its own key and namespace. It borrows the InstanceUID
    // attribute from the standard class.
    MetaMetadata::MetaMetadataSet own(KLV::Key(hex("060e2b34 02530101 0e0b0101 01010100").data()));
    own.addMetaAttribute(standard.findMetaAttribute(Metadata::MetadataULs::instanceUID()));
    own.addProperty(L"XMLTagName", L"Person");
    own.addProperty(L"XMLNamespaceURI", L"urn:own");
    // Works on a copy, so that the added class does not appear in the dictionary other tests
    // share.
    SharedDictionary const dictionary(new MetaMetadata::Dictionary(*standardDictionary()));
    dictionary->add(own.key(), own);

    auto const keyOf = [&](std::string const& uri) {
        return imported(document("<Person xmlns='" + uri + "'/>"), dictionary)->begin()->first;
    };
    EXPECT_EQ(keyOf("urn:own"), own.key());
    EXPECT_EQ(keyOf("urn:SMPTE:Groups:MXF"), standard.key());
    // A namespace that neither class declares leads to the standard class.
    EXPECT_EQ(keyOf("urn:other"), standard.key());
}

TEST(XMLImport, LinksSetsByAnyTextInEitherOrder)
{
    Partition const metadata = emptyPartition();
    auto const sets = importInto(*metadata,
        "<Filler rp210Elements:InstanceUID='before'/>"
        "<Sequence><ComponentObjects>"
        "  <A_REF a='other' TargetInstance='after'/><B_REF xmlns:n='urn:n' z='before'/><WithoutTarget_REF/>"
        "</ComponentObjects></Sequence>"
        "<Filler rp210Elements:InstanceUID='after'/>"
        "<Filler xmlns:x='urn:other' x:InstanceUID='before'/>");
    ASSERT_EQ(sets.size(), 4);
    // The last Filler carries the text "before" in an attribute of a foreign namespace, so it must
    // not get the identity of the first one.
    EXPECT_NE(written(*sets[3]->instanceUID()), written(*sets[0]->instanceUID()));
    // The list holds 2 items of 16 bytes, in the order of the references: "after", defined later,
    // then "before", defined earlier. In A_REF, TargetInstance prevails over the other attribute.
    // In B_REF, z is taken though it has another name, and the namespace declaration is not
    // mistaken for a target. The reference without attributes adds no item.
    EXPECT_EQ(written(*property(*sets[1], L"ComponentObjects").value()),
        joined({hex("00000002 00000010"), written(*sets[2]->instanceUID()), written(*sets[0]->instanceUID())}));
}

TEST(XMLImport, ExtendsABasicUMIDInAnExtendedClipID)
{
    Partition const metadata = emptyPartition();
    std::string const umid = DARK_KEY + "." + DARK_KEY;
    auto const sets =
        importInto(*metadata, "<ClipFramework><ExtendedClipID>" + umid + "</ExtendedClipID></ClipFramework>");
    // Two 16-byte keys make a basic UMID of 32 bytes, and 32 zero bytes fill it up to the 64 of an
    // extended one.
    EXPECT_EQ(written(*property(*sets.at(0), L"ExtendedClipID").value()), joined({hex(umid), Bytes(32, 0)}));
}

TEST(XMLImport, LeavesDarkBytesThatAreNoItemsUntouched)
{
    // LocalTags maps tag 90.00 to a label, so the importer can give the item another tag.
    std::string const attributes = "s377mGroups:BEROctetCount='257' s377mGroups:LocalTags='90.00=" + DARK_KEY + "'";
    auto const packetOf = [&](std::string const& value) {
        return written(**imported(document(darkSet(attributes, value)))->darkBegin());
    };
    // Tag 9000, length 1 and one byte form a whole item, which is written with the new tag 8000.
    // The packet length fits into the single byte 05 in spite of the BEROctetCount of 257.
    EXPECT_EQ(packetOf("900000010a"), hex(DARK_KEY + "05 8000 0001 0a"));
    // The item claims 2 bytes but just 1 follows, so the content is no list of items and even its
    // tag has to stay 9000.
    EXPECT_EQ(packetOf("900000020a"), hex(DARK_KEY + "05 9000 0002 0a"));
    EXPECT_EQ(packetOf(""), hex(DARK_KEY + "00"));
}

TEST(XMLImport, RefusesMalformedSets)
{
    std::string const count = "s377mGroups:BEROctetCount='4'";
    std::wstring const ofDarkSet = L"InvalidFormat: DarkMetadataSet with key='" + Utils::stringToWstring(DARK_KEY);
    // In order: an odd number of digits, a character that is no digit, no BEROctetCount, a local
    // tag without a label, an unknown extension element, and a Preface where a single reference
    // and a list do not allow one.
    std::pair<std::string, std::wstring> const rows[] = {
        {darkSet(count, "010"), ofDarkSet + L"' value has invalid Length"},
        {darkSet(count, "0G"), ofDarkSet + L"' value contains non Hexadecimal characters"},
        {darkSet("", "01"), L"InvalidFormat"},
        {darkSet(count + " s377mGroups:LocalTags='80.00'", "01"), L"InvalidFormat"},
        {"<Filler><s377mGroups:ExtensionElements><Unheard/></s377mGroups:ExtensionElements></Filler>",
            L"InvalidLength"},
        {"<StaticTrack><TrackSegment><Preface/></TrackSegment></StaticTrack>", L"MetadataSetReferenceNotAllowed"},
        {"<Sequence><ComponentObjects><Preface/></ComponentObjects></Sequence>", L"MetadataSetReferenceNotAllowed"},
    };
    // Comparing the beginning lets a row give just the kind of failure where the details do not
    // matter.
    for (auto const& row : rows)
        EXPECT_THAT(failureOf([&] { imported(document(row.first)); }), testing::StartsWith(row.second)) << row.first;
}

std::string numbered(int count, std::string const& before, std::string const& after)
{
    // With count 2, "<a" and "/>" give "<a0/><a1/>", so the names differ from each other.
    std::string text;
    for (int i = 0; i < count; ++i)
        text += before + std::to_string(i) + after;
    return text;
}

TEST(XMLImport, RefusesHostileDocuments)
{
    // Each entity names the one before it twice, so &e40; would expand to 2^40 copies of "boom".
    // The text itself stays short.
    std::string bomb = "<!DOCTYPE r [<!ENTITY e0 'boom'>";
    for (int i = 1; i <= 40; ++i)
        bomb +=
            "<!ENTITY e" + std::to_string(i) + " '&e" + std::to_string(i - 1) + ";&e" + std::to_string(i - 1) + ";'>";
    // The rows grow one dimension at a time: depth, attributes, namespaces, distinct names or
    // declarations. In the row with 20 levels an element has just 250 attributes, and the 5,000
    // add up over the elements open at once. The last two rows are small but incomplete, and have
    // to fail in the same way.
    std::pair<char const*, std::string> const rows[] = {
        {"entity bomb", bomb + "]><r>&e40;</r>"},
        {"external entity",
            "<!DOCTYPE r [<!ENTITY e SYSTEM '" + Utils::wstringToString(dataFile(L"README.md")) + "'>]><r>&e;</r>"},
        {"100,000 levels", numbered(100'000, "<a", ">")},
        {"80,000 attributes", "<r" + numbered(80'000, " a", "=''") + "/>"},
        {"80,000 namespaces", "<r" + numbered(80'000, " xmlns:a", "='urn:a'") + "/>"},
        {"50,000 names", "<r>" + numbered(50'000, "<a", "/>") + "</r>"},
        {"50,000 names of attributes", "<r>" + numbered(50'000, "<a b", "=''/>") + "</r>"},
        {"50,000 namespace URIs", "<r>" + numbered(50'000, "<a xmlns='urn:a", "'/>") + "</r>"},
        {"10,001 attributes of type ID",
            "<!DOCTYPE r [<!ATTLIST a b ID #IMPLIED>]><r>" + times(10'001, "<a b='c'/>") + "</r>"},
        {"5,000 attributes on 20 levels", times(20, "<a" + numbered(250, " b", "=''") + ">") + times(20, "</a>")},
        {"257 declared attributes", "<!DOCTYPE r [<!ATTLIST r" + numbered(257, " a", " CDATA #IMPLIED") + ">]><r/>"},
        {"1,001 declared entities", "<!DOCTYPE r [" + numbered(1001, "<!ENTITY a", " ''>") + "]><r/>"},
        {"1,001 lists of attributes", "<!DOCTYPE r [" + times(1001, "<!ATTLIST r>") + "]><r/>"},
        {"empty", ""},
        {"cut", "<r><Preface>"},
    };
    for (auto const& row : rows)
        EXPECT_EQ(exceptionOf([&] { imported(row.second); }), L"ParseError") << row.first;
}

TEST(XMLImport, ReadsADocumentWrittenByHand)
{
    Partition const metadata = emptyPartition();
    auto const sets = XML2Partition::getPartitionMetadataFromFile(dataFile(L"header.xml").c_str(), metadata.get());
    ASSERT_EQ(sets.size(), 2) << "The Preface and the floating Timecode are neither nested nor dark.";
    EXPECT_EQ(sets.front()->invalidSize(), 12);
    // 07d3 is the year 2003. Month, day, hour, minute, second and a fraction of a second follow
    // with one byte each.
    EXPECT_EQ(written(*property(*sets.front(), L"FileLastModified").value()), hex("07d3 01 02 03 04 05 06"));
    // Writes the partition and reads it back before listing it, so the check for "nothing" proves
    // that the references still find their targets in the written header.
    EXPECT_THAT(
        listing(*readHeader(written(*metadata), standardDictionary())), testing::Not(testing::HasSubstr("nothing")));
}

TEST(XMLImport, ReportsAFileThatIsNotThere)
{
    // The temporary partition lives until the call has ended, so its pointer is valid throughout
    // the import.
    EXPECT_EQ(failureOf([] { XML2Partition::getPartitionMetadataFromFile(L"/none.xml", emptyPartition().get()); }),
        L"IOError: document != 0: Couldn't load document from /none.xml file.");
}

} // namespace
} // namespace Quorvel::Tests
