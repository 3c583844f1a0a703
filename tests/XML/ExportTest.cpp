/*
 * Checks the XML that partition2XML makes of one small graph of sets, in the nested and in the
 * flat layout. The fixture builds the graph anew for each test, and a test may then add sets or
 * break references before it exports. Most comparisons go through outline(), which shortens the
 * text until a set reads like "<StaticTrack InstanceUID=6/>". The digit is the identity given to
 * add(), so expected texts can name sets by it.
 */
#include "Fixtures.h"

#include <Quorvel/XMLBuilder/Nodes.h>
#include <Quorvel/XMLBuilder/Partition2XML.h>
#include <Quorvel/XMLUtils/Documents.h>
#include <Support/ScarceMemory.h>

#include <xercesc/dom/DOM.hpp>

#include <regex>

namespace Quorvel::Tests {
namespace {

/// A Preface that owns a descriptive framework through a segment. The InstanceUID of each set is one byte, 16 times.
class XMLExport : public testing::Test {
protected:
    // The set members are already initialised when the body runs, so it can link them.
    // ContentStorage lists package_, and the Preface points to it a second time as PrimaryPackage,
    // which lets the tests see how a set with two referrers is written.
    XMLExport()
    {
        refer(property(preface_, L"ContentStorageObject"), storage_);
        refer(property(preface_, L"PrimaryPackage"), package_);
        refer(property(storage_, L"Packages"), package_);
        refer(property(storage_, L"Packages"), segment_);
        refer(property(package_, L"PackageTracks"), add(L"StaticTrack", 6));
        refer(property(segment_, L"DescriptiveFrameworkObject"), add(L"ClipFramework", 5));
    }

    // Puts the InstanceUID in before the caller can pass the set to refer(), which reads the
    // identity of its target at once. A later change would leave the reference pointing to the old
    // one.
    MetadataSet& add(wchar_t const* className, std::uint8_t identity)
    {
        MetadataSet& set = addSet(*metadata_, className);
        put(set, L"InstanceUID", Bytes(16, identity));
        return set;
    }

    /// Returns the elements in the root, without empty properties, closing tags and the prefixes of the dictionary.
    static std::string outline(std::string const& xml)
    {
        std::string text = compact(xml);
        // Cuts everything up to the end of the opening MetadataSets tag. For an empty text both
        // searches give npos, npos + 1 wraps to 0, and nothing is erased.
        text.erase(0, text.find('>', text.find("<s377mMux:MetadataSets")) + 1);
        // Has to run while the prefixes are still there, since the prefix is what tells an empty
        // property from a set.
        text = std::regex_replace(text, std::regex("<rp210Elements:\\w+/>|</s377mMux:MetadataSets>\\s*"), "");
        text = std::regex_replace(text, std::regex("s377mGroups:|rp210Elements:| xmlns(:types)?=\"[^\"]*\""), "");
        // Shortens a quoted identity of 16 equal bytes to its digit: "03.03. ... .03" becomes 3.
        // The pattern wants a 0 before each digit, so identities for add() have to stay below 10.
        text = std::regex_replace(text, std::regex("\"0(\\d)(\\.0\\d){15}\""), "$1");
        return std::regex_replace(text, std::regex("</\\w+>"), "</>");
    }

