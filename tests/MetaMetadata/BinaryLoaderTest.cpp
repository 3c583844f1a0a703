/*
 * Builds small dictionary files byte by byte and checks what the binary loader makes of them.
 * Items are joined to a string, wrapped by packet in a key and a length, and passed by load to the
 * loader; setWith nests an attribute packet in a set packet. The tests then look at the dictionary
 * or at the text of the exception. Order inside a file matters, because an attribute can name an
 * element only after that element's packet. The last test reads a dictionary file from disk
 * instead and compares counts and a few known entries.
 */
#include "Fixtures.h"

#include <Quorvel/DataIO/BorrowedDataSource.h>
#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/MetaMetadata/Visitors.h>
#include <Quorvel/Metadata/MetadataULs.h>
#include <Quorvel/Types/Numbers.h>
#include <Quorvel/Types/Visitors.h>
#include <Quorvel/Utils/Dotted.h>
#include <Support/Failure.h>
#include <Support/Paths.h>

#include <gtest/gtest.h>

#include <string>
#include <string_view>

using namespace Quorvel;
using namespace Quorvel::MetaMetadata;

namespace {

constexpr auto DOTTED = Types::DOTTED_HEXADECIMAL_REPRESENTATION;

// Digits are taken in pairs and spaces between pairs are skipped, so "0002 00" gives the three
// bytes 0, 2 and 0. A space must not split a pair, because the step of two would swallow it.
std::string hex(std::string_view digits)
{
    std::string bytes;
    for (std::size_t i = 0; i < digits.size(); i += digits[i] == ' ' ? 1 : 2)
        if (digits[i] != ' ')
            bytes += static_cast<char>(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16));
    return bytes;
}

/// Puts a length of two bytes before the bytes.
std::string sized(std::string const& bytes) { return '\x81' + (static_cast<char>(bytes.size()) + bytes); }

// The kind is the last of the 16 key bytes, after 15 fixed ones. The length is a single byte
// behind 0x81, so the items may take at most 255 bytes.
std::string packet(char kind, std::string const& items)
{
    return hex("060e2b34 00000000 00000000 000000") + kind + sized(items);
}

/// Property name or value.
std::string text(char item, std::string_view characters)
{
    // The length counts two bytes for a character and two for the closing zero, so "a" with item 1
    // gives 00 01 00 04 00 61 00 00. Only the low length byte is filled, which limits the text to
    // 126 characters.
    std::string bytes = {0, item, 0, static_cast<char>(2 * characters.size() + 2)};
    for (char character : characters)
        bytes += {0, character};
    return bytes + std::string(2, '\0');
}

// Items. The label is that of `label(1)`, the key that of `key(1)`.
std::string const HEADER = hex("0002 0001");
std::string const LABEL = hex("0003 0010 060e2b34010101010000000000000001");
// The key of a set has the same item number, 3, as the label of an element. The packet around it
// decides which is meant.
std::string const KEY = hex("0003 0010 060e2b34025301010000000000000001");
std::string const UINT8 = hex("0004 0004 00000014");
std::string const ARRAY = hex("0004 0004 00000000");
std::string const REFERENCE = hex("0004 0004 0000001d");
// Item 7 is the type of the members, where item 4 is the type of the element itself.
std::string const OF_UINT8 = hex("0007 0004 00000014");
std::string const OF_REFERENCES = hex("0007 0004 0000001d");
std::string const NAME = text(1, "a");
std::string const VALUE = text(2, "b");
std::string const ELEMENT = packet(4, LABEL + UINT8);
std::string const ATTRIBUTE_LABEL = hex("000b 0010 060e2b34010101010000000000000001");
std::string const STATUS = hex("000c 0004 00000004");

// Item 0x0a has a length in the form that sized writes, not the plain two bytes of the items
// above. The inner packet adds 16 bytes of key and 2 of length to the attribute's items.
std::string setWith(std::string const& attribute) { return packet(5, KEY + hex("000a") + sized(packet(6, attribute))); }

