/*
 * Writes sets as dark elements, which hold the value bytes in hexadecimal and the key, the size of
 * the BER length and the labels of local tags as attributes. A dark set already has its bytes,
 * while any other set is serialized first and its key and length are cut off. Both ways fill a
 * DarkPacket, from which createDarkElement makes the element and declares its namespaces in the
 * caller's map.
 */
#include <Quorvel/XMLBuilder/DarkSets.h>

#include <Quorvel/ByteCoders/BERCoder.h>
#include <Quorvel/DataIO/Memory/MemoryDataSink.h>
#include <Quorvel/Metadata/PartitionMetadata.h>
#include <Quorvel/Utils/Dotted.h>
#include <Quorvel/XMLBuilder/LocalTagOffsets.h>
#include <Quorvel/XMLBuilder/Vocabulary.h>

#include <xercesc/dom/DOM.hpp>

#include <set>

namespace Quorvel::XMLBuilder {

using namespace xercesc;

namespace {

// Owns nothing: the key and the bytes belong to the set or the sink, which must outlive the
// packet.
struct DarkPacket {
    KLV::Key const& key;
    std::uint8_t berLength;
    ByteView value;
};

/// Returns "3c.0a=06.0e.2b... 80.01=06.0e.2b..." for the tags of the items that the primer pack has.
std::wstring labelsOfTags(DarkPacket const& packet, Metadata::PartitionDictionary const& dictionary)
{
    std::set<Types::LocalTag> seen;
    std::wstring pairs;
    // A value that does not divide into whole items gives no offsets, and so no labels. Each
    // offset has two bytes of tag behind it.
    for (std::size_t const offset : localTagOffsets(packet.key, packet.value)) {
        Types::LocalTag const tag(&packet.value[offset]);
        Types::UniversalLabel const* const label = dictionary.resolve(tag, false).label;
        // A label alone is not enough, as the tag must be in the primer pack too. The insertion
        // comes last, so a tag is noted when it is written and appears once.
        if (label && dictionary.primer()->find(tag) && seen.insert(tag).second)
            pairs += (pairs.empty() ? L"" : L" ") + Utils::dotted(tag) + L'=' + Utils::dotted(*label);
    }
    return pairs;
}

DOMElement* createDarkElement(DarkPacket const& packet, Metadata::PartitionDictionary const* dictionary,
    DOMDocument& document, NamespaceMap& namespaces)
{
    std::u16string const uri = declareGroups(namespaces);
    declare(TYPES, namespaces);
    DOMElement* const element = document.createElementNS(uri.c_str(), Names::DARK_SET);
    element->setAttributeNS(uri.c_str(), Names::KEY, utf16Of(Utils::dotted(packet.key)).c_str());
    element->setAttributeNS(uri.c_str(), Names::BER_OCTET_COUNT, decimalText(packet.berLength).c_str());
    // Without a dictionary, or without any label, the attribute is left out.
    if (std::wstring const labels = dictionary ? labelsOfTags(packet, *dictionary) : L""; !labels.empty())
        element->setAttributeNS(uri.c_str(), Names::LOCAL_TAGS, utf16Of(labels).c_str());
    if (!packet.value.empty())
        appendText(*element, hexadecimalText(packet.value, LetterCase::UPPER));
    return element;
}

} // namespace

void appendDarkMetadataSet(Metadata::DarkMetadataSet const* set, DOMDocument* document, DOMElement* container,
    NamespaceMap& namespaceMap, Metadata::PartitionDictionary const* dictionary)
{
    declare(J2K_TYPES, namespaceMap); // The form declares this namespace with any value, the bytes of a dark set too.
    DarkPacket const packet{set->key(), set->berLength(), {set->value()->data(), set->value()->size()}};
    container->appendChild(createDarkElement(packet, dictionary, *document, namespaceMap));
}

void appendMetadataSetHasDark(Metadata::MetadataSet const* group, Metadata::PartitionMetadata const* partitionMetadata,
    DOMDocument* document, DOMElement* container, NamespaceMap& namespaceMap,
    Metadata::PartitionDictionary const* dictionary)
{
    // The partition is used for this fallback alone, so it may be null when a dictionary is given.
    if (!dictionary)
        dictionary = partitionMetadata->partitionDictionary();
    DataIO::Memory::MemoryDataSink sink(group->serializedSize(true));
    group->serialize(sink, *dictionary, true);
    ByteView const field = bytesOf(sink).subspan(group->key().size());
    // The first octet tells how long the length field is: 0x83 announces three more octets, so the
    // value begins after four.
    std::uint8_t const berLength = ByteCoders::decodeBERSize(field[0]);
    DarkPacket const packet{group->key(), berLength, field.subspan(berLength)};
    container->appendChild(createDarkElement(packet, dictionary, *document, namespaceMap));
}

} // namespace Quorvel::XMLBuilder
