/*
 * Checks the binary writer by the bytes it produces and by what the loader makes of them. The
 * helper written sends a dictionary through a temporary file and returns its bytes, loaded turns
 * bytes back into a dictionary, and completeDictionary supplies the content for the round trip.
 * The later tests turn to the loader: they cut or change the same bytes and look at how loading
 * ends. Since bytes are compared, the dictionary built by hand has to hold the properties that
 * loading adds.
 */
#include "Fixtures.h"

#include <Quorvel/DataIO/Memory/MemoryDataSource.h>
#include <Quorvel/Exceptions/Exceptions.h>
#include <Quorvel/MetaMetadata/Dictionary.h>
#include <Quorvel/MetaMetadata/Loading/BinaryLoader.h>
#include <Quorvel/MetaMetadata/Loading/BinaryWriter.h>
#include <Quorvel/MetaMetadata/MetaElements.h>
#include <Quorvel/MetaMetadata/Visitors.h>
#include <Quorvel/Types/Collection.h>
#include <Quorvel/Types/Numbers.h>
#include <Support/Bytes.h>
#include <Support/Failure.h>
#include <Support/TemporaryFolder.h>

#include <gtest/gtest.h>

#include <set>

using namespace Quorvel;
using namespace Quorvel::MetaMetadata;
using namespace Quorvel::Types::Identifiers;
using Tests::Bytes;