void load(std::string const& bytes, Dictionary& dictionary)
{
    // The source gets a pointer into the string, so the string must live until load returns.
    DataIO::BorrowedDataSource source({reinterpret_cast<std::uint8_t const*>(bytes.data()), bytes.size()});
    Loading::BinaryLoader().load(source, dictionary);
}

// The cases go from header and packet keys to element packets and then to set packets. In the last
// group a distinguished value (item 0x0d) is refused before the attribute label, since it carries
// no type of its own and needs that of the element.
TEST(BinaryLoader, RefusesFaultyFiles)
{
    // The reference cases turn on the item length, which must be 8 + count * 16. For one key that
    // is 0x18 = 24, so 0x19 fails. A count of 0x10000001 times 16 is 0x100000010, which cut to 32
    // bits is 16 again, so a product of 32 bits would let it pass. Sixteen keys of one byte give
    // the right total with the wrong key size.
    struct {
        std::string bytes;
        // Exception kind and message. An attribute without its label gives the same text as a set
        // without its key, so that text alone does not tell which of them was refused.
        wchar_t const* failure;
    } const cases[] = {
        {hex("0003 0001"), L"InvalidFormat: Invalid dictionary version number"},
        {hex("0002 00"), L"InvalidLength: Invalid data size in Value"},
        {HEADER + packet(6, ""), L"InvalidULDesignator: UnKnown Set"},
        {HEADER + hex("060e2b34 00000000 00000001 00000004 00"), L"InvalidULDesignator: UnKnown Set"},

        {HEADER + packet(4, hex("000b 0010")), L"InvalidStructure: Invalid Local Tag"},
        {HEADER + packet(4, NAME + NAME), L"InvalidStructure: Found another Property Name without Property Value"},
        {HEADER + packet(4, VALUE + NAME), L"InvalidStructure: Found a Property Value without Property Name"},
        {HEADER + packet(4, LABEL + UINT8 + NAME), L"InvalidStructure: Found a Property Name without Property Value"},
        {HEADER + packet(4, hex("0001 0003 006100")), L"InvalidLength: UTF-16 data must have a even number of bytes."},
        {HEADER + packet(4, UINT8), L"InvalidStructure: MetaSimpleElement without set UniversalLabel"},
        {HEADER + packet(4, LABEL), L"InvalidStructure: MetaElement without data type"},
        {HEADER + packet(1, LABEL + ARRAY), L"InvalidStructure: MetaElement without data sub type"},
        {HEADER + packet(4, LABEL + ARRAY),
            L"InvalidMetaElement: Tried to create a MetaSimpleElement with dataType: Array"},
        {HEADER + packet(3, LABEL + REFERENCE + hex("0008 0019 00000001 00000010") + std::string(16, '\0')),
            L"InvalidStructure: Allowed Metadata Sets References are invalid"},
        {HEADER + packet(3, LABEL + REFERENCE + hex("0008 0018 10000001 00000010") + std::string(16, '\0')),
            L"InvalidStructure: Allowed Metadata Sets References are invalid"},
        {HEADER + packet(3, LABEL + REFERENCE + hex("0008 0018 00000010 00000001") + std::string(16, '\0')),
            L"InvalidStructure: Allowed Metadata Sets References are invalid"},
        {HEADER + packet(4, LABEL + UINT8 + hex("0009 05 0011 0001 07")),
            L"InvalidStructure: The enumeration identifier differs from element identifier"},
        {HEADER + packet(4, LABEL + hex("0009 05 0014 0001 07")), L"InvalidStructure: MetaElement without data type"},
        {HEADER + packet(4, LABEL + UINT8 + hex("0009 05 0014 0002 07")),
            L"InvalidStructure: An item is longer than what it stands in"},
        {HEADER + packet(4, LABEL + UINT8 + hex("0009 89")), L"NotEnoughData: BER lenght is more than allowed"},
        {HEADER + packet(4, LABEL + UINT8 + hex("0009 82 00")), L"NotEnoughData: Not enough data"},

        {HEADER + packet(5, NAME + VALUE), L"InvalidStructure: MetaMetadataSet without set UniversalLabel"},
        {HEADER + setWith(ATTRIBUTE_LABEL + STATUS) + ELEMENT,
            L"InvalidStructure: The current MetaAttribute doesn't have any metaElement"},
        {HEADER + ELEMENT + setWith(STATUS), L"InvalidStructure: MetaMetadataSet without set UniversalLabel"},
        {HEADER + ELEMENT + setWith(ATTRIBUTE_LABEL), L"InvalidStructure: MetaAttribute without required status"},
        {HEADER + ELEMENT + setWith(ATTRIBUTE_LABEL + hex("000c 0004 00000005")), L"NotFound: StatusNotFound: 5"},
        {HEADER + ELEMENT + setWith(hex("000d 01 07") + ATTRIBUTE_LABEL + STATUS),
            L"InvalidStructure: MetaMetadataSet without set UniversalLabel"},
        {HEADER + ELEMENT + setWith(ATTRIBUTE_LABEL + STATUS + hex("000d 88 00ffffff ffffffff 07")),
            L"InvalidStructure: An item is longer than what it stands in"},
        {HEADER + ELEMENT + setWith(ATTRIBUTE_LABEL + STATUS + LABEL),
            L"InvalidStructure: Invalid localTag in MetaAttribute"},
        {HEADER + packet(5, KEY + hex("000a 10") + std::string(16, '\0')),
            L"InvalidULDesignator: Invalid MetaAttribute Key"},
        {HEADER + packet(5, KEY + hex("000a 00") + packet(6, STATUS)), L"InvalidStructure: Invalid MetaAttribute"},
    };
    for (auto const& file : cases) {
        // With a dictionary shared between the cases, an element from one file could satisfy the
        // attribute of a later one.
        Dictionary dictionary;
        EXPECT_EQ(Tests::failureOf([&] { load(file.bytes, dictionary); }), file.failure);
    }
}

