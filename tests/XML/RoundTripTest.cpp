/*
 * Exports header metadata to the library's own XML, imports it again and demands an equal listing
 * of the sets. The headers come from data files, ffmpeg and the wrap example, or are built here to
 * hold what the dictionary does not know or expect. The nested form puts sets inside the sets that
 * refer to them, the flat form puts them side by side. An import may renew InstanceUIDs, so copies
 * are compared by listing and not byte for byte. oddHeader combines the small builders before it
 * and feeds two of the tests.
 */
#include "Fixtures.h"

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/Metadata/MetadataKeys.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Metadata/Structural/StructuralMetadataKeys.h>
#include <Quorvel/Types/OpaqueValues.h>
#include <Quorvel/Utils/Text.h>
#include <Quorvel/XML2Partition/XML2Partition.h>
#include <Quorvel/XMLBuilder/Partition2XML.h>
#include <Support/Paths.h>
#include <Support/Programs.h>
#include <Support/TemporaryFolder.h>

#include <regex>

namespace Quorvel::Tests {
namespace {

using XMLUtils::EncodingType;

// Writes the header in two forms and three encodings, six times over the same path, and imports
// each into a fresh partition, so that no pass sees the sets of another.
void expectRoundTrips(std::wstring const& file, SharedDictionary const& dictionary)
{
    TemporaryFolder const folder;
    std::wstring const path = folder / L"header.xml";
    Partition const original = readHeader(headerOf(file), dictionary);
    for (bool const nested : {NESTED, FLAT}) {
        for (EncodingType const encoding : {EncodingType::UTF8, EncodingType::UTF16_LE, EncodingType::UTF16_BE}) {
            SCOPED_TRACE(testing::Message() << "nested " << nested << ", encoding " << static_cast<int>(encoding));
            XMLUtils::domToFile(XMLBuilder::partition2XML(original.get(), nested, false).get(), path.c_str(), encoding);
            Outcome const check = run("xmllint --noout " + shellWord(path));
            EXPECT_EQ(check.status, 0);
            EXPECT_EQ(check.errors, ""); // Faults of namespaces do not change the status.

            Partition const copy = emptyPartition(dictionary);
            auto const sets = XML2Partition::getPartitionMetadataFromFile(path.c_str(), copy.get());
            // The import returns the sets at the top level: one root in the nested form, which
            // holds the others, but each set of the header in the flat form.
            EXPECT_EQ(sets.size(), nested ? 1 : original->size());
            EXPECT_EQ(listing(*copy), listing(*original));
        }
    }
}

TEST(XMLRoundTrip, KeepsTheHeaderOfAFileWithEitherDictionary)
{
    expectRoundTrips(dataFile(L"op1a-mpeg2-pcm.mxf"), standardDictionary());
    expectRoundTrips(dataFile(L"op1a-mpeg2-pcm.mxf"), regXMLDictionary());
}

TEST(XMLRoundTrip, KeepsTheHeadersThatFfmpegWrites)
{
    // The extension .mxf selects the muxer, except for D-10, whose options name it. D-10 needs
    // frames of constant size: 30 Mbit/s at 25 frames a second make 1,200,000 bits a frame, which
    // is also the size of the buffer and its initial occupancy.
    std::pair<char const*, char const*> const rows[] = {
        {"D-10", "-s 720x608 -c:v mpeg2video -pix_fmt yuv422p -g 1 -b:v 30M -minrate 30M -maxrate 30M -bufsize 1200000 "
                 "-rc_init_occupancy 1200000 -f mxf_d10"},
        {"AVC", "-c:v libx264 -pix_fmt yuv420p -metadata comment_note=hello"},
        {"DV", "-s 720x576 -c:v dvvideo -pix_fmt yuv420p"},
        {"JPEG 2000", "-c:v jpeg2000 -pix_fmt yuv422p"},
    };
    TemporaryFolder const folder;
    for (auto const& [label, options] : rows) {
        SCOPED_TRACE(label);
        std::wstring const file = folder / (Utils::stringToWstring(label) + L".mxf");
        // A duration of 0.08 s at 25 frames a second gives two frames, enough for a header.
        ffmpeg(std::string("-f lavfi -i testsrc=s=64x48:r=25:d=0.08 ") + options, file);
        expectRoundTrips(file, standardDictionary());
        EXPECT_EQ(xpath(regXML(*readHeader(headerOf(file), regXMLDictionary())), "count(//%MaterialPackage)"), "1");
    }
}

// A codec that writes a property or a value for which the RegXML dictionary has no name fails here.
TEST(XMLRoundTrip, KeepsTheHeadersThatTheLibraryWrites)
{
    TemporaryFolder const folder;
    // These two headers are read as they are, while the essence files below are first wrapped into
    // MXF files in the temporary folder.
    std::vector files{dataFile(L"as11-header.mxf"), dataFile(L"small-op-atom.mxf")};
    for (std::wstring const essence :
        {L"mpeg2-open-gop.m2v", L"avc-interlaced.h264", L"mpeg4-b-vops.m4v", L"standard.prores", L"two-tiles.j2c",
            L"aces.exr", L"bext.wav", L"mpeg1-layer2.mp2", L"aac-program-config.aac", L"variable-rate.vc3"}) {
        files.push_back(folder / (essence + L".mxf"));
        outputOf(example(L"wrap") + " -o " + shellWord(files.back()) + " " + shellWord(dataFile(essence.c_str())));
    }
    for (std::wstring const& file : files) {
        SCOPED_TRACE(Utils::wstringToString(file));
        Partition const original = readHeader(headerOf(file), regXMLDictionary());
        for (bool const nested : {NESTED, FLAT})
            EXPECT_EQ(listing(*imported(exported(*original, nested), regXMLDictionary())), listing(*original));
        // The count differs if RegXML leaves out a set or repeats one that is shared.
        EXPECT_EQ(xpath(regXML(*original), "count(//%InstanceID)"), std::to_string(original->size()));
    }
}

TEST(XMLRoundTrip, EscapesAControlCharacterThatFfmpegWrites)
{
    TemporaryFolder const folder;
    // The octal escape ends after three digits. A hexadecimal \x01 would take the following b as
    // one more digit and give another character.
    Bytes const header = headerOf(ffmpeg(
        "-f lavfi -i testsrc=s=64x48:r=25:d=0.04 -metadata material_package_name='a\001b'", folder / L"name.mxf"));
    std::string const name = "string(//%MaterialPackage/%PackageName[@%escaped='true'])";
    // XML 1.0 forbids U+0001 even as a character reference, so the name is written with the escape
    // $#x1; and marked by an attribute. Both forms use the same escape.
    EXPECT_EQ(xpath(exported(*readHeader(header, standardDictionary()), NESTED), name), "a$#x1;b");
    EXPECT_EQ(xpath(regXML(*readHeader(header, regXMLDictionary())), name), "a$#x1;b");
}

TEST(XMLRoundTrip, ReadsTextWhateverEncodingItDeclares)
{
    // The text is a wide string and thus already decoded, so a declared encoding must not make the
    // parser decode it once more.
    for (std::wstring const declaration :
        {L"", L"<?xml version='1.0' encoding='UTF-8'?>", L"<?xml version='1.0' encoding='UTF-16LE'?>"}) {
        Partition const metadata = emptyPartition();
        auto const sets = XML2Partition::getPartitionMetadataFromString(
            declaration +
                L"<r><NetworkLocator><URL xmlns='urn:SMPTE:Elements:MXF'>\U0001F600</URL></NetworkLocator></r>",
            metadata.get());
        // U+1F600 lies above U+FFFF and becomes a surrogate pair: 0x1F600 - 0x10000 = 0xF600,
        // whose upper ten bits 0x3D give D83D and whose lower ten bits 0x200 give DE00. The zero
        // unit ends the string.
        EXPECT_EQ(written(*property(*sets.front(), L"URL").value()), hex("d83d de00 0000"));
    }
}

// Header metadata with all that the dictionary does not know or expect

Types::LocalTag tag(char const* digits) { return Types::LocalTag(hex(digits).data()); }

// Fifteen fixed bytes and the number make up the sixteen bytes of a label, so two labels differ in
// the last byte alone.
Types::UniversalLabel privateLabel(std::uint8_t number)
{
    return Types::UniversalLabel(joined({hex("060e2b34 01010101 0e0b0101 000000"), {number}}).data());
}

Bytes identityOf(MetadataSet const& set) { return written(*set.instanceUID()); }

// Adds a property with no definition at all, just a tag and raw bytes, which may be empty. If the
// new element were not a simple one, the cast to a reference would throw std::bad_cast.
void addDarkProperty(MetadataSet& set, char const* digits, Bytes const& value)
{
    using MetaMetadata::UnknownAttribute;
    Metadata::Element::Attribute const attribute(new UnknownAttribute(tag(digits), UnknownAttribute::NotInPrimer));
    dynamic_cast<Metadata::SimpleElement&>(*set.createInvalidElement(attribute))
        .set(std::make_unique<Types::Unknown>(value.data(), value.size()));
}

// Adds a property that the standard dictionary knows but that does not belong to the class of the
// set, such as Locators in a Preface. Unlike a dark property, it has a name and a type, so refer
// can use it.
Metadata::Element& addMisplaced(MetadataSet& set, wchar_t const* name)
{
    return *set.createInvalidElement(Metadata::Element::Attribute(
        new MetaMetadata::MisplacedAttribute(*standardDictionary()->findMetaElement(labelOf(name)))));
}

// Loads one KLV packet as if it came from a file. The length is written as 0x83 and three bytes,
// of which only the last is filled, so the value must not be longer than 255 bytes. The descriptor
// below has 20 + 28 + 5 + 5 = 58.
MetadataSet* loadPacket(PartitionMetadata& metadata, char const* key, Bytes const& value)
{
    Bytes const packet = joined({hex(key), {0x83, 0, 0, static_cast<std::uint8_t>(value.size())}, value});
    DataIO::BorrowedDataSource source(packet);
    std::uint64_t skipped = 0;
    return metadata.load(*KLV::Reader(source).nextKLV(skipped, 0));
}

/// Adds a descriptor of an unknown class that owns a locator.
MetadataSet& addUnknownDescriptor(PartitionMetadata& metadata)
{
    // The locator must exist before the packet is built, because its InstanceUID goes into the
    // bytes.
    MetadataSet& locator = addSet(metadata, L"NetworkLocator");
    put(locator, L"URL", hex("0041 0000"));
    metadata.partitionDictionary()->primer()->add(tag("8002"), privateLabel(1));
    // Each item is a tag of two bytes, a length of two bytes and a value. Locators has the length
    // 0x18 = 24: a count of 1, an item size of 16 and one InstanceUID.
    return *loadPacket(metadata, "060e2b34 02530101 0d010101 01017f00",
        joined({
            hex("3c0a 0010 00112233 44556677 8899aabb ccddeeff"),    // InstanceUID, whose tag the primer pack lacks
            hex("2f01 0018 00000001 00000010"), identityOf(locator), // Locators
            hex("8002 0001 2a"),                                     // a dynamic tag with a label
            hex("8000 0001 2b"),                                     // the first dynamic tag, without a label
        }));
}

Partition oddHeader()
{
    Partition metadata = emptyPartition();
    MetadataSet& preface = addSet(*metadata, L"Preface");
    MetadataSet& storage = addSet(*metadata, L"ContentStorage");
    MetadataSet& package = addSet(*metadata, L"SourcePackage");
    refer(property(preface, L"ContentStorageObject"), storage);
    refer(property(preface, L"PrimaryPackage"), package);
    // The same package is listed twice on purpose, as a repeated reference has to survive too.
    refer(property(storage, L"Packages"), package);
    refer(property(storage, L"Packages"), package);
    MetadataSet& descriptor = addUnknownDescriptor(*metadata);
    refer(property(package, L"EssenceDescription"), descriptor);
    descriptor.clone(true, nullptr); // The copy is no DarkParsedGroup.

    // The Sequence of a floating Track has the lower key, and a second floating set shares a set with the Preface.
    refer(property(addSet(*metadata, L"TimelineTrack"), L"TrackSegment"), addSet(*metadata, L"Sequence"));
    refer(property(addSet(*metadata, L"ContentStorage"), L"Packages"), package);

    // Two kinds of misplaced reference: Locators is a collection, TrackSegment a single value.
    refer(addMisplaced(preface, L"Locators"), addSet(*metadata, L"TextLocator"));
    refer(addMisplaced(preface, L"TrackSegment"), addSet(*metadata, L"Filler"));

    Packs::PrimerPack& primer = *metadata->partitionDictionary()->primer();
    primer.add(tag("7f02"), privateLabel(2));
    primer.add(tag("9000"), privateLabel(3));
    // Of these tags, 9000 and 7f02 have a label in the primer pack. The others have none, so
    // nothing but the tag identifies the property.
    addDarkProperty(preface, "9000", {1});
    addDarkProperty(preface, "7f02", {2});
    addDarkProperty(preface, "7f01", {3});
    addDarkProperty(preface, "0000", {});
    addDarkProperty(preface, "801a", {4});
    addDarkProperty(storage, "8001", {5});

    loadPacket(
        *metadata, "060e2b34 02050101 0e0b0101 01010100", hex("8002 0001 2a")); // This is a pack: it has no tags.
    return metadata;
}

TEST(XMLRoundTrip, KeepsEveryLinkAndLabelOfAnOddHeader)
{
    for (bool const nested : {NESTED, FLAT}) {
        SCOPED_TRACE(nested ? "nested" : "flat");
        Partition const original = oddHeader();
        Packs::PrimerPack const& primer = *original->partitionDictionary()->primer();
        // Taken as a copy before the export, so that a change which the export makes to the primer
        // pack shows up below.
        auto const tags = primer.entries();
        std::string const xml = exported(*original, nested);
        EXPECT_TRUE(primer.entries() == tags) << "The file may have this primer pack already.";
        // The dark sets are the unknown descriptor, its clone and the pack. The next line counts
        // the locator of the descriptor and the copy of it that the clone owns.
        EXPECT_EQ(xpath(xml, "count(/*/%FloatingDarkMetadata/%DarkMetadata)"), "3");
        EXPECT_EQ(xpath(xml, "count(/*/%FloatingDarkMetadata/%NetworkLocator)"), "2");
        // Seven extensions come first in the Preface: two misplaced properties and five dark ones.
        // The property 8001 belongs to the storage and is not counted.
        EXPECT_EQ(xpath(xml, "count(//%Preface/*[1][local-name()='ExtensionElements']/*)"), "7");

        // The imported sets are also written as bytes and read back, so the import must leave a
        // primer pack that fits its tags.
        Partition const copy = readHeader(written(*imported(xml)), standardDictionary());
        EXPECT_EQ(listing(*copy), listing(*original));
        EXPECT_THAT(listing(*copy), testing::Not(testing::HasSubstr("nothing")));
        EXPECT_EQ(*copy->partitionDictionary()->primer()->find(tag("7f02")), privateLabel(2));

        // Once imported, the descriptor is a dark set, which must go round again.
        Partition const second = imported(exported(*imported(xml), nested));
        EXPECT_EQ(listing(*readHeader(written(*second), standardDictionary())), listing(*original));
    }
}

TEST(XMLRoundTrip, KeepsEverythingWhenAnotherToolChangesThePrefixes)
{
    Partition const original = oddHeader();
    MetadataSet& package = *original->find(Metadata::Structural::StructuralMetadataKeys::sourcePackage()).at(0);
    // The name holds U+0001, so the XML has an escaped attribute whose prefix the replacements
    // below can change.
    put(package, L"PackageName", hex("0001 0000"));
    put(package, L"GenerationUID", hex("00112233 44556677 8899aabb ccddeeff"));
    for (bool const nested : {NESTED, FLAT}) {
        std::string const xml = exported(*original, nested);
        // The first pattern renames a prefix both in its declaration and where it is used:
        // xmlns:s377mTypes= and s377mTypes:escaped= both get xTypes, so the XML stays valid. The
        // second strips the prefix from attributes alone, since it needs a blank before and an
        // equals sign after the name.
        std::pair<char const*, char const*> const rows[] = {
            {"\\b(s377m|rp210)(?=\\w+[:=])", "x"},
            {" (s377m|rp210)\\w+:(?=\\w+=)", " "}, // as for attributes in a default namespace, which has no prefix
        };
        for (auto const& [found, replacement] : rows) {
            std::string const changed = std::regex_replace(xml, std::regex(found), replacement);
            EXPECT_EQ(listing(*imported(changed)), listing(*imported(xml))) << "nested " << nested << ": " << found;
        }
    }
}

TEST(XMLRoundTrip, RenewsTheInstanceUIDsThatNoFixedBytesHold)
{
    Partition const original = emptyPartition();
    MetadataSet& preface = addSet(*original, L"Preface");
    MetadataSet& inDarkProperty = addSet(*original, L"Filler");
    MetadataSet& inValue = addSet(*original, L"Identification");
    // The three bytes in front put the InstanceUID at an odd offset, so it must be found anywhere
    // within the opaque value. If the set got a new InstanceUID, these bytes would no longer name
    // it.
    addDarkProperty(preface, "7f01", joined({{1, 2, 3}, identityOf(inDarkProperty)}));
    put(preface, L"GenerationUID", identityOf(inValue));
    std::string const xml = exported(*original, FLAT);

    Partition const copy = imported(xml);
    // Looks in the copy for the InstanceUID that the set has in the original: 0 means renewed, 1
    // means kept.
    auto const countOf = [&](MetadataSet const& set) {
        return copy->find(Metadata::MetadataULs::instanceUID(), *set.instanceUID()).size();
    };
    EXPECT_EQ(countOf(preface), 0);
    EXPECT_EQ(countOf(inDarkProperty), 1);
    EXPECT_EQ(countOf(inValue), 1);

    // The second import goes into the same partition, which then holds 3 + 3 sets. The InstanceUID
    // kept the first time is now taken, so the new set must get another.
    XML2Partition::getPartitionMetadataFromString(Utils::stringToWstring(xml), copy.get());
    EXPECT_EQ(copy->size(), 6);
    EXPECT_EQ(countOf(inDarkProperty), 1) << "A second import must not give the InstanceUID twice.";
}

TEST(XMLRoundTrip, MovesDarkPropertiesOffTheTagsThatThePartitionUses)
{
    Partition const original = emptyPartition();
    MetadataSet& preface = addSet(*original, L"Preface");
    original->partitionDictionary()->primer()->add(tag("7f02"), privateLabel(2));
    addDarkProperty(preface, "7f02", {1});
    addDarkProperty(preface, "801a", {2});

    Partition const target = emptyPartition();
    // The target already uses both tags for other labels, so neither property can keep its tag
    // without taking a wrong meaning.
    target->partitionDictionary()->primer()->add(tag("7f02"), privateLabel(8));
    target->partitionDictionary()->primer()->add(tag("801a"), privateLabel(9));
    XML2Partition::getPartitionMetadataFromString(Utils::stringToWstring(exported(*original, FLAT)), target.get());
    // The property with a label is listed by that label, which still ends in 02. The one without a
    // label has moved from 801a to the tag 8001.
    EXPECT_THAT(listing(*target), testing::ContainsRegex("dark 06.*00.00.00.02 .*\n  dark 80.01 "));
}

TEST(XMLRoundTrip, BearsWithCyclesSharedSetsAndLongChains)
{
    Partition const original = emptyPartition();
    MetadataSet& preface = addSet(*original, L"Preface");
    // The long chain tests depth and the next one sharing: 40 levels with two references each have
    // 2^40 - 1 paths, so the nested form must not repeat a shared set as RegXML does.
    refer(addMisplaced(preface, L"TrackSegment"), addChain(*original, 5000, 1));
    refer(addMisplaced(preface, L"TrackSegment"), addChain(*original, 40, 2));
    MetadataSet& cycle = addChain(*original, 1, 1);
    refer(property(cycle, L"ComponentObjects"), cycle);

    // Misplaced references take the most levels of elements for each set.
    for (MetadataSet* owner = &preface; original->size() < 5200;) {
        // Each new Filler becomes the owner of the next, which makes one more deep chain. The size
        // grows by one in each pass, so the loop ends.
        MetadataSet& next = addSet(*original, L"Filler");
        refer(addMisplaced(*owner, L"TrackSegment"), next);
        owner = &next;
    }
    // EXPECT_TRUE keeps a failure from printing two listings of thousands of sets.
    for (bool const nested : {NESTED, FLAT})
        EXPECT_TRUE(listing(*imported(exported(*original, nested))) == listing(*original)) << "nested " << nested;
}

TEST(XMLRoundTrip, KeepsASetOfEveryClass)
{
    Partition const original = emptyPartition();
    // The sets are created without references to each other, so even the nested form has to keep
    // sets that nothing owns.
    for (auto it = standardDictionary()->metaMetadataSetBegin(); it != standardDictionary()->metaMetadataSetEnd(); ++it)
        original->createMetadataSet(it->first);
    EXPECT_EQ(listing(*imported(exported(*original, NESTED))), listing(*original));
}

} // namespace
} // namespace Quorvel::Tests