namespace {

using Values = std::vector<std::unique_ptr<Types::BaseType>>;

Bytes written(Dictionary const& dictionary)
{
    // The folder has to outlive the reading, and it does: the returned bytes are made before it is
    // destroyed.
    Tests::TemporaryFolder const folder;
    Loading::BinaryWriter().write((folder / L"dictionary").c_str(), dictionary);
    return Tests::readFile(folder / L"dictionary");
}

Dictionary loaded(Bytes const& bytes)
{
    Dictionary dictionary;
    DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
    Loading::BinaryLoader().load(source, dictionary);
    return dictionary;
}

Values values(std::uint8_t first, std::uint8_t second)
{
    // Filled with push_back because an initializer list would have to copy the pointers, which
    // unique_ptr forbids.
    Values values;
    values.push_back(std::make_unique<Types::UInt8>(first));
    values.push_back(std::make_unique<Types::UInt8>(second));
    return values;
}

/// A dictionary with something of all that the file can hold.
Dictionary completeDictionary()
{
    Dictionary dictionary;
    // Returns the element as the dictionary holds it, since the attributes below must refer to
    // that very object. The character 0x1F600 does not fit in 16 bits and needs two units in
    // UTF-16, and the empty Documentation tries a text of no characters.
    auto const add = [&](std::uint8_t number, std::unique_ptr<MetaElement> element) -> MetaElement const& {
        element->addProperty(L"name", (L"Element \x1F600 " + std::to_wstring(number)).c_str());
        element->addProperty(L"Documentation", L"");
        dictionary.add(label(number), std::move(element));
        return *dictionary.findMetaElement(label(number));
    };
    auto const& simple = add(1, std::make_unique<MetaSimpleElement>(label(1), values(1, 2), UInt8));
    auto const& collection = add(2, std::make_unique<MetaCollection>(label(2),
                                        MetaCollection::CollectionSizeLimits(1, 4), values(3, 4), Batch, UInt8));
    add(3, std::make_unique<MetaReferenceElement>(label(3), std::vector{key(1), key(2)}, WeakReference));
    add(4, std::make_unique<MetaReferenceCollection>(
               label(4), MetaCollection::CollectionSizeLimits(), std::vector<KLV::Key>(), Array, StrongReference));

    MetaMetadataSet set(key(1));
    set.addProperty(L"name", L"Set");
    Types::LocalTag const localTag = tag(1);
    auto distinguished = std::make_unique<Types::Batch>(1);
    distinguished->append(std::make_unique<Types::UInt8>(9));
    Templates::SharedPtr<MetaAttribute> const first(
        new MetaAttribute(simple, AttributeRequiredStatus::BEST_EFFORT, std::make_unique<Types::UInt8>(9), &localTag));
    // The loader makes this property from the static tag, so it is set here for the comparison of
    // bytes.
    first->addProperty(L"LocalTag", L"3c.01");
    Templates::SharedPtr<MetaAttribute> const second(
        new MetaAttribute(collection, AttributeRequiredStatus::BEST_EFFORT, std::move(distinguished), nullptr));
    for (auto const& attribute : {first, second}) { // what the loader adds
        attribute->addProperty(L"MetadataElementRequiredStatus", L"B.Effort");
        attribute->addProperty(L"UniversalLabel",
            attribute->metaElement().universalLabel().toString(Types::DOTTED_HEXADECIMAL_REPRESENTATION).c_str());
        set.addMetaAttribute(attribute);
    }
    dictionary.add(key(1), set);
    dictionary.add(key(2), MetaMetadataSet(key(2)));
    dictionary.add(localTag, label(1));
    return dictionary;
}

TEST(BinaryWriter, WritesTheShortestForm)
{
    Dictionary dictionary;
    // An empty dictionary is the version header alone, without a packet for local tags.
    EXPECT_EQ(written(dictionary), (Bytes{0, 2, 0, 1}));
    dictionary.add(label(1), std::make_unique<MetaSimpleElement>(label(1), UInt16));
    // The length 0x1C = 28 is a label item of 4 + 16 bytes and a type item of 4 + 4. Being below
    // 128 it fits in one byte without a leading 0x81.
    EXPECT_EQ(written(dictionary),
        (Bytes{0, 2, 0, 1, 0x06, 0x0E, 0x2B, 0x34, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 4, 0x1C, // the packet
            0, 3, 0, 16, 0x06, 0x0E, 0x2B, 0x34, 1, 1, 1, 1, 0, 0, 0, 0, 0, 0, 0, 1,         // its label
            0, 4, 0, 4, 0, 0, 0, 17}));                                                      // and type
}

template <typename Part>
Part const& element(Dictionary const& dictionary, std::uint8_t number)
{
    // Part must fit the element, such as MetaCollection for number 2, or the visitor gives null.
    Visitors::GetMetaElementVisitor<Part> part;
    dictionary.findMetaElement(label(number))->accept(part);
    return *part.get();
}

TEST(BinaryWriter, WritesWhatTheLoaderReads)
{
    Bytes const bytes = written(completeDictionary());
    Dictionary const dictionary = loaded(bytes);
    // Equal bytes do not show what the writer might leave out both times, so the expectations
    // below look at the loaded values themselves.
    EXPECT_EQ(written(dictionary), bytes);

    EXPECT_EQ(element<MetaSimpleElement>(dictionary, 1).enumeration().size(), 2u);
    auto const& collection = element<MetaCollection>(dictionary, 2);
    EXPECT_EQ(collection.enumeration().size(), 2u);
    EXPECT_EQ(collection.collectionSizeLimits(), MetaCollection::CollectionSizeLimits(1, 4));
    EXPECT_EQ(element<MetaReferenceElement>(dictionary, 3).allowedMetadataSets(), (std::vector{key(1), key(2)}));
    EXPECT_EQ(element<MetaReferenceCollection>(dictionary, 4).dataSubType(), StrongReference);
    EXPECT_EQ(*dictionary.find(tag(1)), label(1));
    EXPECT_EQ(dictionary.find(key(2))->metaAttributeCount(), 0u);

    auto const attribute = dictionary.find(key(1))->findMetaAttribute(label(2));
    ASSERT_TRUE(attribute);
    // A count of 1 and an item size of 1, in four bytes each, then the value 9.
    EXPECT_EQ(Tests::written(*attribute->getDistinguishedValue()), (Bytes{0, 0, 0, 1, 0, 0, 0, 1, 9}));
}

TEST(BinaryWriter, RefusesWhatItsLengthFieldsCannotHold)
{
    // The length field holds up to 0xFFFF bytes, two of them for the closing zero. So (65535 - 2)
    // / 2 = 32766 characters fit with 65534 bytes, and one more would need 65536.
    std::wstring const longest((0xFFFF - 2) / 2, L'x');
    for (auto const& [text, failure] : {std::pair(longest, L""),
             std::pair(longest + L'x', L"InvalidLength: Type size exceeded when converting from unsigned value.")}) {
        Dictionary dictionary;
        auto element = std::make_unique<MetaSimpleElement>(label(1), UInt8);
        element->addProperty(L"name", text.c_str());
        dictionary.add(label(1), std::move(element));
        // An empty text means that nothing was thrown, so the longest name must also load again.
        EXPECT_EQ(Tests::failureOf([&] { loaded(written(dictionary)); }), failure);
    }
}

TEST(BinaryWriter, ReportsAFullDisk)
{
    // On Linux /dev/full can be opened, but writing to it fails for lack of space. The error
    // therefore comes up when data goes out and not on opening.
    EXPECT_THROW(Loading::BinaryWriter().write(L"/dev/full", completeDictionary()), Exceptions::IOError);
}

TEST(BinaryLoader, EndsInAnExceptionWhenItCannotRead)
{
    Bytes const bytes = written(completeDictionary());
    std::set<std::uint64_t> wholeSizes = {4}; // The version header stands before the packets.
    DataIO::Memory::MemoryDataSource source(bytes.data(), bytes.size());
    std::uint64_t skipped = 0;
    // The offset after a packet is the size of a shorter file that is still whole. This needs
    // packets that rely on earlier ones alone, with elements before the sets that use them.
    for (source.seek(4); !source.endOfStream(); wholeSizes.insert(source.absoluteOffset()))
        KLV::Reader(source).nextKLV(skipped, 0);

    // Size 0 must fail as well, since even an empty dictionary takes 4 bytes.
    for (std::size_t size = 0; size < bytes.size(); ++size) {
        Bytes const cut(bytes.begin(), bytes.begin() + static_cast<std::ptrdiff_t>(size));
        EXPECT_EQ(Tests::failureOf([&] { loaded(cut); }).empty(), wholeSizes.contains(size)) << "cut at " << size;
    }
}

/// A changed byte may still give a dictionary. What must not happen is a crash or a foreign exception.
TEST(BinaryLoader, SurvivesAnyChangedByte)
{
    Bytes const bytes = written(completeDictionary());
    for (std::size_t i = 0; i < bytes.size(); ++i) {
        // Copied anew for each position, so that no more than one byte differs from the good file.
        Bytes damaged = bytes;
        // Several of these are edges of a length byte: 0x7F is the largest short length, 0x81 and
        // 0x88 announce one and eight length bytes, and 0xFF announces 127.
        for (int value : {0x00, 0x01, 0x7F, 0x81, 0x88, 0xFF}) {
            damaged[i] = static_cast<std::uint8_t>(value);
            EXPECT_NO_THROW(Tests::failureOf([&] { loaded(damaged); })) << "byte " << i << " is " << value;
        }
    }
}

} // namespace