TEST(BinaryLoader, KeepsWhatCameBeforeAFault)
{
    Dictionary dictionary;
    // One whole pair of tag and label, 2 + 16 bytes, then a second tag whose label is cut off.
    std::string const tags = hex("3c01 060e2b34010101010000000000000001 3c02");
    EXPECT_EQ(Tests::failureOf([&] { load(HEADER + ELEMENT + packet(7, tags), dictionary); }),
        L"InvalidLength: Invalid data size in Value");
    // Loading is not undone by the exception: the element of the earlier packet and the pair read
    // before the cut both stay.
    EXPECT_TRUE(dictionary.findMetaElement(label(1)));
    EXPECT_EQ(*dictionary.find(tag(1)), label(1));
}

/// The part of the only element of a file.
template <typename Part>
Part const& onlyElement(Dictionary const& dictionary)
{
    // The visitor gives null for an element of another kind, so Part must fit the packet that was
    // loaded.
    Visitors::GetMetaElementVisitor<Part> part;
    dictionary.findMetaElement(label(1))->accept(part);
    return *part.get();
}

TEST(BinaryLoader, DropsWhatMeansNothingToAKind)
{
    Dictionary dictionary;
    // A header without packets is a whole file, and version 7 is accepted as well as 1.
    load(hex("0002 0007"), dictionary);
    // The enumerated value names type 0x14, that of the members, and not Array, that of the
    // collection.
    load(HEADER + packet(1, LABEL + ARRAY + OF_UINT8 + hex("0009 05 0014 0001 07")), dictionary);
    auto const& collection = onlyElement<MetaCollection>(dictionary);
    EXPECT_EQ(collection.collectionSizeLimits(), MetaCollectionElement::CollectionSizeLimits(0, 0xFFFFFFFF));
    EXPECT_EQ(collection.enumeration().size(), 1u);

    std::string const limits = hex("0005 0004 00000001 0006 0004 00000002");
    // The new element takes over the label of the collection. Its member type and its size limits,
    // items 5 to 7, are passed over, and the type stays that of item 4.
    load(HEADER + packet(4, LABEL + UINT8 + OF_REFERENCES + limits), dictionary);
    EXPECT_EQ(dictionary.findMetaElement(label(1))->dataType(), Types::Identifiers::UInt8);
}