    // The order of these members counts: add() creates the sets in metadata_, so it has to be
    // initialised before them, and preface_ to segment_ must precede the constructor body that
    // links them.
    Partition const metadata_ = emptyPartition();
    MetadataSet& preface_ = add(L"Preface", 1);
    MetadataSet& storage_ = add(L"ContentStorage", 2);
    MetadataSet& package_ = add(L"SourcePackage", 3);
    MetadataSet& segment_ = add(L"DescriptiveMarker", 4);
};

TEST_F(XMLExport, TellsWhenMemoryRunsOut)
{
    // Covers both the building of the document and its conversion to text, so a failed allocation
    // in either has to surface as the library's own exception.
    auto const write = [&] {
        std::wstring text;
        XMLUtils::domToString(XMLBuilder::partition2XML(metadata_.get(), NESTED, false).get(), text);
    };
    EXPECT_THAT(failuresWithScarceMemory(write), testing::ElementsAre(L"BadAlloc"));
}

TEST_F(XMLExport, NestsOwnedSets)
{
    // SourcePackage appears in full under Packages, and PrimaryPackage gets a mere _REF to it, so
    // the set is not written twice.
    EXPECT_EQ(outline(exported(*metadata_, NESTED)),
        "<Preface InstanceUID=1>"
        "<ContentStorageObject><ContentStorage InstanceUID=2><Packages>"
        "<SourcePackage InstanceUID=3><PackageTracks><StaticTrack InstanceUID=6/></></>"
        "<DescriptiveMarker InstanceUID=4><DescriptiveFrameworkObject><ClipFramework InstanceUID=5/></></>"
        "</></></>"
        "<PrimaryPackage><SourcePackage_REF s377mTypes:TargetInstance=3/></>"
        "</>");
}

TEST_F(XMLExport, WritesTheFlatLayoutDepthFirst)
{
    // A set is followed by the sets it owns before its next sibling comes, which gives the order
    // 1, 2, 3, 6, 4, 5. Here the prefix of TargetInstance is "types", not "s377mTypes" as in the
    // nested layout.
    EXPECT_EQ(outline(exported(*metadata_, FLAT)),
        "<Preface InstanceUID=1><ContentStorageObject><ContentStorage_REF types:TargetInstance=2/></>"
        "<PrimaryPackage><SourcePackage_REF types:TargetInstance=3/></></>"
        "<ContentStorage InstanceUID=2><Packages><SourcePackage_REF types:TargetInstance=3/>"
        "<DescriptiveMarker_REF types:TargetInstance=4/></></>"
        "<SourcePackage InstanceUID=3><PackageTracks><StaticTrack_REF types:TargetInstance=6/></></>"
        "<StaticTrack InstanceUID=6/>"
        "<DescriptiveMarker InstanceUID=4><DescriptiveFrameworkObject><ClipFramework_REF types:TargetInstance=5/></></>"
        "<ClipFramework InstanceUID=5/>");
}

TEST_F(XMLExport, LeavesDescriptiveMetadataOutWhenAsked)
{
    std::string const counts =
        "concat(count(//%DescriptiveFrameworkObject), count(//%ClipFramework_REF), count(//%ClipFramework))";
    // The digits count the property, the reference and the framework set. Nested, the property
    // goes together with its content. Flat, the property and its _REF stay, and just the set they
    // point to is left out.
    EXPECT_EQ(xpath(exported(*metadata_, NESTED, true), counts), "000");
    EXPECT_EQ(xpath(exported(*metadata_, FLAT, true), counts), "110");
}

TEST_F(XMLExport, MarksMissingAndAmbiguousTargets)
{
    // No set has identity 9, so this reference dangles.
    put(preface_, L"PrimaryPackage", Bytes(16, 9));
    // The Filler shares identity 6 with the StaticTrack, which makes the reference in
    // PackageTracks ambiguous. As nothing else refers to the Filler, it ends up among the floating
    // sets.
    add(L"Filler", 6);
    std::string const flat = outline(exported(*metadata_, FLAT));
    EXPECT_THAT(flat, testing::HasSubstr("<PrimaryPackage><s377mMux:Dangling_REF types:TargetInstance=9/></>"));
    EXPECT_THAT(flat, testing::HasSubstr("<PackageTracks><MULTIPLE_METADATASETS_REF types:TargetInstance=6/></>"));
    EXPECT_THAT(flat, testing::EndsWith("<FloatingDarkMetadata><Filler InstanceUID=6/></>"));
}

TEST_F(XMLExport, WritesEmptyCollectionsOnlyWhenTheyAreRequired)
{
    // The value is a collection header: 0 items of 16 bytes each. PackageUserComments is thus
    // present but empty and is left out, while EssenceContainers is written though no test step
    // fills it.
    put(package_, L"PackageUserComments", hex("00000000 00000010"));
    EXPECT_EQ(
        xpath(exported(*metadata_, FLAT), "concat(count(//%EssenceContainers), count(//%PackageUserComments))"), "10");
}

TEST_F(XMLExport, StartsAtAnotherSetButStillBringsTheFloatingOnes)
{
    add(L"Filler", 7);
    std::u16string buffer;
    // The Preface, the ContentStorage and the DescriptiveMarker lie outside the chosen start and
    // are left out. They do not count as floating, unlike the Filler, to which no reference leads.
    XMLBuilder::partition2XML(metadata_.get(), &package_, NESTED, false, XMLUtils::EncodingType::UTF8, buffer);
    EXPECT_EQ(outline(reinterpret_cast<char const*>(buffer.c_str())),
        "<SourcePackage InstanceUID=3><PackageTracks><StaticTrack InstanceUID=6/></></>"
        "<FloatingDarkMetadata><Filler InstanceUID=7/></>");
}

TEST_F(XMLExport, NeedsAPreface)
{
    metadata_->removeMetadataSet(*preface_.instanceUID());
    EXPECT_EQ(exported(*metadata_, NESTED), "");
    EXPECT_FALSE(XMLBuilder::partition2XML(nullptr, NESTED, false));
    EXPECT_FALSE(XMLBuilder::partition2XML(metadata_.get(), nullptr, NESTED, false));
    // A start set does not make up for the missing Preface: the call throws, although package_ is
    // still in the partition. A null partition or a null start set gives a null document instead.
    EXPECT_EQ(exceptionOf([&] { XMLBuilder::partition2XML(metadata_.get(), &package_, NESTED, false); }), L"NotFound");
}

TEST_F(XMLExport, HasHelpersForItsNames)
{
    using namespace XMLBuilder;
    EXPECT_EQ(getMetadataSetNodeName(&preface_), L"s377mGroups:Preface");
    EXPECT_EQ(getMetadataSetName(nullptr), L"DarkMetadata");
    // The name is split at its first colon, and a name without one is both its own prefix and its
    // own local name.
    EXPECT_EQ(getPrefix(L"a:b:c") + L"|" + getLocalName(L"a:b:c"), L"a|b:c");
    EXPECT_EQ(getPrefix(L"Key") + L"|" + getLocalName(L"Key"), L"Key|Key");
    // Two URIs share the prefix, and the one that sorts first wins, although it is given second.
    EXPECT_EQ(getNamespaceFromPrefix(L"p", {{L"urn:b", L"p"}, {L"urn:a", L"p"}}), L"urn:a");

    OwnedDocument const owned = partition2XML(metadata_.get(), FLAT, false);
    auto* const document = static_cast<xercesc::DOMDocument*>(owned.get());
    EXPECT_EQ(getPrefixNamespaceURI(document, getPrefix().wchar()), getNamespaceURI().wchar());
    xercesc::DOMElement const& preface = *document->getDocumentElement()->getFirstElementChild();
    // Copies the identity of the Preface, sixteen times 1, over that of segment_, which was
    // sixteen times 4.
    setNewInstanceUIDIntoSimpleElement(
        retrieveNodeValue(preface.getAttributeNode(u"rp210Elements:InstanceUID")), &property(segment_, L"InstanceUID"));
    EXPECT_EQ(written(*segment_.instanceUID()), Bytes(16, 1));
}

} // namespace
} // namespace Quorvel::Tests