TEST(BinaryLoader, TellsAboutAttributesByProperties)
{
    Dictionary dictionary;
    // The file gives its own property UniversalLabel with the value "b". The text that the loader
    // makes from the attribute label must win.
    load(HEADER + ELEMENT +
             setWith(text(1, "UniversalLabel") + VALUE + ATTRIBUTE_LABEL + STATUS + hex("000e 0004 3c0a")),
        dictionary);
    auto const attribute = dictionary.find(key(1))->findMetaAttribute(label(1));
    EXPECT_EQ(*attribute->staticLocalTag(), tag(0x0A));
    EXPECT_STREQ(attribute->getProperty(L"LocalTag"), L"3c.0a");
    EXPECT_STREQ(attribute->getProperty(L"MetadataElementRequiredStatus"), L"Opt");
    EXPECT_STREQ(attribute->getProperty(L"UniversalLabel"), L"06.0e.2b.34.01.01.01.01.00.00.00.00.00.00.00.01");
}

TEST(BinaryLoader, LoadsTheStandardDictionary)
{
    Dictionary dictionary;
    Loading::BinaryLoader().load(Tests::dictionaryFile().c_str(), dictionary);
    // The counts belong to this one file and have to change with it.
    EXPECT_EQ(std::distance(dictionary.metaElementBegin(), dictionary.metaElementEnd()), 814);
    EXPECT_EQ(std::distance(dictionary.metaMetadataSetBegin(), dictionary.metaMetadataSetEnd()), 177);
    for (auto set = dictionary.metaMetadataSetBegin(); set != dictionary.metaMetadataSetEnd(); ++set)
        EXPECT_TRUE(set->second.findMetaAttribute(Metadata::MetadataULs::instanceUID()))
            << Utils::dotted(set->first) << " has no InstanceUID";
    EXPECT_EQ(std::distance(dictionary.localTag2ULBegin(), dictionary.localTag2ULEnd()), 307);

    auto const* const sequence = dictionary.find(KLV::Key(L"06.0e.2b.34.02.53.01.01.0d.01.01.01.01.01.0f.00", DOTTED));
    // ASSERT ends the test here, where EXPECT would go on and follow a null pointer.
    ASSERT_TRUE(sequence);
    EXPECT_STREQ(sequence->getProperty(L"name"), L"Sequence");

    // A set finds its attributes by label, so the dictionary first translates the tag 02.02, which
    // has to be in the file.
    auto const length = sequence->findMetaAttribute(*dictionary.find(Types::LocalTag(L"02.02", DOTTED)));
    ASSERT_TRUE(length);
    EXPECT_EQ(length->requiredStatus(), AttributeRequiredStatus::BEST_EFFORT);
    EXPECT_EQ(*length->staticLocalTag(), Types::LocalTag(L"02.02", DOTTED));
    EXPECT_STREQ(length->getProperty(L"LocalTag"), L"02.02");
    EXPECT_STREQ(length->getProperty(L"MetadataElementRequiredStatus"), L"B.Effort");
    // The value is held by its base type. The visitor gives null unless it really is a Length.
    Types::Visitors::GetVisitor<Types::Length const> value;
    length->getDistinguishedValue()->accept(value);
    ASSERT_TRUE(value.get());
    EXPECT_EQ(value.get()->value(), -1);

    auto const components = sequence->findMetaAttribute(*dictionary.find(Types::LocalTag(L"10.01", DOTTED)));
    ASSERT_TRUE(components);
    Visitors::GetMetaElementVisitor<MetaReferenceCollection> references;
    components->metaElement().accept(references);
    ASSERT_TRUE(references.get());
    EXPECT_EQ(references.get()->dataSubType(), Types::Identifiers::StrongReference);
    for (KLV::Key const& key : references.get()->allowedMetadataSets())
        EXPECT_TRUE(dictionary.find(key)) << "no such set class";
}

} // namespace
